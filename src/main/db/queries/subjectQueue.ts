/*
 * Lists the records of the subject kinds that can stand in canon, and moves them in or out of it.
 * A listing reads one table per kind, joins fact counts by queue id and sorts the rows; the queue
 * then adds totals and cuts what is displayed. The same ids come back to the move, which parses
 * them into a kind and a name to find each row.
 */
import { inNameOrder } from '../../../shared/collator';
import { parseSubjectQueueId, subjectQueueId } from '../../../shared/subjectQueueId';
import type { SubjectQueue, SubjectQueueFilter, SubjectQueueRow } from '../../../shared/types/subjectQueue';
import { getRawDatabase } from '../database';
import { NON_DESCRIPTION_SQL_COLUMNS, subjectCanonKinds } from '../subjectCanon';

const PREVIEW_MAX = 120;
const DEFAULT_DISPLAY_CAP = 300;

type StoredRow = Record<string, string | number | null>;

function factCounts(): Map<string, number> {
  const counted = getRawDatabase()
    .prepare('SELECT subject_kind, subject_ref, count(*) FROM bible_facts GROUP BY subject_kind, subject_ref')
    .raw()
    .all() as [string, string, number][];
  // Keyed by the same id as the rows, so one lookup joins them. A subject without facts has no
  // entry, and the caller reads that as 0.
  return new Map(counted.map(([kind, ref, facts]) => [subjectQueueId(kind, ref), facts]));
}

/** The columns that say something about the subject. Lists are stored as text, and an empty one says nothing. */
const filledColumns = (row: StoredRow): [column: string, value: string][] =>
  Object.entries(row).flatMap(([column, value]): [string, string][] => {
    // Numbers and nulls become empty text here, so they never count as filled.
    const text = typeof value === 'string' && !NON_DESCRIPTION_SQL_COLUMNS.includes(column) ? value.trim() : '';
    return text === '' || text === '[]' ? [] : [[column, text]];
  });

/**
 * With an emoji at units 119 and 120, counted from 0, the cut keeps only its first half; dropping
 * that leaves 119 units and the ellipsis.
 */
function previewOf([column, value]: [string, string]): string {
  // A cut through a letter outside the basic plane would leave half of it.
  const shown = value.length > PREVIEW_MAX ? `${value.slice(0, PREVIEW_MAX).replace(/[\ud800-\udbff]$/, '')}…` : value;
  return `${column}: ${shown}`;
}

function recordsOf(table: string, { canonState, query }: SubjectQueueFilter): StoredRow[] {
  const raw = getRawDatabase();
  const columns = raw.prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table);
  // A table without the column has no canon state to filter by, so it adds no rows instead of
  // failing the whole listing.
  if (!columns.includes('in_canon')) return [];
  const conditions = ['name LIKE ?'];
  if (canonState === 'proposal') conditions.push('in_canon = 0');
  if (canonState === 'canon') conditions.push('in_canon = 1');
  // A table name can't be a bound parameter; it comes from `subjectCanonKinds`, while the query
  // text is bound. An empty query becomes `%%`, which matches every name that isn't null.
  return raw
    .prepare(`SELECT * FROM ${table} WHERE ${conditions.join(' AND ')}`)
    .all(`%${query?.trim() ?? ''}%`) as StoredRow[];
}

export function listSubjectsFiltered(filter: SubjectQueueFilter): SubjectQueueRow[] {
  const facts = factCounts();
  return subjectCanonKinds()
    .filter(({ kind }) => !filter.kind || kind === filter.kind)
    .flatMap(({ kind, table }) =>
      recordsOf(table, filter).map((row): SubjectQueueRow => {
        const name = String(row.name ?? '');
        const id = subjectQueueId(kind, name);
        const filled = filledColumns(row);
        return {
          id,
          kind,
          name,
          inCanon: row.in_canon === 1,
          canonSetAt: row.canon_set_at as string | null,
          canonSetBy: row.canon_set_by as string | null,
          createdAt: String(row.created_at ?? ''),
          factCount: facts.get(id) ?? 0,
          filledFieldCount: filled.length,
          preview: filled[0] ? previewOf(filled[0]) : '',
        };
      }),
    )
    .sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.name, other.name));
}

/** The records that stand in canon or outside it. Their facts have a standing of their own, which nothing here touches. */
export function assembleSubjectQueue(
  asked: SubjectQueueFilter,
  { displayCap = DEFAULT_DISPLAY_CAP } = {},
): SubjectQueue {
  const filter: SubjectQueueFilter = { ...asked, canonState: asked.canonState ?? 'all' };
  const matches = listSubjectsFiltered(filter);
  const byKind: SubjectQueue['byKind'] = {};
  for (const { kind } of matches) byKind[kind] = (byKind[kind] ?? 0) + 1;
  // Only `rows` is capped: with 450 matches and the default cap, it holds 300 while `matchedIds`
  // and the counts cover all 450.
  return {
    filter,
    totalMatching: matches.length,
    matchedIds: matches.map((row) => row.id),
    rows: matches.slice(0, displayCap),
    displayCap,
    byKind,
    nonCanonicalCount: matches.filter((row) => !row.inCanon).length,
    kinds: subjectCanonKinds().map(({ kind }) => kind),
  };
}

/** Moves records into canon or out of it, and names those that moved, so that an undo moves exactly these. */
export function setSubjectsCanonicalByIds(
  ids: readonly string[],
  inCanon: boolean,
  actor: string,
): { changed: string[] } {
  const raw = getRawDatabase();
  const now = new Date().toISOString();
  const tables = new Map<string, string>(subjectCanonKinds().map(({ kind, table }) => [kind, table]));
  // One transaction for all ids: if an update throws, none of the records moves.
  const changed = raw.transaction(() =>
    ids.filter((id) => {
      const subject = parseSubjectQueueId(id);
      const table = subject && tables.get(subject.kind);
      // An id that can't be parsed, or whose kind has no table, is passed over and not reported.
      if (!table) return false;
      // A record already in the wanted state keeps its old stamp and stays out of `changed`; so
      // does the second of two equal ids.
      const moved = raw
        .prepare(
          `UPDATE ${table} SET in_canon = @to, canon_set_at = @now, canon_set_by = @actor, updated_at = @now
           WHERE name = @name AND in_canon <> @to`,
        )
        .run({ to: Number(inCanon), now, actor, name: subject.name });
      return moved.changes > 0;
    }),
  )();
  return { changed };
}
