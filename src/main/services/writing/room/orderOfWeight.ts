import { capitalise } from '../../../../shared/common/capitalise';
import { totalsBy } from '../../../../shared/common/totalsBy';
import type { Described, DescribedLists } from './writersRoomPrompt';

/** A word of a text, in the scripts that have capitals. One right before a name, such as "Lady", belongs to that. */
const WORDS_SAID = /[\p{Cased}\p{N}]+(?![\p{Cased}\p{N}]| \p{Lu})/gu;
/** The parts of a name. Initials and "Mrs." are none. */
const NAME_PARTS = /[\p{Cased}\p{N}]+(?![\p{Cased}\p{N}.])/gu;
/** "Jane" is whoever bears that name. What more of them share is nobody's. */
const MOST_NAMESAKES = 12;

const partsOf = (name: string): string[] => name.match(NAME_PARTS) ?? name.split(/\s+/).filter(Boolean);

/** What has been written and said, as names are looked up in it. */
interface Said {
  /** Where each word stands last. */
  words: ReadonlyMap<string, number>;
  lowered: string;
}

function readWords(prose: string, conversation: string): Said {
  const words = new Map<string, number>();
  for (const { 0: word, index } of prose.matchAll(WORDS_SAID)) words.set(word, index);
  for (const { 0: word, index } of conversation.matchAll(WORDS_SAID)) {
    // An author may type "jane": what the prose has never written small is a name.
    words.set(words.has(word) ? word : capitalise(word), prose.length + index);
  }
  return { words, lowered: (prose + conversation).toLowerCase() };
}

/** -1 for never. Forwards, a text is searched many times faster, and most names aren't there. */
const lastPlaceIn = (text: string, name: string): number => (text.includes(name) ? text.lastIndexOf(name) : -1);

/** Each of the records with the place where it was named last: by an alias, a part of the name, or else the whole name. */
function withLastPlaces(records: readonly Described[], { words, lowered }: Said) {
  const named = records.map((record) => ({
    record,
    names: [record.name, ...('aliases' in record ? (record.aliases ?? []) : [])].filter(Boolean),
  }));
  const bearers = totalsBy(
    named.flatMap(({ names }) => [...new Set(names.flatMap(partsOf))]),
    (part) => part,
  );
  // What is also written small, such as "The" and "Old", may begin any sentence.
  const isTelling = (part: string): boolean =>
    part.length > 1 && (bearers[part] ?? 0) <= MOST_NAMESAKES && !words.has(part.toLowerCase());
  const placeOfPart = (part: string): number =>
    words.get(part) ?? (/[\p{Cased}\p{N}]/u.test(part) ? -1 : lastPlaceIn(lowered, part));
  function placeOf(name: string): number {
    const telling = partsOf(name).filter(isTelling);
    return telling.length > 0 ? Math.max(...telling.map(placeOfPart)) : lastPlaceIn(lowered, name.toLowerCase());
  }
  return named.map(({ record, names }) => ({ record, place: Math.max(-1, ...names.map(placeOf)) }));
}

function tiesOf(record: Described): number {
  if ('relationships' in record) return record.relationships.length;
  return 'escalationPoints' in record ? record.escalationPoints.length : 0;
}

/** Whoever was named last comes first, and then who has the most ties. */
export function inOrderOfWeight(
  { characters, locations, arcs }: DescribedLists,
  prose: string,
  conversation: string,
): Described[] {
  const said = readWords(prose, conversation);
  // Kind by kind: "Jane's room" and "Jane's secret" are no namesakes of hers.
  return [characters, locations, arcs]
    .flatMap((records) => withLastPlaces(records, said))
    .sort((one, other) => other.place - one.place || tiesOf(other.record) - tiesOf(one.record))
    .map(({ record }) => record);
}
