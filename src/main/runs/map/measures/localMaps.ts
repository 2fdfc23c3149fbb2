/*
 * Flattens the movements of a local map into stops that carry their mover's key, so that they can
 * be filtered and counted without the movement.
 */
import type { FrameMovement, FrameWaypoint } from '../../../../shared/types/map/frameMovement';
import { AUTHORS_SERIES } from '../../kit/realSeries';

/** What the measures of the local maps share. */

export const MAP_TARGETS = [AUTHORS_SERIES.main, AUTHORS_SERIES.second] as const;

/**
 * The kind is part of the key, so a character and an item of one name stay apart.
 */
export const moverKey = ({ entityKind, entityRef }: { entityKind: string; entityRef: string }): string =>
  `${entityKind}:${entityRef}`;

/**
 * Zero is a valid coordinate, hence the test for null.
 */
export const hasPoint = ({ frameX, frameY }: Pick<FrameWaypoint, 'frameX' | 'frameY'>): boolean =>
  frameX !== null && frameY !== null;

export type Stop = FrameWaypoint & { mover: string };

export const stopsOf = ({ movements }: FrameMovement): Stop[] =>
  movements.flatMap((movement) => movement.waypoints.map((stop) => ({ ...stop, mover: moverKey(movement) })));

/** By the name of the place, which two places may share. */
export function stopsOnUnplaceable(movement: FrameMovement): Stop[] {
  const names = new Set(movement.audit.unplaceableInFrame.map(({ placeName }) => placeName));
  return stopsOf(movement).filter(({ placeName }) => names.has(placeName));
}

/**
 * Counts distinct keys: three stops of one mover count once.
 */
export const countMovers = (stops: Stop[]): number => new Set(stops.map(({ mover }) => mover)).size;
