import { and, count, eq, exists, inArray, type SQL, sql } from 'drizzle-orm';
import { inNameOrder } from '../../../../shared/common/collator';
import type { Steps } from '../../../../shared/common/steps';
import type { BibleFact, OriginCounts, RatificationFilter } from '../../../../shared/types/facts/facts';
import { getDatabase, getRawDatabase, schema } from '../../database';
import { CITES_NOTHING } from '../../tables/checks';
import { aboutSubjectOrField } from './aboutSubjectOrField';
import { withPassages } from './bibleFacts';

const { bibleFacts } = schema;

/** The facts that rest on no citation: all of their passages are of the kinds that state nothing. */
const UNCITED = `
  SELECT fact_id FROM bible_fact_evidence
  WHERE ${CITES_NOTHING}
  GROUP BY fact_id
  HAVING count(*) = (SELECT count(*) FROM bible_fact_evidence AS any_of WHERE any_of.fact_id = bible_fact_evidence.fact_id)`;

function matching({
  subjectKind,
  origin,
  ratifiedState,
  canonState,
  query,
  support,
}: RatificationFilter): SQL | undefined {
  const { ratified, inCanon } = bibleFacts;
  return and(
    subjectKind ? eq(bibleFacts.subjectKind, subjectKind) : undefined,
    origin ? eq(bibleFacts.origin, origin) : undefined,
    (ratifiedState ?? 'unratified') === 'unratified' ? eq(ratified, false) : undefined,
    ratifiedState === 'ratified' ? eq(ratified, true) : undefined,
    canonState === 'proposal' ? eq(inCanon, false) : undefined,
    canonState === 'canon' ? eq(inCanon, true) : undefined,
    aboutSubjectOrField(bibleFacts, query),
    support === 'no-citation' ? inArray(bibleFacts.id, sql`(${sql.raw(UNCITED)})`) : undefined,
  );
}

interface OfSubject {
  subjectKind: string;
  subjectRef: string;
}
const bySubject = (a: OfSubject, b: OfSubject): number =>
  inNameOrder(a.subjectKind, b.subjectKind) || inNameOrder(a.subjectRef, b.subjectRef);

export const listFactsFiltered = (filter: RatificationFilter): BibleFact[] =>
  withPassages(
    getDatabase().select().from(bibleFacts).where(matching(filter)).orderBy(bibleFacts.field).all().sort(bySubject),
  );

/** Ids in one text: the database joins them faster than it hands out rows. */
const idsIn = (joined: string | null): string[] => joined?.split(',') ?? [];

/** The facts of one subject that match a filter, as far as a queue counts them. */
export interface SubjectMatches extends OfSubject {
  facts: number;
  byOrigin: OriginCounts;
  unratified: number;
  nonCanonical: number;
}

const SUBJECTS_OF_STEP = 1000;

/** Joins what `readPage` gives page after page: a row for each subject, in database order, that begins with its names. */
function* pagesOfSubjects<Row extends [string, string, ...unknown[]]>(
  { support }: RatificationFilter,
  readPage: (condition: SQL | undefined, atMost: number) => Row[],
): Steps<Row[]> {
  // Which facts are uncited would be worked out anew for every page.
  const atMost = support === 'no-citation' ? Number.MAX_SAFE_INTEGER : SUBJECTS_OF_STEP;
  const rows: Row[] = [];
  for (;;) {
    const lastRow = rows.at(-1);
    const page = readPage(
      lastRow && sql`(${bibleFacts.subjectKind}, ${bibleFacts.subjectRef}) > (${lastRow[0]}, ${lastRow[1]})`,
      atMost,
    );
    for (const row of page) rows.push(row);
    yield;
    if (page.length < atMost) return rows;
  }
}

type MatchedGroup = [string, string, number, number, number, number, number, number, number];

/** The matches of a filter in the order of `listFactsFiltered`, counted by the database without reading them in full. */
export function* matchFactsBySubject(filter: RatificationFilter): Steps<SubjectMatches[]> {
  const { subjectKind, subjectRef } = bibleFacts;
  const groups = yield* pagesOfSubjects(
    filter,
    (condition, atMost) =>
      getDatabase()
        .select({
          subjectKind,
          subjectRef,
          facts: count(),
          authored: sql.raw(`sum(origin = 'authored')`),
          imported: sql.raw(`sum(origin = 'imported')`),
          revealed: sql.raw(`sum(origin = 'revealed')`),
          inferred: sql.raw(`sum(origin = 'inferred')`),
          unratified: sql.raw('sum(NOT ratified)'),
          nonCanonical: sql.raw('sum(NOT in_canon)'),
        })
        .from(bibleFacts)
        .where(and(condition, matching(filter)))
        .groupBy(subjectKind, subjectRef)
        .orderBy(subjectKind, subjectRef)
        .limit(atMost)
        .values() as MatchedGroup[],
  );
  return groups
    .map(([subjectKind, subjectRef, facts, authored, imported, revealed, inferred, unratified, nonCanonical]) => {
      const byOrigin = { authored, imported, revealed, inferred };
      return { subjectKind, subjectRef, facts, byOrigin, unratified, nonCanonical };
    })
    .sort(bySubject);
}

/** The subjects that have a match, in the order of `listFactsFiltered`. */
export function* listMatchedSubjects(filter: RatificationFilter): Steps<OfSubject[]> {
  const { id, subjectKind, subjectRef } = bibleFacts;
  const rows = yield* pagesOfSubjects(filter, (condition, atMost) => {
    const series = getDatabase();
    // The index alone names the subjects, and the facts of each are read only as far as its first match.
    const subjects = series
      .selectDistinct({ subjectKind, subjectRef })
      .from(bibleFacts)
      .where(condition)
      .orderBy(subjectKind, subjectRef)
      .limit(atMost)
      .as('subjects');
    const ofSubject = and(eq(subjectKind, subjects.subjectKind), eq(subjectRef, subjects.subjectRef));
    const hasMatch = exists(
      series
        .select({ id })
        .from(bibleFacts)
        .where(and(ofSubject, matching(filter))),
    );
    return series
      .select({ subjectKind: subjects.subjectKind, subjectRef: subjects.subjectRef, hasMatch })
      .from(subjects)
      .orderBy(subjects.subjectKind, subjects.subjectRef)
      .values() as [string, string, number][];
  });
  return rows
    .flatMap(([subjectKind, subjectRef, hasMatch]) => (hasMatch ? [{ subjectKind, subjectRef }] : []))
    .sort(bySubject);
}

/** The first ids that match: subject after subject as they are given, and field after field. */
export function listMatchedIds(filter: RatificationFilter, subjects: readonly OfSubject[], atMost: number): string[] {
  const ofSubject = getDatabase()
    .select({ ids: sql<string | null>`group_concat(id ORDER BY field)` })
    .from(bibleFacts)
    .where(
      and(
        eq(bibleFacts.subjectKind, sql.placeholder('subjectKind')),
        eq(bibleFacts.subjectRef, sql.placeholder('subjectRef')),
        matching({ ...filter, support: 'any' }),
      ),
    )
    .prepare();
  // As part of the query above, these would be worked out anew for every subject.
  const uncited = filter.support === 'no-citation' && new Set(getRawDatabase().prepare(UNCITED).pluck().all());
  const ids: string[] = [];
  for (const subject of subjects) {
    if (ids.length >= atMost) break;
    for (const id of idsIn(ofSubject.get({ ...subject })?.ids ?? null)) if (!uncited || uncited.has(id)) ids.push(id);
  }
  return ids.slice(0, atMost);
}

/** The facts of a subject that are in canon, as far as they are there only because nobody has said otherwise. */
export interface CanonByDefault extends OfSubject {
  /** Inferred, without a citation, and neither ratified nor ruled on. */
  factIds: string[];
  /** As these, but a person has ruled that they are canon. */
  ruledOn: number;
  /** How many of `factIds` hold a value, and how many other facts of the subject do. */
  filled: number;
  filledOthers: number;
}

const OFFERED = 'unsupported AND canon_set_by IS NULL AND NOT ratified';
const HOLDS_VALUE = `trim(asserted_value, char(9, 10, 13, 32, 160)) <> ''`;

export function listCanonByDefault(): CanonByDefault[] {
  const subjects = getRawDatabase()
    .prepare(
      `WITH unsupported_facts AS MATERIALIZED
         (SELECT rowid AS place, subject_kind, subject_ref FROM bible_facts WHERE origin = 'inferred' AND id IN (${UNCITED}))
       SELECT subject_kind AS subjectKind, subject_ref AS subjectRef,
         group_concat(id ORDER BY field) FILTER (WHERE ${OFFERED}) AS facts,
         sum(unsupported AND canon_set_by IS NOT NULL) AS ruledOn,
         sum(${OFFERED} AND ${HOLDS_VALUE}) AS filled,
         sum(NOT (${OFFERED}) AND ${HOLDS_VALUE}) AS filledOthers
       FROM (SELECT *, rowid IN (SELECT place FROM unsupported_facts) AS unsupported FROM bible_facts
         WHERE in_canon AND (subject_kind, subject_ref) IN (SELECT subject_kind, subject_ref FROM unsupported_facts))
       GROUP BY subject_kind, subject_ref`,
    )
    .all() as (Omit<CanonByDefault, 'factIds'> & { facts: string | null })[];
  return subjects.map(({ facts, ...subject }) => ({ ...subject, factIds: idsIn(facts) })).sort(bySubject);
}
