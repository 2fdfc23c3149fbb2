import { randomUUID } from 'node:crypto';
import { and, count, desc, eq, inArray, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import { groupBy } from '../../../../shared/common/groupBy';
import type { BibleActor, BibleSubjectKind, FactConfidence, FactOrigin } from '../../../../shared/types/facts/bible';
import type {
  SupersededFilter,
  SupersededForSubject,
  SupersededPage,
  SupersededRecord,
} from '../../../../shared/types/facts/superseded';
import {
  getDatabase,
  getRawDatabase,
  inTransaction,
  type RawDatabase,
  type SeriesDatabase,
  schema,
} from '../../database';
import { perConnection } from '../../perConnection';
import { countRows } from '../common/countRows';
import { idsGiven } from '../common/idLists';
import { aboutSubjectOrField } from './aboutSubjectOrField';
import { type EvidenceInput, passageOf, splitPassages } from './bibleFacts';

/**
 * The values that edits replaced. The archive only grows here: a value that the author once had must be there when she
 * looks for it.
 */
const { supersededRecordEvidence, supersededRecords } = schema;
const { field, id, subjectKind, subjectRef, supersededAt } = supersededRecords;

export interface ReplacedValue {
  subjectKind: BibleSubjectKind;
  subjectRef: string;
  field: string;
  supersededValue: string;
  supersededBy: BibleActor;
  /** The fact that held the value, where one did. */
  origin?: FactOrigin;
  confidence?: FactConfidence;
  reasoning?: string;
  ratified?: boolean;
  inCanon?: boolean;
  sourceFactId?: string;
  evidence?: readonly EvidenceInput[];
}

const evidenceOfRecords = perConnection((series: SeriesDatabase) =>
  series
    .select()
    .from(supersededRecordEvidence)
    .where(inArray(supersededRecordEvidence.recordId, idsGiven))
    .orderBy(sql`rowid`)
    .prepare(),
);

/** Completes records with the passages that were archived with them, all read at once. */
function withEvidence(records: (typeof supersededRecords.$inferSelect)[]): SupersededRecord[] {
  const passages = evidenceOfRecords(getDatabase()).all({ ids: JSON.stringify(records.map((record) => record.id)) });
  const byRecord = groupBy(passages, (passage) => passage.recordId);
  return records.map((record) => ({ ...record, ...splitPassages(byRecord.get(record.id) ?? []) }));
}

const recordWithId = perConnection((series: SeriesDatabase) =>
  series
    .select()
    .from(supersededRecords)
    .where(eq(id, sql.placeholder('id')))
    .prepare(),
);

export const getSupersededRecord = (recordId: string): SupersededRecord | null =>
  withEvidence(recordWithId(getDatabase()).all({ id: recordId }))[0] ?? null;

const insertRecord = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO superseded_records (id, subject_kind, subject_ref, field, superseded_value, origin, confidence, reasoning,
       ratified, in_canon, source_fact_id, superseded_by)
     VALUES (@id, @subjectKind, @subjectRef, @field, @supersededValue, @origin, @confidence, @reasoning,
       @ratified, @inCanon, @sourceFactId, @supersededBy)`,
  ),
);
const insertEvidence = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO superseded_record_evidence
       (id, record_id, document_id, chunk_id, candidate_id, quote, char_start, char_end, locator)
     VALUES (@id, @recordId, @documentId, @chunkId, @candidateId, @quote, @charStart, @charEnd, @locator)`,
  ),
);

const asFlag = (flag: boolean | undefined): number | null => (flag === undefined ? null : Number(flag));

export function archiveRecord({ evidence = [], ...value }: ReplacedValue): SupersededRecord {
  const raw = getRawDatabase();
  const recordId = randomUUID();
  inTransaction(() => {
    insertRecord(raw).run({
      ...value,
      id: recordId,
      origin: value.origin ?? null,
      confidence: value.confidence ?? null,
      reasoning: value.reasoning ?? null,
      ratified: asFlag(value.ratified),
      inCanon: asFlag(value.inCanon),
      sourceFactId: value.sourceFactId ?? null,
    });
    for (const passage of evidence) insertEvidence(raw).run({ id: randomUUID(), recordId, ...passageOf(passage) });
  });
  const record = getSupersededRecord(recordId);
  if (!record) throw new Error(`archiveRecord: record ${recordId} vanished immediately after write`);
  return record;
}

const isOf = (kind: string, ref: string) => and(eq(subjectKind, kind as BibleSubjectKind), eq(subjectRef, ref));
const newestFirst = [desc(supersededAt), desc(id)];

export function assembleSupersededFor(kind: string, ref: string): SupersededForSubject {
  const rows = getDatabase()
    .select()
    .from(supersededRecords)
    .where(isOf(kind, ref))
    .orderBy(...newestFirst)
    .all();
  const records = withEvidence(rows);
  const fieldsWithHistory = new Set(records.map((record) => record.field)).size;
  return { subjectKind: kind, subjectRef: ref, records, fieldsWithHistory };
}

const recordsOfField = perConnection((series: SeriesDatabase) =>
  series
    .select()
    .from(supersededRecords)
    .where(
      and(
        eq(subjectKind, sql.placeholder('kind')),
        eq(subjectRef, sql.placeholder('ref')),
        eq(field, sql.placeholder('field')),
      ),
    )
    // Those of one promotion share their second.
    .orderBy(desc(sql`rowid`))
    .prepare(),
);

/** The values that one field has had, newest first. */
export const listSupersededOf = (kind: string, ref: string, ofField: string): SupersededRecord[] =>
  withEvidence(recordsOfField(getDatabase()).all({ kind, ref, field: ofField }));

export const countSupersededFor = (kind: string, ref: string): number => countRows(supersededRecords, isOf(kind, ref));

const searched = ({ query }: SupersededFilter): SQL | undefined =>
  aboutSubjectOrField({ subjectKind, subjectRef, field }, query);

const matched = (filter: SupersededFilter): SQL | undefined =>
  and(
    searched(filter),
    filter.subjectKind ? eq(subjectKind, filter.subjectKind as BibleSubjectKind) : undefined,
    filter.subjectRef ? eq(subjectRef, filter.subjectRef) : undefined,
    filter.field ? eq(field, filter.field) : undefined,
  );

// Compared as one row value the cursor is a place in the index, so that no page grows slower with its number.
const afterCursor = ({ cursor }: SupersededFilter): SQL | undefined =>
  cursor ? sql`(${supersededAt}, ${id}) < (${cursor.supersededAt}, ${cursor.id})` : undefined;

const roster = (column: SQLiteColumn, filter: SupersededFilter) =>
  getDatabase()
    .select({ name: sql<string>`${column}`, records: count() })
    .from(supersededRecords)
    .where(searched(filter))
    .groupBy(column);

const LEDGER_QUERIES = {
  page: (filter: SupersededFilter, limit: number) =>
    getDatabase()
      .select()
      .from(supersededRecords)
      .where(and(matched(filter), afterCursor(filter)))
      .orderBy(...newestFirst)
      // One more than asked tells whether there are more; SQLite takes a negative number for no limit.
      .limit(limit < 0 ? -1 : limit + 1),
  count: (filter: SupersededFilter) =>
    getDatabase().select({ records: count() }).from(supersededRecords).where(matched(filter)),
  byKind: (filter: SupersededFilter) => roster(subjectKind, filter),
  bySubject: (filter: SupersededFilter) => roster(subjectRef, filter),
  byField: (filter: SupersededFilter) => roster(field, filter),
};

const countsOf = (rows: { name: string; records: number }[]): Record<string, number> =>
  Object.fromEntries(rows.map(({ name, records }) => [name, records]));

/** One page of the whole archive, newest first. A limit of 0 only counts, a negative one lists everything. */
export function listSupersededSeries(filter: SupersededFilter, limit: number): SupersededPage {
  const total = LEDGER_QUERIES.count(filter).get()?.records ?? 0;
  if (limit === 0) return { records: [], total, byKind: {}, bySubject: {}, byField: {}, nextCursor: null };
  const rows = LEDGER_QUERIES.page(filter, limit).all();
  const records = limit < 0 ? rows : rows.slice(0, limit);
  const last = records.at(-1);
  return {
    records: withEvidence(records),
    total,
    byKind: countsOf(LEDGER_QUERIES.byKind(filter).all()),
    bySubject: countsOf(LEDGER_QUERIES.bySubject(filter).all()),
    byField: countsOf(LEDGER_QUERIES.byField(filter).all()),
    nextCursor: last && rows.length > records.length ? { supersededAt: last.supersededAt, id: last.id } : null,
  };
}

/** How the database goes about one of the ledger's queries, for proving that an index serves it. */
export function explainSupersededQuery(
  target: keyof typeof LEDGER_QUERIES,
  filter: SupersededFilter = {},
  limit = 50,
): string[] {
  const query = LEDGER_QUERIES[target](filter, limit).toSQL();
  const plan = getRawDatabase()
    .prepare(`EXPLAIN QUERY PLAN ${query.sql}`)
    .all(...query.params);
  return (plan as { detail: string }[]).map((step) => step.detail);
}
