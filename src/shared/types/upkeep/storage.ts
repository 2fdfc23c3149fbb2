/** What a series holds, by what losing it would cost: from nothing to the records themselves. */
export const STORAGE_CLASSES = [
  'free',
  'derived',
  'telemetry',
  'paid-cache',
  'provenance',
  'archive',
  'source',
  'bible',
] as const;
export type StorageClass = (typeof STORAGE_CLASSES)[number];

export interface StorageClassInfo {
  label: string;
  reclaimable: 'free' | 'rebuildable' | 'thinnable' | 'paid' | 'never';
  consequence: string;
}

export const STORAGE_CLASS_INFO: Record<StorageClass, StorageClassInfo> = {
  free: {
    label: 'Empty space',
    reclaimable: 'free',
    consequence: 'Nothing. Space inside the file that deleted records left behind — Compact returns it.',
  },
  derived: {
    label: 'Search index',
    reclaimable: 'rebuildable',
    consequence: 'Nothing. Rebuilt from your own words whenever you ask, at no cost.',
  },
  telemetry: {
    label: 'Usage history',
    reclaimable: 'thinnable',
    consequence:
      'Nothing you wrote — a record of how big things have been getting, kept so Taleweft can tell you what to expect. Older entries can be thinned out; that costs detail, not records.',
  },
  'paid-cache': {
    label: 'Reading work already paid for',
    reclaimable: 'paid',
    consequence:
      'Money. These are the answers the AI already gave about your notes; throwing them away means paying to read the same pages again.',
  },
  provenance: {
    label: 'Where each fact came from',
    reclaimable: 'never',
    consequence:
      'The trail from a fact back to the sentence in your notes that says so. Losing it leaves the fact standing with nothing behind it.',
  },
  archive: {
    label: 'What things used to say',
    reclaimable: 'never',
    consequence: 'Your retcon history — the earlier version of anything you have changed.',
  },
  source: {
    label: 'Your own writing',
    reclaimable: 'never',
    consequence: 'Your notes and chapters as you wrote them.',
  },
  bible: {
    label: 'The story bible',
    reclaimable: 'never',
    consequence: 'The characters, places, props and events themselves.',
  },
};

/** A table that isn't listed counts under `bible`. */
const TABLE_CLASS: ReadonlyMap<string, StorageClass> = new Map([
  ['ingestion_chunks', 'paid-cache'],
  ['sent_batches', 'paid-cache'],
  ['inference_answers', 'paid-cache'],
  ['ingestion_candidates', 'provenance'],
  ['ingestion_runs', 'provenance'],
  ['bible_fact_evidence', 'provenance'],
  ['evidence_renormalize_log', 'provenance'],
  ['record_saves', 'archive'],
  ['fact_history', 'archive'],
  ['superseded_records', 'archive'],
  ['superseded_record_evidence', 'archive'],
  ['retention_prunes', 'archive'],
  ['entity_variant_reasons', 'archive'],
  ['storage_observations', 'telemetry'],
  ['documents', 'source'],
  ['document_tables', 'source'],
  ['chapters', 'source'],
  ['typed_chapters', 'source'],
  ['cut_chapters', 'source'],
  ['drafts', 'source'],
]);

const DERIVED_TABLE_PREFIX = 'search_index';
export const SQLITE_INTERNAL = 'sqlite_';

export function classifyTable(name: string): { cls: StorageClass; known: boolean } {
  if (name.startsWith(DERIVED_TABLE_PREFIX)) return { cls: 'derived', known: true };
  if (name.startsWith(SQLITE_INTERNAL)) return { cls: 'bible', known: true };
  return { cls: TABLE_CLASS.get(name) ?? 'bible', known: TABLE_CLASS.has(name) };
}

/** An entry of a series' folder that the series doesn't use. */
export interface StrayFile {
  path: string;
  bytes: number;
}

export interface CensusObject {
  name: string;
  bytes: number;
  /** Null for what is no table, -1 when counting failed. */
  rows: number | null;
}

export interface StorageClassTally {
  cls: StorageClass;
  bytes: number;
  /** Null for the empty pages. */
  rows: number | null;
  /** Only the largest, largest first. */
  objects: CensusObject[];
}

export interface SeriesCensus {
  seriesId: string;
  slug: string;
  name: string;
  dbPath: string;
  exists: boolean;
  error: string;
  dbBytes: number;
  walBytes: number;
  shmBytes: number;
  mediaBytes: number;
  screenwritersBytes: number;
  strayFiles: StrayFile[];
  totalBytes: number;
  classesAvailable: boolean;
  classesUnavailableReason: string;
  classes: StorageClassTally[];
  unclassified: string[];
  /** The file less its classes. Negative while pages wait in the write-ahead log. */
  unaccountedBytes: number;
  pruneCount: number;
  lastPrunedAt: string | null;
}

export interface AppCensus {
  seriesTotal: number;
  registryBytes: number;
  logBytes: number;
  logFileCount: number;
  series: SeriesCensus[];
  totalBytes: number;
}

/** How large a series was on one day. */
export interface StorageObservation {
  id: string;
  observedAt: string;
  trigger: string;
  dbBytes: number;
  freeBytes: number;
  walBytes: number;
  classBytes: Partial<Record<StorageClass, number>>;
  archiveRows: number;
  candidateRows: number;
  chunkRows: number;
  runId: string | null;
}

export interface RowCountComparison {
  rowCountsMatch: boolean;
  rowCountMismatches: { table: string; before: number; after: number }[];
}

export interface MaintenanceResult extends RowCountComparison {
  action: 'checkpoint' | 'compact' | 'reindex' | 'remove-strays';
  bytesBefore: number;
  bytesAfter: number;
  /** Negative when the files grew. */
  bytesReclaimed: number;
  detail: string;
}

export const RETENTION_POLICIES = ['keep-newest-per-field', 'thin-observations'] as const;
export type RetentionPolicy = (typeof RETENTION_POLICIES)[number];

export interface PolicyDescription {
  policy: RetentionPolicy;
  label: string;
  description: string;
  /** Null keeps everything. */
  keep: number | null;
  unit: string;
}

/** Set by hand: nothing that the application measures may change what is deleted. */
export const RETENTION_DEFAULTS: Record<RetentionPolicy, Omit<PolicyDescription, 'policy'>> = {
  'keep-newest-per-field': {
    label: 'Thin out retcon history',
    description:
      'Keeps the most recent versions of every field that has been changed, and drops older ones. Anything quoted by a citation is always kept.',
    keep: null,
    unit: 'versions per field',
  },
  'thin-observations': {
    label: 'Thin out usage history',
    description:
      'Keeps recent daily records of how large this series has been getting, and drops older ones. Costs detail, never records.',
    keep: 365,
    unit: 'daily samples',
  },
};

export const KEEP_FLOOR: Record<RetentionPolicy, number> = { 'keep-newest-per-field': 1, 'thin-observations': 30 };

/** Why a prune leaves rows alone; each follows their count. */
export const REFUSAL_TEXT = {
  'cited-by-evidence': 'protected because a fact in your bible quotes them',
  'carried-in-archive': 'protected because they carry citations of their own',
  'paid-cache': 'never touched — reading work you have already paid for',
  'below-policy': 'inside what the current setting keeps',
};

export interface RetentionRefusal {
  reason: keyof typeof REFUSAL_TEXT;
  count: number;
  examples: string[];
}

export interface RetentionResult {
  policy: RetentionPolicy;
  dryRun: boolean;
  scanned: number;
  /** On a dry run, what would be deleted. */
  deleted: number;
  kept: number;
  refused: number;
  refusals: RetentionRefusal[];
  bytesBefore: number;
  bytesAfter: number;
  /** Empty when nothing was recorded. */
  recordId: string;
}
