import { inNameOrder } from '../../common/collator';
import type { MapPlace, PlaceRelation } from '../../types/map/map';
import type { PositionExplanation } from '../../types/map/places';
import { isLeftToSolver, isPositioned } from './placePositions';

/** Gives a coordinate to every place that a chain of relations ties to a placed one. */

const DIRECTION_HOP_DEG = 2;
const DISTANCE_HOP_DEG = 5;

interface GlobePoint {
  lat: number;
  lon: number;
}
type SolverPlace = Pick<MapPlace, 'id' | 'name' | 'lat' | 'lon' | 'positionSource'>;
type SolverRelation = Omit<PlaceRelation, 'id'>;

const clampLat = (lat: number): number => Math.min(90, Math.max(-90, lat));
/** Leaves a longitude from -180 up to but not including 180. */
export const wrapLon = (lon: number): number => ((((lon + 180) % 360) + 360) % 360) - 180;

/** Degrees clockwise from north; east where the words name no direction. */
export function bearingToDegrees(bearing: string | null): number {
  const words = bearing?.toLowerCase() ?? '';
  const [north, south] = [/north|\bn\b/.test(words), /south|\bs\b/.test(words)];
  const [east, west] = [/east|\be\b/.test(words), /west|\bw\b/.test(words)];
  if (north && east) return 45;
  if (north && west) return 315;
  if (south && east) return 135;
  if (south && west) return 225;
  if (north) return 0;
  if (east) return 90;
  if (south) return 180;
  return west ? 270 : 90;
}

const RADIAN = Math.PI / 180;

/** Where an arc of a great circle ends that leaves a point on the given bearing. */
function destinationPoint(lat: number, lon: number, bearingDeg: number, arcDeg: number): GlobePoint {
  const { sin, cos, asin, atan2, min, max } = Math;
  const [start, bearing, arc] = [lat * RADIAN, bearingDeg * RADIAN, arcDeg * RADIAN];
  // At a pole, rounding can carry the sine past 1.
  const sinEnd = min(1, max(-1, sin(start) * cos(arc) + cos(start) * sin(arc) * cos(bearing)));
  const turn = atan2(sin(bearing) * sin(arc) * cos(start), cos(arc) - sin(start) * sinEnd);
  return { lat: clampLat(asin(sinEnd) / RADIAN), lon: wrapLon(lon + turn / RADIAN) };
}

/** `forward`: the placed one is the relation's `toRef`, so the other lies along the bearing and not against it. */
function placeFromReference(
  { lat, lon }: GlobePoint,
  { relationKind, bearing, distanceLabel }: SolverRelation,
  forward: boolean,
): GlobePoint {
  if (relationKind === 'within' || (relationKind === 'near' && !bearing && !distanceLabel)) return { lat, lon };
  const degrees = (bearingToDegrees(bearing) + (forward ? 0 : 180)) % 360;
  return destinationPoint(lat, lon, degrees, distanceLabel ? DISTANCE_HOP_DEG : DIRECTION_HOP_DEG);
}

/** Each relation under both of its names, in the given order. */
export function relationsByEnd<Relation extends SolverRelation>(
  relations: readonly Relation[],
): Map<string, Relation[]> {
  const byEnd = new Map<string, Relation[]>();
  for (const relation of relations) {
    for (const end of [relation.fromRef, relation.toRef]) {
      const endRelations = byEnd.get(end);
      if (endRelations) endRelations.push(relation);
      else byEnd.set(end, [relation]);
    }
  }
  return byEnd;
}

export interface Solved {
  /** Null where nothing reaches the place. */
  point: GlobePoint | null;
  why: PositionExplanation;
}

/** The places from which the solver starts. */
const solverSeeds = (places: readonly SolverPlace[]) => places.filter(isPositioned);

const unreached = ({ id, name }: SolverPlace): PositionExplanation => ({
  placeId: id,
  name,
  kind: 'unreachable',
  hops: 0,
  seedProvenance: null,
  fromName: null,
  relationKind: null,
  anchorName: null,
});

/**
 * One answer for each place, in the order of their names. All placed ones start at once, so every other gets the
 * shortest chain there is, and of equally short ones the first.
 */
export function solveCoordinates(places: readonly SolverPlace[], relations: readonly SolverRelation[]): Solved[] {
  const sorted = places.toSorted((one, other) => inNameOrder(one.name, other.name));
  const byEnd = relationsByEnd(relations);
  const free = new Map(sorted.filter(isLeftToSolver).map((place) => [place.name, place]));
  const reached = new Map<string, Solved & { point: GlobePoint }>();
  for (const place of solverSeeds(sorted)) {
    const { name, lat, lon, positionSource } = place;
    const why = { ...unreached(place), kind: 'seed', seedProvenance: positionSource, anchorName: name } as const;
    reached.set(name, { point: { lat, lon }, why });
  }
  // The walk also meets what it adds, in the order of adding: the table is its own queue.
  for (const [fromName, { point, why }] of reached) {
    for (const relation of byEnd.get(fromName) ?? []) {
      const forward = relation.fromRef !== fromName;
      const target = free.get(forward ? relation.fromRef : relation.toRef);
      if (!target || reached.has(target.name)) continue;
      const step = { fromName, relationKind: relation.relationKind, hops: why.hops + 1, anchorName: why.anchorName };
      reached.set(target.name, {
        point: placeFromReference(point, relation, forward),
        why: { ...unreached(target), kind: 'solved', ...step },
      });
    }
  }
  return sorted.map((place) => reached.get(place.name) ?? { point: null, why: unreached(place) });
}
