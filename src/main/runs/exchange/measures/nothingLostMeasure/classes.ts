/*
 * Sorts database tables into groups and columns into classes, so that a listing can show what each
 * one holds. Tables are judged by name alone. Columns are judged by key role first, then by name,
 * and by sampled values where the name settles nothing earlier.
 */
import { parseJson } from '../../../../../shared/common/unknownValues';

/** What a table or a column is for, as far as its name tells. The first rule that matches wins. */

const TABLE_GROUPS = {
  index: /_(data|idx|docsize|config|content)$|^search_index|fts/,
  'history/provenance':
    /^(record_saves|bible_facts|field_provenance|superseded_records|fact_disclosures|retcon|edit_receipts|undo_)|_ledger/,
  pipeline: /^(citation_|chunk|ingest|identity_|subject_queue|storage_|tuning_|writing_runs|run_|sent_)/,
  media: /^entity_images$/,
  derived: /layout|graph_|_cache|cache_/,
  machine: /^(saved_credentials|settings|app_)/,
};

/**
 * Rule order matters where two patterns fit: `citation_cache` lands in `pipeline`, because that
 * rule stands before `derived`.
 */
export const groupOf = (table: string): string =>
  Object.entries(TABLE_GROUPS).find(([, names]) => names.test(table))?.[0] ?? 'bible';

const MEDIA = /^(file_name|thumb_name|image|image_path|media|media_path|thumb|picture)$/;
const BOOKKEEPING = /^(hash|sort_order|position|version)$|_(at|hash)$/;
const NAME_REF =
  /^(name|character|location|prop|subject|from_character|to_character|ref|ref_a|ref_b|owner|holder|parent|target)$|_(name|ref)$/;

/**
 * Nulls, numbers and empty strings are left out of the ratio. Four JSON texts out of five give 0.8
 * and pass; three out of four don't.
 */
function isMostlyJson(samples: unknown[]): boolean {
  const texts = samples.filter((value): value is string => typeof value === 'string' && value !== '');
  const json = texts.filter((text) => /^\s*[[{]/.test(text) && parseJson(text) !== undefined);
  return texts.length > 0 && json.length / texts.length >= 0.8;
}

/**
 * The checks run from the surest sign to the weakest. A key that is also a foreign key is `id`,
 * and a column called `name` that holds JSON is `json`, not `name-ref`.
 */
export function classOf(column: { name: string; isKey: boolean; isForeignKey: boolean; samples: unknown[] }) {
  const { name } = column;
  if (column.isKey || name === 'id') return 'id';
  if (column.isForeignKey || name.endsWith('_id')) return 'id-ref';
  if (MEDIA.test(name)) return 'media';
  if (BOOKKEEPING.test(name)) return 'bookkeeping';
  if (isMostlyJson(column.samples)) return 'json';
  return NAME_REF.test(name) ? 'name-ref' : 'own';
}
