import { and, eq, inArray, like, or, type SQL, sql } from 'drizzle-orm';
import { inNameOrder } from '../../../shared/collator';
import { NON_CITATION_LOCATORS } from '../../../shared/evidence';
import type { BibleSubjectKind } from '../../../shared/types/bible';
import type { BibleFact, OriginCounts, RatificationFilter } from '../../../shared/types/facts';
import { getDatabase, getRawDatabase, schema } from '../database';
import { quoted } from '../tables/table';
import { withPassages } from './bibleFacts';

const { bibleFacts } = schema;

/**
 * The facts that rest on no citation: all of their passages are of the kind that states nothing. These passages are read
 * in the order of the table, since looking up each by its fact takes three times as long.
 */
const UNCITED = `
  SELECT fact_id FROM bible_fact_evidence NOT INDEXED
  WHERE locator IN (${quoted(NON_CITATION_LOCATORS)})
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
  const wanted = query?.trim() ? `%${query.trim()}%` : null;
  const { ratified, inCanon } = bibleFacts;
  return and(
    subjectKind ? eq(bibleFacts.subjectKind, subjectKind) : undefined,
    origin ? eq(bibleFacts.origin, origin) : undefined,
    (ratifiedState ?? 'unratified') === 'unratified' ? eq(ratified, false) : undefined,
    ratifiedState === 'ratified' ? eq(ratified, true) : undefined,
    canonState === 'proposal' ? eq(inCanon, false) : undefined,
    canonState === 'canon' ? eq(inCanon, true) : undefined,
    wanted ? or(like(bibleFacts.subjectRef, wanted), like(bibleFacts.field, wanted)) : undefined,
    support === 'no-citation' ? inArray(bibleFacts.id, sql`(${sql.raw(UNCITED)})`) : undefined,
  );
}

interface OfSubject {
  subjectKind: string;
  subjectRef: string;
}
const bySubject = (one: OfSubject, other: OfSubject): number =>
  inNameOrder(one.subjectKind, other.subjectKind) || inNameOrder(one.subjectRef, other.subjectRef);

export const listFactsFiltered = (filter: RatificationFilter): BibleFact[] =>
  withPassages(
    getDatabase().select().from(bibleFacts).where(matching(filter)).orderBy(bibleFacts.field).all().sort(bySubject),
  );

/** The facts of one subject that match a filter, as far as a queue counts them. */
export interface SubjectMatches {
  subjectKind: BibleSubjectKind;
  subjectRef: string;
  /** In the order of their fields. */
  factIds: string[];
  byOrigin: OriginCounts;
  unratified: number;
  nonCanonical: number;
}

// Neither a field nor an id holds these.
const WITHIN = '\u001f';
const BETWEEN = '\u001e';

/** The matches of a filter in the order of `listFactsFiltered`, counted by the database without reading them in full. */
export function matchFactsBySubject(filter: RatificationFilter): SubjectMatches[] {
  const { subjectKind, subjectRef, field, id, origin, ratified, inCanon } = bibleFacts;
  const having = (condition: SQL) => sql<number>`sum(${condition})`;
  return getDatabase()
    .select({
      subjectKind,
      subjectRef,
      facts: sql<string>`group_concat(${field} || ${WITHIN} || ${id}, ${BETWEEN})`,
      authored: having(eq(origin, 'authored')),
      imported: having(eq(origin, 'imported')),
      revealed: having(eq(origin, 'revealed')),
      inferred: having(eq(origin, 'inferred')),
      unratified: having(eq(ratified, false)),
      nonCanonical: having(eq(inCanon, false)),
    })
    .from(bibleFacts)
    .where(matching(filter))
    .groupBy(subjectKind, subjectRef)
    .all()
    .sort(bySubject)
    .map(({ facts, authored, imported, revealed, inferred, ...subject }) => ({
      ...subject,
      factIds: facts.split(BETWEEN).sort().map((fact) => fact.slice(fact.indexOf(WITHIN) + 1)),
      byOrigin: { authored, imported, revealed, inferred },
    }));
}

export const listUncitedFactIds = (): string[] => getRawDatabase().prepare(UNCITED).pluck().all() as string[];
