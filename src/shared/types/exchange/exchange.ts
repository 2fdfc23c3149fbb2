import type { SeriesRecord } from '../app/series';

/** A series on its way between computers: bundles, collections, and the shelves that hold collections. */

export interface BundleEntry {
  /** Relative to the series folder, with forward slashes. */
  path: string;
  bytes: number;
  sha256: string;
}

/** The header of a bundle, and the only index of what follows it. */
export interface BundleManifest {
  formatVersion: number;
  appVersion: string;
  exportedAt: string;
  series: Pick<SeriesRecord, 'name' | 'slug' | 'description'>;
  /** In the order of their contents. */
  entries: BundleEntry[];
  tables: string[];
  /** Rows, by table. */
  counts: Record<string, number>;
  /** Only a collection has it. */
  collection?: CollectionSettings;
}

export interface SeriesRead {
  provider: string;
  models: string[];
  startedAt: string;
  /** Of the text that was read. */
  contentHash: string | null;
}

export interface SeriesText {
  title: string;
  contentHash: string;
  bytes: number;
}

/** Which texts a series holds, and which models have read them. */
export interface SeriesReadFacts {
  /** Each once, in the order of their first reading. */
  models: string[];
  reads: SeriesRead[];
  texts: SeriesText[];
}

export const COLLECTION_LICENSES = ['MIT', 'Commercial'] as const;
export type CollectionLicense = (typeof COLLECTION_LICENSES)[number];

export interface CollectionSettings extends SeriesReadFacts {
  name: string;
  /** We write one of `COLLECTION_LICENSES`; a stranger's file may say anything. */
  license: string;
  savedAt: string;
  /** The version of the application. */
  savedBy: string;
}

/** The views and triggers that an imported database came with. */
export interface ForeignCodeReport {
  replaced: number;
  /** "trigger evil_wipe": those that this build doesn't make, or makes differently. */
  notOurs: string[];
}

export interface BundleImportPreview {
  file: string;
  manifest: BundleManifest;
  fileBytes: number;
  proposedSlug: string;
  slugChanged: boolean;
}

export interface BundleImportOutcome {
  series: SeriesRecord;
  slugChanged: boolean;
  originalSlug: string;
  counts: BundleManifest['counts'];
  /** Records that broke a rule of their table. */
  leftOut: number;
}

export interface BundleExportOutcome {
  destFile: string;
  bytes: number;
  entryCount: number;
  counts: BundleManifest['counts'];
}

export interface SavedCollection {
  destFile: string;
  bytes: number;
  settings: CollectionSettings;
  indexEntry: ShelfIndexEntry;
}

export type ListedText = Pick<SeriesText, 'title' | 'contentHash'>;

/** What the author adds to a shelf's list to offer a collection. */
export interface ShelfIndexEntry {
  /** Relative to the shelf. */
  file: string;
  name: string;
  license: CollectionLicense;
  models: string[];
  texts: ListedText[];
  bytes: number;
  sha256: string;
  savedAt: string;
}

/** An entry of a shelf's list that has passed its checks. */
export interface ShelfEntry extends Omit<ShelfIndexEntry, 'license'> {
  mit: boolean;
  /** A licence that is none of ours. */
  licenseAsWritten: string | null;
  licenseListed: string | null;
}

export interface UnreadableShelfEntry {
  /** Its place in the list, from 1. */
  at: number;
  name: string | null;
  reason: string;
}

export type ShelfKind = 'folder' | 'https';

export type ShelfAddress = { kind: ShelfKind; address: string } | { problem: string };

export interface FollowedShelf {
  id: string;
  address: string;
  kind: ShelfKind;
  addedAt: string;
}

type ShelfRefusal = { ok: false; problem: string };
export type FollowShelfResult = { ok: true; shelf: FollowedShelf } | ShelfRefusal;
export type ShelfFetchResult = { ok: true; file: string; licenseListed: string | null } | ShelfRefusal;

export const SHELF_UNREADABLE = {
  offline: 'The shelf could not be reached. Check the address and your connection.',
  'not-found': 'The shelf has no collections.json at that address.',
  'http-error': 'The shelf answered with an error.',
  'not-json': 'The shelf’s collections.json is not a readable list.',
  'bad-shape': 'The shelf’s collections.json is not a list of collections.',
  'too-large': 'The shelf’s collections.json is too large to be a list of collections, so it was not read.',
  'unsafe-redirect': 'The shelf sent Taleweft to an address that is not https, so it stopped.',
  'not-a-folder': 'That folder is not there any more, or it has no collections.json.',
};
export type ShelfUnreadableReason = keyof typeof SHELF_UNREADABLE;

export type ShelfRead =
  | { ok: true; entries: ShelfEntry[]; unreadable: UnreadableShelfEntry[] }
  | { ok: false; reason: ShelfUnreadableReason; sentence: string; detail?: string };

export interface HeldTexts {
  /** The names of the series that hold a text, by its hash in lower case. */
  byHash: Record<string, string[]>;
  unread: { series: string; reason: string }[];
}

export interface OpenedShelf {
  shelf: FollowedShelf;
  read: ShelfRead;
  have: HeldTexts;
}
