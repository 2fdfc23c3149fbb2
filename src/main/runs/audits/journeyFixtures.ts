import type { LegFinding } from '../../../shared/types/audits/audit';
import type { Point } from '../../../shared/types/map/map';
import { assignPlaceToFrame, setTerrainFeatures, upsertFrame } from '../../db/queries/map/mapFrames';
import type { StoryEventInput } from '../../db/queries/timeline/storyEvents';
import { at, plantPlace, plantScene, who } from '../map/movementFixtures';

type Stop = [seqIndex: number, place: string, more?: Partial<StoryEventInput>];

/** A scene for each stop, with the id "<mover>@<place>@<seq index>". */
export function plantJourney(mover: string, ...stops: Stop[]): void {
  for (const [seqIndex, place, more] of stops) {
    const id = `${mover}@${place}@${seqIndex}`;
    plantScene(seqIndex, [who(mover), at(place)], { id, title: `${mover} at ${place}`, ...more });
  }
}

export const dated = (timeAnchor: string): Partial<StoryEventInput> => ({ timeAnchor, anchorKind: 'absolute_date' });

export const findingsOf = <Finding extends LegFinding<string>>(audit: { findings: Finding[] }, mover: string) =>
  audit.findings.filter(({ entityRef }) => entityRef === mover);

/** A root map is a region, any other a town. */
export function plantMap(
  id: string,
  [anchorTx, anchorTy, anchorScale, anchorRotationDeg] = [0, 0, 1, 0],
  parentFrameId: string | null = null,
): void {
  const frameKind = parentFrameId ? 'town' : 'region';
  upsertFrame({ id, name: id, frameKind, parentFrameId, anchorTx, anchorTy, anchorScale, anchorRotationDeg });
}

/** Places that the globe doesn't know. */
export function plantMembers(frameId: string, points: Record<string, Point>): void {
  for (const [name, point] of Object.entries(points)) {
    plantPlace(name, [], 'interior', 'manual');
    assignPlaceToFrame(name, frameId, ...point);
  }
}

/** The map's terrain is a line from its origin to `end`. */
export const plantCoast = (frameId: string, end: Point, source = 'manual'): void =>
  setTerrainFeatures(frameId, [
    { featureKind: 'coastline', geometryType: 'LineString', coordinates: [[0, 0], end], source },
  ]);

/** Without the last digits, in which a turned map differs from the exact figure, and without a sign on zero. */
export const rounded = (...values: (number | null | undefined)[]): (number | null)[] =>
  values.map((value) => (typeof value === 'number' ? Math.round(value * 1e9) / 1e9 + 0 : null));
