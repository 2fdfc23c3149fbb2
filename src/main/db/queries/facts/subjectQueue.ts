import { beginningOf } from '../../../../shared/common/codePoints';
import { inNameOrder } from '../../../../shared/common/collator';
import { parseSubjectQueueId, subjectQueueId } from '../../../../shared/facts/subjectQueueId';
import { fieldLabel } from '../../../../shared/history/fieldLabels';
import { shownValue, withLabel } from '../../../../shared/history/savedValues';
import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import type { SubjectQueue, SubjectQueueFilter, SubjectQueueRow } from '../../../../shared/types/facts/subjectQueue';
import { getRawDatabase, inTransaction, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { NON_DESCRIPTION_SQL_COLUMNS, subjectCanonKinds } from '../../subjectCanon';
import { patternContaining } from '../common/containing';

const PREVIEW_MAX = 120;
const DEFAULT_DISPLAY_CAP = 300;

/** What is asked of the records of each kind. A series that an older program wrote may lack some kinds. */
const queriesByKind = perConnection((raw: RawDatabase) => {
  const hasStanding = raw.prepare(`SELECT 1 FROM pragma_table_info(?) WHERE name = 'in_canon'`);
  const queriesOn = (table: string) => ({
    list: raw.prepare(
      `SELECT name, in_canon AS inCanon FROM ${table}
       WHERE name GLOB @wanted AND (@inCanon IS NULL OR in_canon = @inCanon)`,
    ),
    ruledOut: raw.prepare(`SELECT name FROM ${table} WHERE in_canon = 0 AND canon_set_by = 'human'`).pluck(),
    read: raw.prepare(`SELECT * FROM ${table} WHERE name = ?`),
    move: raw.prepare(
      `UPDATE ${table} SET in_canon = @inCanon, canon_set_at = @now, canon_set_by = @actor, updated_at = @now
       WHERE name = @name AND in_canon <> @inCanon`,
    ),
  });
  const kinds = subjectCanonKinds().filter(({ table }) => hasStanding.get(table));
  return new Map<string, ReturnType<typeof queriesOn>>(kinds.map(({ kind, table }) => [kind, queriesOn(table)]));
});

type SubjectMatch = Pick<SubjectQueueRow, 'kind' | 'name' | 'inCanon'>;

function listSubjectsFiltered({ kind: only, canonState, query }: SubjectQueueFilter): SubjectMatch[] {
  const queries = queriesByKind(getRawDatabase());
  const inCanon = canonState === 'canon' ? 1 : canonState === 'proposal' ? 0 : null;
  return subjectCanonKinds()
    .filter(({ kind }) => !only || kind === only)
    .flatMap(({ kind }): SubjectMatch[] => {
      const records = queries.get(kind)?.list.all({ wanted: patternContaining(query ?? ''), inCanon }) ?? [];
      return (records as { name: string; inCanon: number }[]).map((record) => ({
        kind,
        name: record.name,
        inCanon: record.inCanon === 1,
      }));
    })
    .sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.name, other.name));
}

/** Of whom only other hands, or another world, have told, and whom she has ruled out. */
export const listNamesOutsideCanon = (kind: SubjectQueueFilter['kind']): string[] =>
  listSubjectsFiltered({ kind, canonState: 'proposal' }).map(({ name }) => name);

/** Whom she herself has ruled out of her world. */
export const listNamesRuledOut = (kind: BibleSubjectKind): string[] =>
  (queriesByKind(getRawDatabase()).get(kind)?.ruledOut.all() ?? []) as string[];

type StoredRow = Record<string, string | number | null>;

/** The columns that say something about the subject. Lists are stored as text, and an empty one says nothing. */
const filledColumns = (row: StoredRow): [column: string, value: string][] =>
  Object.entries(row).flatMap(([column, value]): [string, string][] => {
    const text = typeof value === 'string' && !NON_DESCRIPTION_SQL_COLUMNS.includes(column) ? value.trim() : '';
    return text === '' || text === '[]' ? [] : [[column, text]];
  });

function previewOf(kind: string, [column, value]: [string, string]): string {
  const display = shownValue(value, '', column);
  const text = display.kind === 'list' ? display.items.join(', ') : withLabel(column, value);
  return `${fieldLabel(kind, column)}: ${text.length > PREVIEW_MAX ? `${beginningOf(text, PREVIEW_MAX)}…` : text}`;
}

const factsAbout = perConnection((raw: RawDatabase) =>
  raw.prepare('SELECT count(*) FROM bible_facts WHERE subject_kind = ? AND subject_ref = ?').pluck(),
);

function queueRow({ kind, name, inCanon }: SubjectMatch): SubjectQueueRow {
  const raw = getRawDatabase();
  const row = queriesByKind(raw).get(kind)?.read.get(name) as StoredRow;
  const filled = filledColumns(row);
  return {
    id: subjectQueueId(kind, name),
    kind,
    name,
    inCanon,
    canonSetAt: row.canon_set_at as string | null,
    canonSetBy: row.canon_set_by as string | null,
    createdAt: String(row.created_at ?? ''),
    factCount: factsAbout(raw).get(kind, name) as number,
    filledFieldCount: filled.length,
    preview: filled[0] ? previewOf(kind, filled[0]) : '',
  };
}

/**
 * The records that stand in canon or outside it. Their facts have a standing of their own, which nothing here touches.
 * Only the records shown are read in full.
 */
export function assembleSubjectQueue(
  request: SubjectQueueFilter,
  { displayCap = DEFAULT_DISPLAY_CAP } = {},
): SubjectQueue {
  const filter: SubjectQueueFilter = { ...request, canonState: request.canonState ?? 'all' };
  const matches = listSubjectsFiltered(filter);
  const byKind: SubjectQueue['byKind'] = {};
  for (const { kind } of matches) byKind[kind] = (byKind[kind] ?? 0) + 1;
  return {
    filter,
    totalMatching: matches.length,
    matchedIds: matches.map(({ kind, name }) => subjectQueueId(kind, name)),
    rows: matches.slice(0, displayCap).map(queueRow),
    displayCap,
    byKind,
    nonCanonicalCount: matches.filter(({ inCanon }) => !inCanon).length,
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
  const queries = queriesByKind(raw);
  const ruling = { inCanon: Number(inCanon), now: new Date().toISOString(), actor };
  const movedIds = inTransaction(() =>
    ids.filter((id) => {
      const subject = parseSubjectQueueId(id);
      const result = subject && queries.get(subject.kind)?.move.run({ ...ruling, name: subject.name });
      return result?.changes === 1;
    }),
  );
  return { changed: movedIds };
}
