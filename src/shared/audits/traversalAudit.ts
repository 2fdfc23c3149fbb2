import { inNameOrder } from '../common/collator';
import { groupBy } from '../common/groupBy';
import { listWords } from '../common/listWords';
import type { Steps } from '../common/steps';
import { stepsOf } from '../map/movement/asideStops';
import { norm } from '../map/movement/presenceLadder';
import {
  TRAVERSAL_FINDING_KINDS,
  type TraversalAuditResult,
  type TraversalFinding,
  type TraversalReach,
} from '../types/audits/audit';
import type { MapPlace, TraversalEdge } from '../types/map/map';
import type { EventPresence } from '../types/map/movement';
import { classifyCrossVariant, type VariantAxes, withCounts } from './crossVariant';
import { legFindingId } from './legs';

/** Holds every move against the doors, stairs and roads that the author has named. It needs no coordinates. */

type Passage = Pick<TraversalEdge, 'refA' | 'refB'>;
type Move = [from: EventPresence, to: EventPresence];

interface Junction {
  index: number;
  /** As the first passage that has it writes it. */
  name: string;
  neighbours: Junction[];
}

/** By the keys of their names. */
function junctionsOf(passages: readonly Passage[]): Map<string, Junction> {
  const junctions = new Map<string, Junction>();
  function junction(name: string): Junction {
    const entry = junctions.get(norm(name)) ?? { index: junctions.size, name, neighbours: [] };
    junctions.set(norm(name), entry);
    return entry;
  }
  for (const { refA, refB } of passages) {
    if (norm(refA) === norm(refB)) continue;
    const [end, otherEnd] = [junction(refA), junction(refB)];
    end.neighbours.push(otherEnd);
    otherEnd.neighbours.push(end);
  }
  return junctions;
}

/**
 * The shortest chains from one start, both ends included; of several, the first found. The search goes no further than
 * it has to, and carries on from there for the next target.
 */
function shortestPathsFrom(start: Junction, junctionCount: number): (target: Junction) => Junction[] | null {
  const cameFrom = new Array<Junction | undefined>(junctionCount);
  cameFrom[start.index] = start;
  const queue = [start];
  let front = 0;
  return (target) => {
    while (!cameFrom[target.index]) {
      const current = queue[front++];
      if (!current) return null;
      for (const neighbour of current.neighbours) {
        if (cameFrom[neighbour.index]) continue;
        cameFrom[neighbour.index] = current;
        queue.push(neighbour);
      }
    }
    const chain = [target];
    for (let at = target; at !== start; chain.push(at)) at = cameFrom[at.index] ?? start;
    return chain.reverse();
  };
}

/** Mover by mover, in the order in which they first appear. */
const movesOf = (presences: readonly EventPresence[]): Move[] =>
  [...groupBy(presences, ({ entityKind, entityRef }) => `${entityKind}:${entityRef}`).values()].flatMap((stops) =>
    stepsOf(stops)
      .filter(({ from, to }) => from.place.id !== to.place.id)
      .map(({ from, to }): Move => [from, to]),
  );

const joinNames = (names: readonly string[]): string => listWords(names.map((name) => `"${name}"`));

/** `via` is null where no chain joins the two places. */
function findingOf([from, to]: Move, via: string[] | null, axes: VariantAxes): TraversalFinding {
  const { entityKind, entityRef } = from;
  const kind = via ? 'skipped-passage' : 'unreachable-move';
  const goes = `"${entityRef}" goes from "${from.place.name}" to "${to.place.name}"`;
  return {
    id: legFindingId(kind, from, from.eventId, to.eventId),
    kind,
    title: via
      ? `${entityRef} passes through ${via.length === 1 ? 'a place' : `${via.length} places`} on the way`
      : `${entityRef} moves between two places you have not connected`,
    detail: via
      ? `${goes}, which your passages reach through ${joinNames(via)}. Nothing is wrong with that — it is where they went between the two scenes.`
      : `${goes}, and no chain of passages joins them — both places are connected to something else, so your own map says this move cannot be made.`,
    crossVariant: classifyCrossVariant(axes, [from.eventId, to.eventId], [from.stampedName, to.stampedName]),
    entityKind,
    entityRef,
    fromPlace: from.place.name,
    toPlace: to.place.name,
    fromPlaceId: from.place.id,
    toPlaceId: to.place.id,
    fromEventId: from.eventId,
    toEventId: to.eventId,
    seqDelta: to.seqIndex - from.seqIndex,
    hops: via && via.length + 1,
    via: via ?? [],
  };
}

/** `ends` has a place once for each leg that it ends. */
const worklistOf = (ends: readonly MapPlace[]): TraversalReach['unconnectedPlaces'] =>
  Array.from(
    groupBy(ends, ({ id }) => id),
    ([placeId, visits]) => ({ placeId, placeName: visits[0]?.name ?? '', legs: visits.length }),
  ).sort((one, other) => other.legs - one.legs || inNameOrder(one.placeName, other.placeName));

function sharedNameWarnings(ends: readonly MapPlace[]): string[] {
  const places = new Map(ends.map((place) => [place.id, place])).values();
  return [...groupBy(places, ({ name }) => norm(name))]
    .filter(([, bearers]) => bearers.length > 1)
    .map(
      ([name, bearers]) =>
        `${bearers.length} different places are both named "${name}" — a passage written for one of them counts for all of them, because a passage is stored by name.`,
    );
}

/**
 * `presences` are in story order. A place keeps its name and its passages on the map after a merge: `merges` says for such
 * a name which location it is by now.
 */
export function* auditPassages(
  presences: readonly EventPresence[],
  passages: readonly Passage[],
  axes: VariantAxes,
  merges: ReadonlyMap<string, string>,
): Steps<TraversalAuditResult> {
  const nameNow = (name: string): string => merges.get(name) ?? name;
  const junctions = junctionsOf(passages.map(({ refA, refB }) => ({ refA: nameNow(refA), refB: nameNow(refB) })));
  const junctionAt = ({ name }: MapPlace) => junctions.get(norm(nameNow(name)));
  const moves = movesOf(presences);
  yield;
  const judgedLegs = moves.flatMap((move) => {
    const [start, target] = move.map(({ place }) => junctionAt(place));
    return start && target ? { move, start, target } : [];
  });

  // All moves from one place share one search.
  const verdicts = new Map<Move, TraversalFinding>();
  for (const [start, leaving] of groupBy(judgedLegs, (leg) => leg.start)) {
    yield;
    const shortestPath = shortestPathsFrom(start, junctions.size);
    for (const { move, target } of leaving) {
      const between = shortestPath(target)?.slice(1, -1);
      if (between?.length !== 0) verdicts.set(move, findingOf(move, between?.map(({ name }) => name) ?? null, axes));
    }
  }

  const findings = moves.flatMap((move) => verdicts.get(move) ?? []);
  const ends = moves.flat().map(({ place }) => place);
  return {
    ...withCounts(TRAVERSAL_FINDING_KINDS, findings),
    reach: {
      legs: moves.length,
      legsJudged: judgedLegs.length,
      passages: passages.length,
      placesConnected: junctions.size,
      unconnectedPlaces: worklistOf(ends.filter((place) => !junctionAt(place))),
      warnings: sharedNameWarnings(ends),
    },
  };
}
