/*
 * Deletes old rows under a named policy and records what was done. A run checks its options, lets
 * the policy's entry in a lookup table choose the rows, adds what is exempt, and measures the
 * database. Only then does it either return the figures as a forecast or, in one transaction,
 * delete the rows and store the record. Forecast and real run share the same selection, so they
 * differ only in that last step.
 */
import { desc, eq, getTableName, gt, inArray, sql } from 'drizzle-orm';
import { isOneOf } from '../../../../shared/common/unknownValues';
import {
  KEEP_FLOOR,
  type PolicyDescription,
  RETENTION_DEFAULTS,
  RETENTION_POLICIES,
  type RetentionPolicy,
  type RetentionRefusal,
  type RetentionResult,
} from '../../../../shared/types/upkeep/storage';
import { getDatabase, getRawDatabase, inTransaction, schema } from '../../database';
import { retentionPrunes, storageObservations } from '../../tables/untyped';
import { countRows } from '../common/countRows';
import { idsIn } from '../common/idLists';
import { insertedRow } from '../common/returnedRows';
import { NEWEST_OBSERVATION_FIRST } from './storageObservations';

// The only code that deletes archived values or growth samples. It thins by policy and offers no way to delete chosen
// rows: history may lose detail, but it can't be falsified.

const { bibleFactEvidence, ingestionCandidates, ingestionChunks, supersededRecordEvidence, supersededRecords } = schema;

export const describePolicies = (): PolicyDescription[] =>
  RETENTION_POLICIES.map((policy) => ({ policy, ...RETENTION_DEFAULTS[policy] }));

const idOf = ({ id }: { id: string }): string => id;

/** No refusal at all where nothing was refused. */
const refusal = (reason: RetentionRefusal['reason'], count: number, ids: string[] = []): RetentionRefusal[] =>
  count > 0 ? [{ reason, count, examples: ids.slice(0, 3) }] : [];

/** What no policy touches; every run says so. */
function structuralRefusals(): RetentionRefusal[] {
  const db = getDatabase();
  const { id } = ingestionCandidates;
  const isCited = inArray(id, db.select({ id: bibleFactEvidence.candidateId }).from(bibleFactEvidence));
  // The window count is taken before LIMIT applies: with 40 cited candidates, three rows come back
  // and each carries 40. No rows means no count, hence the fallback to 0 below.
  const cited = db
    .select({ id, count: sql<number>`count(*) OVER ()` })
    .from(ingestionCandidates)
    .where(isCited)
    .limit(3)
    .all();
  return [
    ...refusal('cited-by-evidence', cited[0]?.count ?? 0, cited.map(idOf)),
    ...refusal('paid-cache', countRows(ingestionChunks, eq(ingestionChunks.triageStage, 'llm'))),
  ];
}

/** The archived values beyond the newest `keep` of their subject and field. */
function overflowArchiveIds(keep: number): string[] {
  const { id, subjectKind, subjectRef, field, supersededAt } = supersededRecords;
  // Age 1 is the newest version in its group, and the higher id counts as newer where the times
  // are equal. With `keep` 3 and five versions of one field, ages 4 and 5 are returned.
  const age = sql<number>`row_number() OVER (
    PARTITION BY ${subjectKind}, ${subjectRef}, ${field} ORDER BY ${desc(supersededAt)}, ${desc(id)})`.as('age');
  const versions = getDatabase().select({ id, age }).from(supersededRecords).as('versions');
  return getDatabase().select({ id: versions.id }).from(versions).where(gt(versions.age, keep)).all().map(idOf);
}

/**
 * Those of the given ids that evidence still refers to; the caller takes them out of the deletion.
 */
function citedArchiveIds(ids: readonly string[]): Set<string> {
  const { recordId } = supersededRecordEvidence;
  const cited = getDatabase().selectDistinct({ id: recordId }).from(supersededRecordEvidence);
  return new Set(
    cited
      .where(inArray(recordId, idsIn(ids)))
      .all()
      .map(idOf),
  );
}

/**
 * Relies on the newest coming first, since `slice` drops the head: of 10 samples with `keep` 8,
 * the two oldest are returned.
 */
const overflowObservationIds = (keep: number): string[] =>
  getDatabase()
    .select({ id: storageObservations.id })
    .from(storageObservations)
    .orderBy(...NEWEST_OBSERVATION_FIRST)
    .all()
    .slice(keep)
    .map(idOf);

/**
 * Counts free pages too. Deleted rows leave their pages in the file unless it is vacuumed, so the
 * size after a prune may equal the size before.
 */
function pageBytes(): number {
  const pragma = (name: string): number => Number(getRawDatabase().pragma(name, { simple: true }));
  return pragma('page_count') * pragma('page_size');
}

interface Pruner {
  table: typeof supersededRecords | typeof storageObservations;
  /**
   * Only reads, so that a dry run can call it; `drop` does the deleting.
   */
  select(keep: number): { eligible: string[]; refusals: RetentionRefusal[] };
  drop(ids: string[]): void;
}

const PRUNERS: Record<RetentionPolicy, Pruner> = {
  'keep-newest-per-field': {
    table: supersededRecords,
    select(keep) {
      const overflow = overflowArchiveIds(keep);
      const cited = citedArchiveIds(overflow);
      // Cited versions are taken out after the ranking, so a field may keep more than `keep`: with
      // `keep` 2 and four versions, of which age 3 is cited, only age 4 goes and three remain.
      return {
        eligible: overflow.filter((id) => !cited.has(id)),
        refusals: refusal('carried-in-archive', cited.size, [...cited]),
      };
    },
    drop: (ids) =>
      getDatabase()
        .delete(supersededRecords)
        .where(inArray(supersededRecords.id, idsIn(ids)))
        .run(),
  },
  'thin-observations': {
    table: storageObservations,
    select: (keep) => ({ eligible: overflowObservationIds(keep), refusals: [] }),
    drop: (ids) =>
      getDatabase()
        .delete(storageObservations)
        .where(inArray(storageObservations.id, idsIn(ids)))
        .run(),
  },
};

export interface RetentionOptions {
  /** Only `false` runs for real. */
  dryRun?: boolean;
  ranBy: string;
  /**
   * Left out, it falls back to the policy's default; null prunes nothing.
   */
  keep?: number | null;
}

/** Thins the series in force. A real run is recorded together with its deletes; a dry run leaves no trace. */
export function applyRetentionPolicy(policy: string, options: RetentionOptions): RetentionResult {
  if (!isOneOf(RETENTION_POLICIES, policy)) throw new Error(`Unknown retention policy: ${policy}`);
  const { ranBy, keep = RETENTION_DEFAULTS[policy].keep } = options;
  if (!ranBy) throw new Error('applyRetentionPolicy: ranBy is required — a prune with no actor is not a record.');
  // Negated rather than written as `<`, so that NaN is refused as well.
  if (keep !== null && !(keep >= KEEP_FLOOR[policy])) {
    throw new Error(
      `Refused: ${policy} may not keep fewer than ${KEEP_FLOOR[policy]} (${RETENTION_DEFAULTS[policy].unit}).`,
    );
  }

  const { table, select, drop } = PRUNERS[policy];
  const scanned = countRows(table);
  // With null, every scanned row is reported as refused and none is selected.
  const selected = keep === null ? { eligible: [], refusals: refusal('below-policy', scanned) } : select(keep);
  const refusals = [...structuralRefusals(), ...selected.refusals];
  const bytesBefore = pageBytes();
  // In a dry run `deleted` is what would go: 100 scanned and 12 eligible give 12 deleted, 88 kept.
  // `refused` also counts rows of other tables, so it needn't fit into `scanned`.
  const outcome = {
    policy,
    dryRun: options.dryRun !== false,
    scanned,
    deleted: selected.eligible.length,
    kept: scanned - selected.eligible.length,
    refused: refusals.reduce((sum, { count }) => sum + count, 0),
    bytesBefore,
  };
  // Null stops here even when `dryRun` is false, so such a run leaves no record.
  if (outcome.dryRun || keep === null) return { ...outcome, refusals, bytesAfter: bytesBefore, recordId: '' };

  return inTransaction(() => {
    drop(selected.eligible);
    // Measured inside the transaction, because the record inserted next stores it.
    const bytesAfter = pageBytes();
    const { id } = insertedRow(
      getDatabase()
        .insert(retentionPrunes)
        .values({ ...outcome, scope: getTableName(table), refusalsJson: JSON.stringify(refusals), bytesAfter, ranBy })
        .returning(),
    );
    return { ...outcome, refusals, bytesAfter, recordId: id };
  });
}
