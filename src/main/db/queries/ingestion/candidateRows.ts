import { and, count, gt, gte, sql } from 'drizzle-orm';
import type { CandidateListing, CandidateQuery } from '../../../../shared/types/candidate';
import type { CandidateType } from '../../../../shared/types/extraction';
import { getDatabase, schema } from '../../database';

/** The review list. A long series has 100,000 candidates, so it comes in parts, and without their payloads. */

const { ingestionCandidates: candidates } = schema;

export const ROWS_A_PART = 5_000;

export function listCandidateRows({ after = 0, changedSince }: CandidateQuery = {}): CandidateListing {
  const asOf = new Date().toISOString();
  const { id, title, status, qualityGrade, relevanceGrade, promotedAt, runId } = candidates;
  const candidateType = sql<CandidateType>`${candidates.candidateType}`;
  const place = sql<number>`rowid`;
  const found = getDatabase()
    .select({ place, row: { id, candidateType, title, status, qualityGrade, relevanceGrade, promotedAt, runId } })
    .from(candidates)
    .where(and(gt(place, after), changedSince ? gte(candidates.updatedAt, changedSince) : undefined))
    .orderBy(place)
    .limit(ROWS_A_PART)
    .all();
  const total = getDatabase().select({ rows: count() }).from(candidates).get()?.rows ?? 0;
  return { rows: found.map(({ row }) => row), next: found[ROWS_A_PART - 1]?.place ?? null, total, asOf };
}
