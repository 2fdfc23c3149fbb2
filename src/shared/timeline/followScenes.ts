import { countLeading } from '../common/binarySearch';
import { groupBy } from '../common/groupBy';

/** A position that the author chose on the scale of the story order, for an event of her own or for one she dragged. */
export interface ChosenPosition {
  at: number;
  /** The derived event that it belongs to. */
  sceneId?: string | undefined;
}

interface Move {
  from: number;
  to: number;
}

/** How far apart a derivation numbers its events. */
export const SEQ_STEP = 10;
const BEGINNING: Move = { from: 0, to: 0 };

/**
 * Where the author's positions go when a derivation numbers its events anew. One beside its scene follows it, any other
 * the event before it, and what stands after the last event stays after it. So what she entered before there were scenes
 * comes after them, unless it stands at 0 or below. Asked again once all have their new numbers, it moves nothing.
 */
export function followScenes<Chosen extends ChosenPosition>(
  chosen: readonly Chosen[],
  oldNumbers: ReadonlyMap<string, number>,
  newNumbers: ReadonlyMap<string, number>,
): Map<Chosen, number> {
  const moves = new Map<string, Move>();
  for (const [id, from] of oldNumbers) {
    const to = newNumbers.get(id);
    if (to !== undefined) moves.set(id, { from, to });
  }
  const inOldOrder = [...moves.values()].sort((a, b) => a.from - b.from);
  const newPositions = [...newNumbers.values()].sort((a, b) => a - b);
  const [lastBefore, lastAfter] = [Math.max(0, ...oldNumbers.values()), newPositions.at(-1) ?? 0];

  /** Null for what stands after the last event. */
  function neighbourOf({ at, sceneId = '' }: ChosenPosition): Move | null {
    const scene = moves.get(sceneId);
    if (scene && Math.abs(at - scene.from) < SEQ_STEP) return scene;
    if (at > lastBefore) return null;
    const earlier = countLeading(inOldOrder.length, (index) => (inOldOrder[index] as Move).from <= at);
    return inOldOrder[earlier - 1] ?? BEGINNING;
  }

  function follow(neighbour: Move | null, positions: readonly number[]): (at: number) => number {
    if (!neighbour) {
      const isOvertaken = Math.min(...positions) <= lastAfter;
      return (at) => (isOvertaken ? at + lastAfter - lastBefore : at);
    }
    const { from, to } = neighbour;
    const next = newPositions[countLeading(newPositions.length, (index) => (newPositions[index] as number) <= to)];
    const [room, reach] = [(next ?? Number.POSITIVE_INFINITY) - to, Math.max(...positions) - from];
    // Where events between them are gone, they move together.
    if (reach >= room) return (at) => to + ((at - from) * room) / (reach + 1);
    return (at) => (from === to ? at : to + at - from);
  }

  return new Map(
    [...groupBy(chosen, neighbourOf)].flatMap(([neighbour, group]) => {
      const positionOf = follow(
        neighbour,
        group.map(({ at }) => at),
      );
      return group.map((position) => [position, positionOf(position.at)] as const);
    }),
  );
}
