import { selectRows } from '../../kit/realSeries';

/** The measures read the tables themselves, so that they don't go by the code they measure. */

const TABLES = {
  character: 'character_profiles',
  location: 'location_profiles',
  prop: 'prop_profiles',
  secret: 'secret_profiles',
  story_arc: 'story_arcs',
  role: 'roles',
  reference: 'reference_notes',
  draft: 'drafts',
  lexicon: 'lexicon_terms',
};

/** In the order of the table. */
export const listNames = (kind: keyof typeof TABLES): string[] =>
  selectRows<{ name: string }>(
    `SELECT ${kind === 'draft' ? 'filename' : 'name'} AS name FROM ${TABLES[kind]} ORDER BY rowid`,
  ).map(({ name }) => name);

export function millisecondsOf(job: () => void): number {
  const start = performance.now();
  job();
  return Math.round(performance.now() - start);
}
