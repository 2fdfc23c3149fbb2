import { resolveFromRow } from '../../../shared/facts/fieldValues';
import { FACT_ORIGINS } from '../../../shared/types/bible';
import type {
  BibleFact,
  BibleFactsView,
  MigrationCanonOffer,
  OriginCounts,
  RatificationFilter,
  RatificationQueue,
  RatificationRow,
} from '../../../shared/types/facts';
import { listFactsByIds, listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { factSupportWithdrawals } from '../../db/queries/facts/citationReviewQueue';
import { listCanonByDefault, listUncitedFactIds, matchFactsBySubject } from '../../db/queries/facts/factFilters';
import { SUBJECT_ROWS, subjectExistsCheck } from '../../db/queries/facts/subjectRows';

function isStaleAgainst(
  row: Parameters<typeof resolveFromRow>[0],
  { field, assertedValue }: BibleFact,
): boolean | null {
  const value = resolveFromRow(row, field);
  return value === undefined ? null : value !== assertedValue;
}

/** Whether the subject's record says something else by now. What can't be read is neither stale nor fresh: null. */
export const computeStale = (fact: BibleFact): boolean | null =>
  isStaleAgainst(SUBJECT_ROWS[fact.subjectKind]?.(fact.subjectRef), fact);

const noOrigins = (): OriginCounts => ({ authored: 0, imported: 0, revealed: 0, inferred: 0 });

export function assembleBibleFacts(subjectKind: string, subjectRef: string): BibleFactsView {
  const withdrawals = factSupportWithdrawals();
  const stored = listFactsForSubject(subjectKind, subjectRef);
  const row = stored[0] && SUBJECT_ROWS[stored[0].subjectKind]?.(subjectRef);
  const facts = stored.map((fact) => ({
    ...fact,
    stale: isStaleAgainst(row, fact),
    supportWithdrawn: withdrawals.get(fact.id) ?? null,
  }));
  const counting = (holds: (fact: (typeof facts)[number]) => boolean): number => facts.filter(holds).length;
  const byOrigin = noOrigins();
  for (const fact of facts) byOrigin[fact.origin] += 1;
  return {
    subjectKind,
    subjectRef,
    facts,
    byOrigin,
    unratifiedCount: counting((fact) => !fact.ratified),
    staleCount: counting((fact) => fact.stale === true),
    uncheckableCount: counting((fact) => fact.stale === null),
    contextCount: facts.reduce((passages, fact) => passages + fact.context.length, 0),
    canonicalCount: counting((fact) => fact.inCanon),
    nonCanonicalCount: counting((fact) => !fact.inCanon),
    supportWithdrawnCount: counting((fact) => fact.supportWithdrawn === 'set_aside'),
    supportRejectedCount: counting((fact) => fact.supportWithdrawn === 'set_aside_wrong'),
  };
}

const DEFAULT_DISPLAY_CAP = 300;

function ratificationRow(fact: BibleFact): RatificationRow {
  const { evidence, context, canonSetAt, canonSetBy, createdAt, updatedAt, ...row } = fact;
  return { ...row, stale: computeStale(fact), evidenceCount: evidence.length, contextCount: context.length };
}

/** The facts that wait for a person's word. Only those shown are read in full; the database counts the rest. */
export function assembleRatificationQueue(
  asked: RatificationFilter,
  { displayCap = DEFAULT_DISPLAY_CAP } = {},
): RatificationQueue {
  const filter: RatificationFilter = {
    ...asked,
    ratifiedState: asked.ratifiedState ?? 'unratified',
    canonState: asked.canonState ?? 'all',
    support: asked.support ?? 'any',
  };
  const exists = subjectExistsCheck();
  const uncited = new Set(listUncitedFactIds());
  const matchedIds: string[] = [];
  const byOrigin = noOrigins();
  const counts = { unratifiedCount: 0, nonCanonicalCount: 0, noCitationCount: 0 };
  const setAside: RatificationQueue['setAside'] = { total: 0, byKind: {} };
  for (const subject of matchFactsBySubject(filter)) {
    const { subjectKind, subjectRef, factIds } = subject;
    if (!exists(subjectKind, subjectRef)) {
      setAside.total += factIds.length;
      setAside.byKind[subjectKind] = (setAside.byKind[subjectKind] ?? 0) + factIds.length;
      continue;
    }
    for (const id of factIds) {
      matchedIds.push(id);
      if (uncited.has(id)) counts.noCitationCount += 1;
    }
    for (const origin of FACT_ORIGINS) byOrigin[origin] += subject.byOrigin[origin];
    counts.unratifiedCount += subject.unratified;
    counts.nonCanonicalCount += subject.nonCanonical;
  }
  const rows = listFactsByIds(matchedIds.slice(0, displayCap)).map(ratificationRow);
  return {
    filter,
    totalMatching: matchedIds.length,
    matchedIds,
    rows,
    displayCap,
    byOrigin,
    ...counts,
    staleCountDisplayed: rows.filter((row) => row.stale).length,
    setAside,
  };
}

/** The kinds of subject that a chapter brief says something about. */
const BRIEF_KINDS = ['character', 'location', 'prop'];

/**
 * What could be taken out of canon because it is there by default only: inferred, without a citation, and never ruled on
 * by a person. Whoever puts such a fact back has ruled, so it isn't offered again.
 */
export function offerMigrationCanonPull(): MigrationCanonOffer {
  const subjects = listCanonByDefault();
  const ids = subjects.flatMap((subject) => subject.factIds);
  const briefVisible = subjects.filter(({ subjectKind, filled }) => BRIEF_KINDS.includes(subjectKind) && filled > 0);
  return {
    count: ids.length,
    ids,
    briefVisibleCount: briefVisible.reduce((facts, subject) => facts + subject.filled, 0),
    subjectsEmptied: briefVisible.filter((subject) => subject.filledOthers === 0).length,
    guardExcluded: subjects.reduce((facts, subject) => facts + subject.ruledOn, 0),
  };
}
