import { and, type Column, count, inArray, type SQL, sql } from 'drizzle-orm';
import { byCodeUnits, inNameOrder } from '../../../../shared/common/collator';
import { firstInOrder } from '../../../../shared/common/firstInOrder';
import {
  CANDIDATES_A_PAGE,
  type CandidateFilter,
  type CandidateListing,
  type CandidateRow,
  type CandidateSort,
  NO_READING,
  UNFILTERED,
} from '../../../../shared/types/candidate';
import type { CandidateType } from '../../../../shared/types/extraction';
import { GRADES } from '../../../../shared/types/ingestion';
import { getDatabase, getRawDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { countApprovedUnpromoted } from './candidates';

/** The review list. It is read again after every ruling, and a long series has 100,000 candidates. */

const { ingestionCandidates: candidates, ingestionRuns: runs } = schema;

/** The order in which they were stored, which settles every tie. */
const place = sql<number>`rowid`;
const candidateType = sql<CandidateType>`${candidates.candidateType}`;

/** Only the index made for this list answers without reading the rows, and SQLite would at times choose another. */
const reviewIndex = sql`${candidates} INDEXED BY idx_ingestion_candidates_review`;

// SQLite's own `lower` knows only A to Z.
const teachLowerCase = perConnection((raw: ReturnType<typeof getRawDatabase>) =>
  raw.function('lower_case', { deterministic: true }, (text) => String(text).toLowerCase()),
);

function whereOf({ status, type, quality, relevance, reading, search }: CandidateFilter): SQL | undefined {
  const is = (column: Column, value: string) => (value === 'all' ? undefined : sql`${column} = ${value}`);
  const sought = search.trim().toLowerCase();
  teachLowerCase(getRawDatabase());
  return and(
    is(candidates.status, status),
    is(candidates.candidateType, type),
    is(candidates.qualityGrade, quality),
    is(candidates.relevanceGrade, relevance),
    reading === NO_READING
      ? sql`coalesce(${candidates.runId}, '') NOT IN (SELECT ${runs.id} FROM ${runs})`
      : is(candidates.runId, reading),
    sought ? sql`instr(lower_case(${candidates.title}), ${sought}) > 0` : undefined,
  );
}

function gradeRank(grade: Column): SQL {
  const ranks = GRADES.map((known, rank) => sql`WHEN ${known} THEN ${rank}`);
  return sql`CASE ${grade} ${sql.join(ranks, sql` `)} ELSE ${GRADES.length} END`;
}

type Named = [place: number, title: string, type?: string];

const byName = (one: Named, other: Named): number =>
  (one[2] === other[2] ? 0 : inNameOrder(one[2] ?? '', other[2] ?? '')) ||
  inNameOrder(one[1], other[1]) ||
  one[0] - other[0];

/** Names are ordered here and not by SQLite, which would put "Éowyn" after "Zed". */
function firstPlaces(where: SQL | undefined, sort: CandidateSort, most: number): number[] {
  if (sort === 'grade') {
    const order = [gradeRank(candidates.qualityGrade), gradeRank(candidates.relevanceGrade), place];
    const found = getDatabase().select({ place }).from(reviewIndex).where(where);
    return found
      .orderBy(...order)
      .limit(most)
      .all()
      .map((row) => row.place);
  }
  const columns = { place, title: sql`${candidates.title}`, ...(sort === 'type' && { candidateType }) };
  const named = getDatabase().select(columns).from(reviewIndex).where(where).values() as Named[];
  return firstInOrder(named, most, byName).map(([at]) => at);
}

function rowsAt(places: number[]): CandidateRow[] {
  const { id, title, status, qualityGrade, relevanceGrade, promotedAt, runId } = candidates;
  const found = getDatabase()
    .select({ place, row: { id, candidateType, title, status, qualityGrade, relevanceGrade, promotedAt, runId } })
    .from(candidates)
    .where(inArray(place, places))
    .all();
  const byPlace = new Map(found.map((one) => [one.place, one.row]));
  return places.flatMap((at) => byPlace.get(at) ?? []);
}

function countByStatus(): CandidateListing['counts'] {
  const { status } = candidates;
  const groups = getDatabase().select({ status, rows: count() }).from(candidates).groupBy(status).all();
  const all = groups.reduce((sum, { rows }) => sum + rows, 0);
  return { all, ...Object.fromEntries(groups.map((group) => [group.status, group.rows])) };
}

const listTypes = (): CandidateType[] =>
  getDatabase()
    .selectDistinct({ candidateType })
    .from(candidates)
    .all()
    .map((row) => row.candidateType)
    .sort(byCodeUnits);

export function listCandidateRows(given: Partial<CandidateFilter> = {}, askedPage = 0): CandidateListing {
  const filter = { ...UNFILTERED, ...given };
  const where = whereOf(filter);
  const matching = getDatabase().select({ rows: count() }).from(reviewIndex).where(where).get()?.rows ?? 0;
  const page = Math.max(0, Math.min(askedPage, Math.ceil(matching / CANDIDATES_A_PAGE) - 1));
  const places = firstPlaces(where, filter.sort, (page + 1) * CANDIDATES_A_PAGE).slice(page * CANDIDATES_A_PAGE);
  return {
    rows: rowsAt(places),
    page,
    matching,
    counts: countByStatus(),
    types: listTypes(),
    awaitingPromotion: countApprovedUnpromoted(),
  };
}

export const listCandidateIds = (filter: CandidateFilter): string[] =>
  getDatabase()
    .select({ id: candidates.id })
    .from(candidates)
    .where(whereOf(filter))
    .values()
    .map(([id]) => id as string);
