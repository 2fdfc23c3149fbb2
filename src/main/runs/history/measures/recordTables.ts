import { countIn, selectRows } from '../../kit/realSeries';

/** The measures read the tables themselves, so that they don't go by the code they measure. */

/** Where the records of each measured kind are kept, and the column that names them. */
export const RECORD_TABLES = {
  character: { table: 'character_profiles', column: 'name' },
  location: { table: 'location_profiles', column: 'name' },
  prop: { table: 'prop_profiles', column: 'name' },
  secret: { table: 'secret_profiles', column: 'name' },
  story_arc: { table: 'story_arcs', column: 'name' },
  role: { table: 'roles', column: 'name' },
  reference: { table: 'reference_notes', column: 'name' },
  draft: { table: 'drafts', column: 'filename' },
};

export type MeasuredKind = keyof typeof RECORD_TABLES;

const NAMED_TABLES = { ...RECORD_TABLES, lexicon: { table: 'lexicon_terms', column: 'name' } };

const OF_SUBJECT = 'WHERE subject_kind = ? AND subject_ref = ?';

export const countFactsOf = (kind: string, ref: string): number => countIn(`bible_facts ${OF_SUBJECT}`, kind, ref);

export const countSavesOf = (kind: string, ref: string): number => countIn(`record_saves ${OF_SUBJECT}`, kind, ref);

/** In the order of the table. */
export function listNames(kind: keyof typeof NAMED_TABLES): string[] {
  const { table, column } = NAMED_TABLES[kind];
  return selectRows<{ name: string }>(`SELECT ${column} AS name FROM ${table} ORDER BY rowid`).map(({ name }) => name);
}
