import { and, type Column, count, inArray, type SQL, sql } from 'drizzle-orm';
import { byCodeUnits, inNameOrder } from '../../../../shared/common/collator';
import { firstInOrder } from '../../../../shared/common/firstInOrder';
import { plainLetters } from '../../../../shared/common/plainLetters';
import {
  CANDIDATES_A_PAGE,
  type CandidateFilter,
  type CandidateListing,
  type CandidateRow,
  type CandidateSort,
  NO_READING,
  UNFILTERED,
} from '../../../../shared/types/ingestion/candidate';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import { GRADES } from '../../../../shared/types/ingestion/ingestion';
import { getDatabase, schema } from '../../database';
import { countApprovedUnpromoted, isBroughtBy } from './candidates';

/** The review list. It is read again after every ruling, and a long series has 100,000 candidates. */

const { ingestionCandidates: candidates, ingestionRuns: runs } = schema;

/** The order in which they were stored, which settles every tie. */
const place = sql<number>`rowid`;
const candidateType = sql<CandidateType>`${candidates.candidateType}`;

/** Only the index made for this list answers without reading the rows, and SQLite would at times choose another. */
const reviewIndex = sql`${candidates} INDEXED BY idx_ingestion_candidates_review`;

function whereOf({ status, type, quality, relevance, reading }: CandidateFilter): SQL | undefined {
  const is = (column: Column, value: string) => (value === 'all' ? undefined : sql`${column} = ${value}`);
  return and(
    is(candidates.status, status),
    is(candidates.candidateType, type),
    is(candidates.qualityGrade, quality),
    is(candidates.relevanceGrade, relevance),
    reading === NO_READING
      ? sql`coalesce(${candidates.runId}, '') NOT IN (SELECT ${runs.id} FROM ${runs})`
      : reading === 'all'
        ? undefined
        : isBroughtBy(reading),
  );
}

interface Match {
  place: number;
  title: string;
  /** What the caller asked for beside these. */
  key: string;
}

/**
 * Titles are searched and ordered here, since SQLite knows only A to Z and would put "Éowyn" after "Zed". Each column
 * comes as one JSON text, which is quicker than 100,000 rows.
 */
function matchesOf(filter: CandidateFilter, key: SQL | Column): Match[] {
  const sought = plainLetters(filter.search.trim());
  const listOf = <Value>(column: SQL | Column) =>
    sql`json_group_array(${column})`.mapWith((text): Value[] => JSON.parse(text));
  const columns = {
    places: listOf<number>(place),
    titles: listOf<string>(candidates.title),
    keys: listOf<string>(key),
  };
  const lists = getDatabase().select(columns).from(reviewIndex).where(whereOf(filter)).get();
  const { places = [], titles = [], keys = [] } = lists ?? {};
  const matches = places.map((at, row) => ({ place: at, title: titles[row] ?? '', key: keys[row] ?? '' }));
  return sought ? matches.filter(({ title }) => plainLetters(title).includes(sought)) : matches;
}

function gradeRank(grade: Column): SQL {
  const ranks = GRADES.map((known, rank) => sql`WHEN ${known} THEN ${String(rank)}`);
  return sql`CASE ${grade} ${sql.join(ranks, sql` `)} ELSE '9' END`;
}

const SORT_KEYS: Record<CandidateSort, SQL> = {
  grade: sql`${gradeRank(candidates.qualityGrade)} || ${gradeRank(candidates.relevanceGrade)}`,
  title: sql`''`,
  type: candidateType,
};

/** A promotion may leave one of thousands behind: of the approved, those that aren't in the bible yet come first. */
const sortKeyOf = ({ status, sort }: CandidateFilter): SQL =>
  status === 'approved' ? sql`(${candidates.promotedAt} IS NOT NULL) || ${SORT_KEYS[sort]}` : SORT_KEYS[sort];

const orderOf =
  (sort: CandidateSort) =>
  (a: Match, b: Match): number =>
    byCodeUnits(a.key, b.key) || (sort !== 'grade' && inNameOrder(a.title, b.title)) || a.place - b.place;

/** How many match, and the places of the first of them. */
function findInOrder(filter: CandidateFilter): { matching: number; firstPlaces(most: number): number[] } {
  const { sort, search } = filter;
  const placesOf = (found: { place: number }[]) => found.map((one) => one.place);
  if (sort !== 'grade' || search.trim() !== '') {
    const matches = matchesOf(filter, sortKeyOf(filter));
    return { matching: matches.length, firstPlaces: (most) => placesOf(firstInOrder(matches, most, orderOf(sort))) };
  }
  const where = whereOf(filter);
  const inOrder = getDatabase().select({ place }).from(reviewIndex).where(where).orderBy(sortKeyOf(filter), place);
  return {
    matching: getDatabase().select({ rows: count() }).from(reviewIndex).where(where).get()?.rows ?? 0,
    firstPlaces: (most) => placesOf(inOrder.limit(most).all()),
  };
}

function rowsAt(places: number[]): CandidateRow[] {
  const { id, title, status, qualityGrade, relevanceGrade, promotedAt, runId } = candidates;
  const rows = getDatabase()
    .select({ place, row: { id, candidateType, title, status, qualityGrade, relevanceGrade, promotedAt, runId } })
    .from(candidates)
    .where(inArray(place, places))
    .all();
  const byPlace = new Map(rows.map((one) => [one.place, one.row]));
  return places.flatMap((at) => byPlace.get(at) ?? []);
}

function countByStatus(): CandidateListing['counts'] {
  const { status } = candidates;
  const groups = getDatabase().select({ status, rows: count() }).from(candidates).groupBy(status).all();
  const total = groups.reduce((sum, { rows }) => sum + rows, 0);
  return { all: total, ...Object.fromEntries(groups.map((group) => [group.status, group.rows])) };
}

const listTypes = (): CandidateType[] =>
  getDatabase()
    .selectDistinct({ candidateType })
    .from(candidates)
    .all()
    .map((row) => row.candidateType)
    .sort(byCodeUnits);

const mergedAwayIn = (filter: CandidateFilter): CandidateFilter => ({ ...filter, status: 'superseded' });

export function listCandidateRows(conditions: Partial<CandidateFilter> = {}, askedPage = 0): CandidateListing {
  const filter = { ...UNFILTERED, ...conditions };
  const { matching, firstPlaces } = findInOrder(filter);
  const page = Math.max(0, Math.min(askedPage, Math.ceil(matching / CANDIDATES_A_PAGE) - 1));
  const places = firstPlaces((page + 1) * CANDIDATES_A_PAGE).slice(page * CANDIDATES_A_PAGE);
  return {
    rows: rowsAt(places),
    page,
    matching,
    selectable: matching - (filter.status === 'all' ? findInOrder(mergedAwayIn(filter)).matching : 0),
    counts: countByStatus(),
    types: listTypes(),
    awaitingPromotion: countApprovedUnpromoted(),
  };
}

/** For "Select all". What was merged into another stays out unless it was asked for: approved, it is a duplicate again. */
export function listCandidateIds(filter: CandidateFilter): string[] {
  const idsOf = (asked: CandidateFilter) => matchesOf(asked, candidates.id).map(({ key }) => key);
  const mergedAway = new Set(filter.status === 'all' ? idsOf(mergedAwayIn(filter)) : []);
  return idsOf(filter).filter((id) => !mergedAway.has(id));
}
