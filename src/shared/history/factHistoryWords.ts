/*
 * Puts an entry of a fact's history into words: what it is about, what was done, by whom and how
 * the fact then stood. `factFilterText` joins the first three with the value and the time, so a
 * search runs over the wording and not over stored keys.
 */
import { readingsOf } from '../facts/joinedRefs';
import type { FactHistoryEntry } from '../types/facts/facts';
import { camelLabel, fieldLabel, type Words, wordFor } from './fieldLabels';
import { CANON_WORDS, dotted, formatWhen, methodText, newestFirst, whoText } from './historyWords';

const FACT_ACT_WORDS: Words = {
  created: 'Recorded',
  changed: 'Changed',
  ratified: 'Ratified',
  unratified: 'Un-ratified',
  ...CANON_WORDS,
  moved: 'Moved',
  deleted: 'Deleted',
};

const FACT_PART_WORDS: Words = {
  asserted_value: 'the value',
  citations: 'the passages',
  origin: 'where it came from',
  reasoning: 'the reasoning',
  confidence: 'how sure',
  in_canon: 'canon',
  ratified: 'ratified',
  unwritten_source: 'the source',
};

const RATIFIER_WORDS: Words = { human: ' by you', tool: ' by the tool' };

export const factWhoText = (entry: FactHistoryEntry): string => dotted(whoText(entry), methodText(entry));

/**
 * Without a known ratifier the lookup finds nothing, and the text is plain "ratified".
 */
export const factStandingText = ({ ratified, ratifiedBy, inCanon }: FactHistoryEntry): string =>
  dotted(
    ratified ? `ratified${wordFor(RATIFIER_WORDS, ratifiedBy ?? '') ?? ''}` : 'not ratified',
    inCanon ? 'canon' : 'not canon',
  );

/** Of two at the same time, the one written later comes first. */
export const factEntriesNewestFirst = (entries: readonly FactHistoryEntry[]): FactHistoryEntry[] =>
  newestFirst(entries).sort((one, other) => Number(one.at < other.at) - Number(one.at > other.at));

/**
 * A joined ref can have several readings. One with `selfName` at either end is preferred, then the
 * first, then a plain split. "Ann|Bob|sibling" reads "→ Bob (sibling)" for Ann, "← Ann (sibling)"
 * for Bob and "Ann → Bob (sibling)" for others.
 */
function tieSeenFrom(selfName: string, ref: string): string {
  const readings = readingsOf(ref, 3);
  const ownReading = readings.find(([from, to]) => from === selfName || to === selfName);
  const [from, to = '', type = ''] = ownReading ?? readings[0] ?? ref.split('|');
  if (from === selfName) return `→ ${to} (${type})`;
  return to === selfName ? `← ${from} (${type})` : `${from} → ${to} (${type})`;
}

/** What an entry is about, as told in the list of the record `selfName` of `kind`. */
export function factSubjectText(entry: FactHistoryEntry, kind: string, selfName: string): string {
  const { subjectKind, subjectRef, field } = entry;
  if (subjectKind === 'relationship') return `Tie ${tieSeenFrom(selfName, subjectRef)} · ${camelLabel(field)}`;
  // Without a bar `indexOf` gives -1, so the slice starts at 0 and keeps the whole ref.
  if (subjectKind === 'skill') return `Skill ${subjectRef.slice(subjectRef.indexOf('|') + 1)} · ${camelLabel(field)}`;
  const label = fieldLabel(kind, field);
  return subjectKind === kind && subjectRef !== selfName ? `${label} (under “${subjectRef}”)` : label;
}

export function factActText({ act, subjectRef, changed }: FactHistoryEntry): string {
  const word = wordFor(FACT_ACT_WORDS, act) ?? camelLabel(act);
  // Empty segments are dropped: "Ann||Bob" reads "Ann → Bob".
  if (act === 'moved') return `${word} to “${subjectRef.split('|').filter(Boolean).join(' → ')}”`;
  // Parts without words are left out, and the `Set` below removes repeats. If nothing remains, the
  // act's word stands alone.
  const parts = act === 'changed' ? changed.flatMap((part) => wordFor(FACT_PART_WORDS, part) ?? []) : [];
  return parts.length > 0 ? `${word}: ${[...new Set(parts)].join(', ')}` : word;
}

export function factFilterText(entry: FactHistoryEntry, kind: string, selfName: string): string {
  const subject = factSubjectText(entry, kind, selfName);
  return [subject, factActText(entry), factWhoText(entry), entry.value, formatWhen(entry.at)].join(' ');
}
