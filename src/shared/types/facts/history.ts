import type { BibleSubjectKind, Provenance } from './bible';

/** The records that keep a History. Story events keep one too, under the kind "event", which is read with the event. */
const HISTORY_KINDS = [
  'character',
  'location',
  'prop',
  'story_arc',
  'secret',
  'series_bible',
  'role',
  'reference',
  'draft',
  'lexicon',
] as const satisfies readonly BibleSubjectKind[];
export type HistoryKind = (typeof HISTORY_KINDS)[number];

export const isHistoryKind = (kind: string): kind is HistoryKind => HISTORY_KINDS.includes(kind as HistoryKind);

/** The records that carry pictures. */
export const PICTURED_KINDS = ['character', 'location', 'prop'] as const satisfies readonly HistoryKind[];
export type PicturedKind = (typeof PICTURED_KINDS)[number];

export const isPictured = (kind: string): kind is PicturedKind => PICTURED_KINDS.includes(kind as PicturedKind);

/** Where the state of an entry came from: the author, the text it was read from, the tool, or an earlier entry. */
export const SAVE_SOURCES = ['yours', 'imported', 'tool', 'restored'] as const;
export type SaveSource = (typeof SAVE_SOURCES)[number];

/** A record as History keeps it: its row under the names of its fields, with what hangs on it. */
export type SavedForm = Record<string, unknown>;

/** One entry of a History. With an act it notes something done at once, and is no save to go back to. */
export interface RecordSave extends Provenance {
  id: string;
  subjectKind: string;
  subjectRef: string;
  snapshot: SavedForm;
  changedFields: string[];
  source: SaveSource;
  savedAt: string;
  act: string | null;
}

export interface RecordHistory {
  /** Oldest first. */
  entries: RecordSave[];
  /** The record as it stands; null when there is none of the name. */
  now: SavedForm | null;
}

/** A record that waits to be brought back. */
export interface DeletedRecord {
  kind: HistoryKind;
  /** Where its History stands; its name may have been used again since. */
  ref: string;
  name: string;
  deletedAt: string;
  disowned: boolean;
  nameTakenNow: boolean;
}

/** What putting a record back to one of its saves would do, and what it would not. */
export interface RestorePreview {
  changes: { field: string; then: unknown; now: unknown }[];
  notRestored: { field: string; reason: string }[];
  /** Ties and pictures that can't come back, each in words. */
  skippedTies: { tie: string; reason: string }[];
  skippedPictures: { picture: string; reason: string }[];
  /** The name of the record at that save, where it has another now. */
  savedAs: string | null;
}

export interface BringBackPreview extends RestorePreview {
  comesBackAs: string;
}
