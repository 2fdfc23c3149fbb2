import { inNameOrder } from '../../common/collator';
import { groupBy } from '../../common/groupBy';
import { withoutBrackets } from '../../common/withoutBrackets';

/** The two signs of a carrier that the author hasn't made yet: people who move together, and a name for many. */

export interface CharacterPresence {
  eventId: string;
  entityRef: string;
  placeId: string;
}

export interface CoTravelSet {
  /** By code units. */
  members: string[];
  /** How many moves exactly these made together. */
  sharedMoves: number;
  /** Every scene in which they all stand at one place, in story order. */
  togetherEventIds: string[];
}

/** For each move, who made it: they arrive at one event, from one place, at one place. */
function companiesOnTheMove(presences: readonly CharacterPresence[]): string[][] {
  const lastPlace = new Map<string, string>();
  const moves: { name: string; move: string }[] = [];
  for (const { eventId, entityRef: name, placeId } of presences) {
    const fromId = lastPlace.get(name) ?? placeId;
    lastPlace.set(name, placeId);
    if (fromId !== placeId) moves.push({ name, move: `${eventId}\0${fromId}\0${placeId}` });
  }
  return Array.from(groupBy(moves, ({ move }) => move).values(), (made) => made.map(({ name }) => name).sort());
}

/** The presences come in story order. A pair that once moved with a third is two sets. */
export function detectCoTravel(presences: readonly CharacterPresence[]): CoTravelSet[] {
  const standing = new Map(
    Array.from(
      groupBy(presences, ({ entityRef }) => entityRef),
      ([name, own]) => [name, new Map(own.map(({ eventId, placeId }) => [eventId, placeId]))],
    ),
  );
  const scenesOfAll = ([first = '', ...otherNames]: readonly string[]): string[] =>
    [...(standing.get(first) ?? [])]
      .filter(([eventId, placeId]) => otherNames.every((name) => standing.get(name)?.get(eventId) === placeId))
      .map(([eventId]) => eventId);

  const companies = companiesOnTheMove(presences).filter(({ length }) => length > 1);
  return [...groupBy(companies, (members) => members.join('|')).values()]
    .map(({ 0: members = [], length }) => ({ members, sharedMoves: length, togetherEventIds: scenesOfAll(members) }))
    .sort(
      (set, otherSet) =>
        otherSet.togetherEventIds.length - set.togetherEventIds.length ||
        otherSet.members.length - set.members.length ||
        inNameOrder(set.members.join('|'), otherSet.members.join('|')),
    );
}

const PLURAL_NOUN =
  /\b(?:crowd|passengers|police|people|guests|crew|party|group|army|company|family|friends|servants|guards|soldiers|sailors|officers|men)\b/i;
/** "The band (Mara, Ivo)". It is looked for from the first bracket alone: from each of a long row, it would take ages. */
const LIST_IN_BRACKETS = /^[^(]*\([^,]*,.*\)/s;
const QUANTIFIER = /\b(?:two|three|four|five|six|seven|eight|nine|ten|several|various|other|many|some|all)\b/i;
const CONJUNCTION = /\band\b|[/&]/i;

function lastWordPlural(name: string): boolean {
  const words = withoutBrackets(name).trim().split(/\s+/);
  const lastWord = (words.at(-1) ?? '').replace(/[^A-Za-z']/g, '').toLowerCase();
  return lastWord.length > 3 && /[^sui']s$/.test(lastWord);
}

/** Only orders the proposals, so it may well be wrong. */
export const looksCollective = (name: string): boolean =>
  [PLURAL_NOUN, LIST_IN_BRACKETS, QUANTIFIER, CONJUNCTION].some((sign) => sign.test(name)) || lastWordPlural(name);
