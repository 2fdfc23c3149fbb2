import { groupBy } from '../../../shared/common/groupBy';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import { sumOf } from '../../../shared/common/sums';
import { isVerbatim } from '../../../shared/facts/evidence';
import { resolveFromRow } from '../../../shared/facts/fieldValues';
import { FACT_ORIGINS } from '../../../shared/types/facts/bible';
import type {
  BibleFact,
  BibleFactsView,
  MigrationCanonOffer,
  OriginCounts,
  RatificationFilter,
  RatificationQueue,
  RatificationRow,
} from '../../../shared/types/facts/facts';
import { listFactsByIds, listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { factSupportWithdrawals } from '../../db/queries/facts/citationReviewQueue';
import {
  listCanonByDefault,
  listMatchedIds,
  listMatchedSubjects,
  matchFactsBySubject,
  type SubjectMatches,
} from '../../db/queries/facts/factFilters';
import { SUBJECT_ROWS, subjectExistsCheck } from '../../db/queries/facts/subjectRows';
import { readInSlices } from '../tasks/readInSlices';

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
  const storedFacts = listFactsForSubject(subjectKind, subjectRef);
  const row = storedFacts[0] && SUBJECT_ROWS[storedFacts[0].subjectKind]?.(subjectRef);
  const facts = storedFacts.map((fact) => ({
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

function ratificationRows(ids: readonly string[]): RatificationRow[] {
  const withdrawals = factSupportWithdrawals();
  return listFactsByIds(ids).map((fact) => {
    const { evidence, context, canonSetAt, canonSetBy, createdAt, updatedAt, ...row } = fact;
    return {
      ...row,
      stale: computeStale(fact),
      supportWithdrawn: withdrawals.get(fact.id) ?? null,
      quote: evidence.find(({ locator }) => isVerbatim(locator))?.quote ?? null,
      evidenceCount: evidence.length,
      contextCount: context.length,
    };
  });
}

const factsOf = (subjects: SubjectMatches[]): number => sumOf(subjects, ({ facts }) => facts);

/** The matches of a filter, parted by whether their subject still has a record. */
function* matchSubjects(filter: RatificationFilter, exists: ReturnType<typeof subjectExistsCheck>) {
  const matches = groupBy(yield* matchFactsBySubject(filter), (one) => exists(one.subjectKind, one.subjectRef));
  return { listed: matches.get(true) ?? [], removed: matches.get(false) ?? [] };
}

function* matchedFactIds(filter: RatificationFilter, atMost: number): Steps<string[]> {
  const exists = subjectExistsCheck();
  const matches = yield* listMatchedSubjects(filter);
  const subjects = matches.filter(({ subjectKind, subjectRef }) => exists(subjectKind, subjectRef));
  return listMatchedIds(filter, subjects, atMost);
}

/** The matches in the order of the queue. All of them are megabytes on a long series. */
export const listMatchedFactIds = (filter: RatificationFilter, atMost = Number.POSITIVE_INFINITY): string[] =>
  finishAtOnce(matchedFactIds(filter, atMost));

function* rowsOfQueue(filter: RatificationFilter, displayCap: number): Steps<RatificationRow[]> {
  const ids = yield* matchedFactIds(filter, displayCap);
  yield;
  return ratificationRows(ids);
}

/** The rows of the queue alone: counting a long series takes several times as long. */
export const listRatificationRows = (
  filter: RatificationFilter,
  displayCap = DEFAULT_DISPLAY_CAP,
): Promise<RatificationRow[]> => readInSlices(() => rowsOfQueue(filter, displayCap));

/** The facts that wait for a person's word. Only those shown are read; the database counts the rest. */
export const assembleRatificationQueue = (
  request: RatificationFilter,
  { displayCap = DEFAULT_DISPLAY_CAP } = {},
): RatificationQueue => finishAtOnce(countedQueue(request, displayCap));

export const assembleRatificationQueueInSlices = (request: RatificationFilter): Promise<RatificationQueue> =>
  readInSlices(() => countedQueue(request, DEFAULT_DISPLAY_CAP));

function* countedQueue(request: RatificationFilter, displayCap: number): Steps<RatificationQueue> {
  const filter: RatificationFilter = {
    ...request,
    ratifiedState: request.ratifiedState ?? 'unratified',
    canonState: request.canonState ?? 'all',
    support: request.support ?? 'any',
  };
  const exists = subjectExistsCheck();
  const { listed, removed } = yield* matchSubjects(filter, exists);
  const uncitedSubjects =
    filter.support === 'no-citation'
      ? listed
      : (yield* matchSubjects({ ...filter, support: 'no-citation' }, exists)).listed;
  const byOrigin = noOrigins();
  for (const origin of FACT_ORIGINS) byOrigin[origin] = sumOf(listed, (subject) => subject.byOrigin[origin]);
  const removedByKind = [...groupBy(removed, ({ subjectKind }) => subjectKind)];
  const rows = ratificationRows(listMatchedIds(filter, listed, displayCap));
  return {
    filter,
    totalMatching: factsOf(listed),
    rows,
    displayCap,
    byOrigin,
    unratifiedCount: sumOf(listed, ({ unratified }) => unratified),
    nonCanonicalCount: sumOf(listed, ({ nonCanonical }) => nonCanonical),
    noCitationCount: factsOf(uncitedSubjects),
    staleCountDisplayed: rows.filter((row) => row.stale).length,
    setAside: {
      total: factsOf(removed),
      byKind: Object.fromEntries(removedByKind.map(([kind, subjects]) => [kind, factsOf(subjects)])),
    },
  };
}

/** The kinds of subject that a chapter brief says something about. */
const BRIEF_KINDS = ['character', 'location', 'prop'];

/**
 * What could be taken out of canon because it is there by default only: inferred, without a citation, and never ratified
 * or ruled on by a person. Whoever puts such a fact back has ruled, so it isn't offered again.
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
