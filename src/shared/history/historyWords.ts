/*
 * Words the history of a record's saves: who made an entry, how, when, and what it means. Stored
 * keys for people, methods and acts go through `wordFor` with a fallback, so one that the tables
 * lack still yields text. `entryLabel` combines these pieces for one entry, and `entryFilterText`
 * builds on its text so that a search matches what the label says.
 */
import { counted } from '../common/counted';
import { parseStoredTime } from '../common/storedTime';
import type { Provenance } from '../types/facts/bible';
import type { RecordSave, SaveSource } from '../types/facts/history';
import { camelLabel, fieldLabel, type Words, wordFor } from './fieldLabels';

/** A list of History offers a filter when it is longer than this. */
export const FILTER_OVER = 20;

const SOURCE_WORDS: Record<SaveSource, string> = {
  yours: 'You saved this.',
  imported: 'How the record stood when it was imported, kept just before your first Save.',
  tool: 'What the tool changed after your last Save (an import or a re-derive), kept just before your next Save.',
  restored: 'You restored an earlier save.',
};

const ACT_WORDS: Words = {
  accept: 'Accepted a proposed value',
  variant: 'Created as a variant',
  persona: 'Recorded as two faces of one person',
  contain: 'Recorded as one place inside another',
  merge: 'Merged',
  absorb: 'Absorbed a name',
  'promote-alias': 'Alias promoted to name',
  disown: 'Disowned',
  deleted: 'Deleted',
  undo: 'Undone',
};

const WHO_WORDS: Record<Provenance['who'], string> = {
  author: 'You',
  tool: 'The tool',
  person: 'Someone else',
  llm: 'An AI (LLM)',
  unknown: 'Unknown',
};

/**
 * The empty text under `act` differs from a missing key: `methodText` keeps it and `dotted` then
 * drops it, whereas a missing key would be shown by its own name.
 */
const METHOD_WORDS: Words = {
  writers_room: 'typed in the Writer’s Room',
  map: 'made on the map',
  timeline: 'made on the timeline',
  restored: 'restored',
  derived: 'derived from the manuscript',
  ghostwriter: 'the ghostwriter',
  imported: 'imported',
  act: '',
  manuscript: 'manuscript',
  notes: 'notes',
  reference_tables: 'reference tables',
  chapter_draft: 'chapter draft',
  merge: 'a merge',
  rename: 'a rename',
  migration: 'an update when the series opened',
  rollback: 'a rollback',
  sweep: 'a check of the passages',
};

const PLACE_WORDS: Words = { map: 'on the map', timeline: 'on the timeline' };
const GHOSTWRITER_BLURB = 'What the ghostwriter wrote here in the chat of a chapter.';

/**
 * The history of facts spreads these into its own table of acts, so the keys must stay equal to
 * the act names used there.
 */
export const CANON_WORDS = { canon: 'Put in canon', not_canon: 'Taken out of canon' };

/** Who left a stamp like "human", "map:canon" or "promotion:create". What is done on the map, the author does. */
export const stampInWords = (stamp: string): string => (/^(human$|map:)/.test(stamp) ? 'you' : 'the tool');

/** The parts of one line, without the empty ones. */
export const dotted = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join(' · ');

export function whoText({ who, whoName }: Pick<Provenance, 'who' | 'whoName'>): string {
  // A person or AI without a name falls through to the general words, "Someone else" or "An AI
  // (LLM)".
  if (who === 'person' && whoName) return whoName;
  if (who === 'llm' && whoName) return `${WHO_WORDS.llm}: ${whoName}`;
  return wordFor(WHO_WORDS, who) ?? WHO_WORDS.unknown;
}

export const methodText = ({ method }: Pick<Provenance, 'method'>): string =>
  wordFor(METHOD_WORDS, method) ?? method.replaceAll('_', ' ');

function actText({ act, snapshot }: Pick<RecordSave, 'act' | 'snapshot'>): string {
  // One act covers both directions, and the snapshot tells which. Anything but a strict `true`
  // reads as taken out.
  if (act === 'canon') return snapshot.inCanon === true ? CANON_WORDS.canon : CANON_WORDS.not_canon;
  return wordFor(ACT_WORDS, act ?? '') ?? camelLabel(act ?? '');
}

export interface EntryLabel {
  text: string;
  isNote: boolean;
  /** A sentence that explains the entry. */
  blurb: string;
  tone: SaveSource | 'note';
}

const NOTE_BLURB =
  'A note: something you did that took effect at once. It is shown here but is not a save you can go back to.';
const DELETED_BLURB =
  'The record as it stood when it was deleted (or disowned). It waits in Deleted, at the foot of the Writer’s Room sidebar.';

export function entryLabel(entry: RecordSave): EntryLabel {
  const place = wordFor(PLACE_WORDS, entry.method);
  // An act makes the entry a note; without one it is a save. A note shows its place in the text,
  // while a save shows its method there and keeps the place for the blurb.
  if (entry.act) {
    const blurb = entry.act === 'deleted' ? DELETED_BLURB : NOTE_BLURB;
    return { text: dotted(whoText(entry), actText(entry), place), isNote: true, blurb, tone: 'note' };
  }
  const isUnasked = entry.source === 'imported' && entry.who === 'unknown';
  const unasked = isUnasked ? ' Who wrote it was never asked, so it is unknown.' : '';
  const sentence = entry.method === 'ghostwriter' ? GHOSTWRITER_BLURB : (wordFor(SOURCE_WORDS, entry.source) ?? '');
  // A place outranks the other sentences: a save made on the map reads "You made this on the
  // map.", whatever its source.
  const blurb = place ? `You made this ${place}.` : `${sentence}${unasked}`;
  return { text: dotted(whoText(entry), methodText(entry)), isNote: false, blurb, tone: entry.source };
}

/** The name that the record had at an entry, where it has another now. */
export function savedAsName(kind: string, entry: Pick<RecordSave, 'snapshot'>, currentRef: string): string | null {
  // A series bible gets no former name, and a draft is known by its file name. Null also covers a
  // name that is missing, empty or unchanged.
  if (kind === 'series_bible') return null;
  const name = entry.snapshot[kind === 'draft' ? 'filename' : 'name'];
  return typeof name === 'string' && name !== '' && name !== currentRef ? name : null;
}

const DATE_AND_TIME = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'medium' });

export function formatWhen(text: string): string {
  const time = parseStoredTime(text).getTime();
  // Text that is no time is shown as it stands; `format` would throw on NaN.
  return Number.isNaN(time) ? text : DATE_AND_TIME.format(time);
}

/**
 * Nothing is compared here, so the entries must arrive with the oldest first. The copy keeps
 * `reverse` from turning the caller's array around.
 */
export const newestFirst = <Entry>(entries: readonly Entry[]): Entry[] => [...entries].reverse();

export function entryCountLine(entries: readonly RecordSave[]): string {
  // This is the same test by which `entryLabel` tells notes from saves. Five entries of which two
  // have an act count as 3 saves and 2 notes.
  const notes = entries.filter(({ act }) => act).length;
  const counts = `${counted(entries.length - notes, 'save')}${notes > 0 ? ` and ${counted(notes, 'note')}` : ''}`;
  return `${counts}, newest first. Click one to see the record as it stood.`;
}

/** What the filter looks through: all changed fields, also those that the row has no room for. */
export const entryFilterText = (kind: string, entry: RecordSave): string =>
  [entryLabel(entry).text, formatWhen(entry.savedAt), ...entry.changedFields.map((f) => fieldLabel(kind, f))].join(' ');
