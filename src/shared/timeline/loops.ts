import { norm } from '../map/movement/presenceLadder';
import type { ParticipantKind, StoryEvent } from '../types/timeline/timeline';
import { DAY_MS, hasTimeOfDay, parseAnchor } from './timeAnchors';

/** Days that come round again, of which each round is a time of its own. */

export type DatedEvent = Pick<StoryEvent, 'id' | 'seqIndex' | 'timeAnchor' | 'anchorKind' | 'participants'>;

interface DatedScene {
  id: string;
  day: number;
  /** The first and the last instant that the date allows. */
  from: number;
  until: number;
  cast: ReadonlySet<string>;
  places: ReadonlySet<string>;
}

function datedScenes(events: readonly DatedEvent[]): DatedScene[] {
  return events.flatMap(({ id, anchorKind, timeAnchor, participants }) => {
    const from = anchorKind === 'absolute_date' ? parseAnchor(timeAnchor) : null;
    if (from === null) return [];
    const namesOf = (kind: ParticipantKind) =>
      new Set(
        participants
          .filter(({ entityKind, role }) => entityKind === kind && role !== 'mentioned')
          .map(({ entityRef }) => norm(entityRef)),
      );
    const until = hasTimeOfDay(timeAnchor) ? from : from + DAY_MS - 1;
    return { id, day: Math.floor(from / DAY_MS), from, until, cast: namesOf('character'), places: namesOf('location') };
  });
}

/** Cuts the story wherever its dates run back. */
function forwardRuns(scenes: readonly DatedScene[]): DatedScene[][] {
  const runs: DatedScene[][] = [];
  let reached = Number.POSITIVE_INFINITY;
  for (const scene of scenes) {
    if (scene.until < reached) runs.push([]);
    reached = scene.until < reached ? scene.from : Math.max(reached, scene.from);
    runs.at(-1)?.push(scene);
  }
  return runs;
}

const daysOf = (round: readonly DatedScene[]): number[] => [...new Set(round.map(({ day }) => day))];

/** A flashback leaves out the days between it and where the story goes on. */
function goThroughTheSameDays(round: readonly DatedScene[], otherRound: readonly DatedScene[]): boolean {
  const [days, otherDays] = [daysOf(round), daysOf(otherRound)];
  return days.every((day, at) => at >= otherDays.length || day === otherDays[at]);
}

const sharesOne = (names: ReadonlySet<string>, otherNames: ReadonlySet<string>): boolean =>
  [...names].some((each) => otherNames.has(each));

/** Whether somebody is there on every day of every round, and goes back each time. */
function isLivedThrough(rounds: readonly DatedScene[][]): boolean {
  const [first = []] = rounds;
  return [...new Set(first.flatMap(({ cast }) => [...cast]))].some((name) => {
    const lives = rounds.map((round) => round.filter(({ cast }) => cast.has(name)));
    return lives.every((life, at) => {
      const [start, end] = [life[0], lives[at - 1]?.at(-1)];
      const goesBack = at === 0 || (start && end && start.until < end.from);
      return goesBack && daysOf(life).length === daysOf(rounds[at] ?? []).length;
    });
  });
}

/**
 * What comes twice may as well be told twice, and then a lie in it has to be found. It is lived twice where somebody is
 * put back to the same hour at the same place.
 */
const beginsAlike = (round: readonly DatedScene[], [start]: readonly DatedScene[]): boolean =>
  start !== undefined &&
  start.from === start.until &&
  round.some(
    ({ from, until, cast, places }) =>
      from === start.from && until === from && sharesOne(cast, start.cast) && sharesOne(places, start.places),
  );

/** The rounds of a loop whose second one is the run at `second`. */
function loopAt(runs: readonly DatedScene[][], second: number): DatedScene[][] | null {
  const firstDay = runs[second]?.[0]?.day ?? 0;
  const rounds = [(runs[second - 1] ?? []).filter(({ day }) => day >= firstDay)];
  for (let at = second; at < runs.length; at += 1) {
    const run = runs[at] ?? [];
    if (run[0]?.day !== firstDay || !goThroughTheSameDays(rounds.at(-1) ?? [], run)) break;
    rounds.push(run);
  }
  const [first = [], next = [], ...laterRounds] = rounds;
  // After the last round the story goes on.
  const lastDay = Math.max(...rounds.slice(0, -1).map((round) => round.at(-1)?.day ?? 0));
  const loop = rounds.map((round) => round.filter(({ day }) => day <= lastDay));
  const isLivedWhole = loop.slice(1).some((round) => daysOf(round).length >= daysOf(first).length);
  return isLivedWhole && isLivedThrough(loop) && (laterRounds.length > 0 || beginsAlike(first, next)) ? loop : null;
}

/** The round in which each event of a loop happens, by its id. Takes the events in story order. */
export function roundsOfLoops(events: readonly DatedEvent[]): Map<string, string> {
  const runs = forwardRuns(datedScenes(events));
  const roundOf = new Map<string, string>();
  for (let second = 1; second < runs.length; second += 1) {
    const loop = loopAt(runs, second);
    if (!loop) continue;
    for (const [round, scenes] of loop.entries()) for (const { id } of scenes) roundOf.set(id, `${second}:${round}`);
    second += loop.length - 2;
  }
  return roundOf;
}
