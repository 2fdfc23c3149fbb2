import type { MapPlace, PositionSource } from '../../types/map/map';

type Placement = Pick<MapPlace, 'lat' | 'lon' | 'positionSource'>;

/** Positions that the solver never moves, and never fills in. */
export const AUTHOR_OWNED_POSITION: ReadonlySet<PositionSource> = new Set(['manual', 'anchored', 'registered']);

export const isPositioned = <Place extends Pick<MapPlace, 'lat' | 'lon'>>(
  place: Place,
): place is Place & { lat: number; lon: number } => place.lat !== null && place.lon !== null;

export const isPlacedByAuthor = <Place extends Placement>(
  place: Place,
): place is Place & { lat: number; lon: number } =>
  isPositioned(place) && AUTHOR_OWNED_POSITION.has(place.positionSource);

export const isLeftToSolver = (place: Placement): boolean =>
  !isPositioned(place) && !AUTHOR_OWNED_POSITION.has(place.positionSource);

/** Placed by hand and not marked canon yet: the author may hand it back to the solver. */
export const isRevisableProvisional = (positionSource: PositionSource, uncertain: boolean): boolean =>
  positionSource === 'manual' && uncertain;

export const isOnFrame = (place: Pick<MapPlace, 'frames'>, frameId: string): boolean =>
  place.frames.some((membership) => membership.frameId === frameId);
