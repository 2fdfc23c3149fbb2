/** What the writer and the reader of a readable file agree on. */

export const READABLE_FAMILY = 'taleweft-readable';
export const READABLE_FORMAT = 'taleweft-readable-1';
export const READABLE_EXTENSION = '.md';
export const READABLE_MAX_BYTES = 256 * 1024 * 1024;

export const NOT_INCLUDED_SENTENCE =
  "This file holds every record in the series, but not each record's History, not the pictures, and not where each value came from (the quotes from the book). A Taleweft bundle (.kelmobundle) carries those.";

/** A front-matter value that needs no quotes. */
export const BARE = /^[\w.:-]+$/;

/** In the order of the file's sections. A table that isn't listed travels too, with its own name for a kind. */
const KINDS = [
  { table: 'series_bible', kind: 'series-bible', label: 'Series Bible' },
  { table: 'character_profiles', kind: 'character', label: 'Characters' },
  { table: 'character_relationships', kind: 'tie', label: "Characters' ties" },
  { table: 'character_skills', kind: 'skill', label: "Characters' skills" },
  { table: 'location_profiles', kind: 'location', label: 'Locations' },
  { table: 'location_containments', kind: 'inside', label: 'Locations inside other Locations' },
  { table: 'prop_profiles', kind: 'prop', label: 'Props' },
  { table: 'story_arcs', kind: 'arc', label: 'Arcs' },
  { table: 'secret_profiles', kind: 'secret', label: 'Secrets' },
  { table: 'roles', kind: 'role', label: 'Roles' },
  { table: 'reference_notes', kind: 'reference', label: 'References' },
  { table: 'drafts', kind: 'draft', label: 'Drafts' },
  { table: 'lexicon_terms', kind: 'term', label: 'Lexicon' },
  { table: 'setup_payoffs', kind: 'setup-payoff', label: 'Setups and payoffs' },
  { table: 'books', kind: 'book', label: 'Books' },
  { table: 'chapters', kind: 'chapter', label: 'Chapters' },
  { table: 'documents', kind: 'manuscript', label: 'Manuscripts' },
  { table: 'scene_profiles', kind: 'scene', label: 'Scenes' },
  { table: 'story_events', kind: 'event', label: 'Events' },
  { table: 'event_participants', kind: 'participant', label: "Events' participants" },
  { table: 'map_frames', kind: 'map-frame', label: 'Maps' },
  { table: 'map_places', kind: 'place', label: 'Places on the map' },
];

export const EXCLUDED_TABLES = [
  { reason: 'History', tables: ['record_saves', 'superseded_records', 'superseded_record_evidence', 'fact_history'] },
  {
    reason: 'where each value came from',
    tables: ['bible_facts', 'bible_fact_evidence', 'fact_disclosures', 'evidence_renormalize_log'],
  },
  {
    reason: 'the record of a read',
    tables: [
      'ingestion_runs',
      'ingestion_chunks',
      'ingestion_candidates',
      'citation_review_queue',
      'citation_rescan_answers',
      'identity_merges',
      'storage_observations',
      'tuning_moves',
      'sent_batches',
      'inference_answers',
    ],
  },
  { reason: 'pictures', tables: ['entity_images'] },
  { reason: 'a key never travels', tables: ['saved_credentials'] },
  { reason: 'housekeeping on this computer', tables: ['retention_prunes'] },
  // It would stand beside the chapter's own text, and come back in place of what was edited in the file.
  { reason: 'typing that was never saved', tables: ['typed_chapters'] },
  { reason: "a collection's shelf settings (the .kelmocollection carries them)", tables: ['collection_info'] },
];

const EXCLUDED_PATTERNS = [
  { reason: "SQLite's own", pattern: /^sqlite_/ },
  { reason: 'the search index, rebuilt on open', pattern: /^search_index/ },
];

export function classifyTable(name: string): { carried: true } | { carried: false; reason: string } {
  const excluded =
    EXCLUDED_TABLES.find(({ tables }) => tables.includes(name)) ??
    EXCLUDED_PATTERNS.find(({ pattern }) => pattern.test(name));
  return excluded ? { carried: false, reason: excluded.reason } : { carried: true };
}

const entryOf = (table: string) => KINDS.find((entry) => entry.table === table);

export const kindFor = (table: string): string => entryOf(table)?.kind ?? table;

export const tableForKind = (kind: string): string => KINDS.find((entry) => entry.kind === kind)?.table ?? kind;

export const labelFor = (table: string): string =>
  entryOf(table)?.label ?? table.replaceAll('_', ' ').replace(/^./, (first) => first.toUpperCase());

export const orderTables = (tables: readonly string[]): string[] => [
  ...KINDS.map(({ table }) => table).filter((table) => tables.includes(table)),
  ...tables.filter((table) => !entryOf(table)).sort(),
];

export const countRecords = (byTable: Record<string, number>): number =>
  Object.values(byTable).reduce((sum, count) => sum + count, 0);
