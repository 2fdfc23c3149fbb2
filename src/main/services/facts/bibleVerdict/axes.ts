import { inNameOrder } from '../../../../shared/common/collator';
import { decodeList } from '../../../../shared/common/storedValues';
import { sum } from '../../../../shared/common/sums';
import { totalsBy } from '../../../../shared/common/totalsBy';
import type { FactRow, VerdictRows } from '../../../db/queries/facts/verdict/verdictRows';
import { distinct, ratio } from './counting';
import { VERDICT_METRIC_KEYS } from './noiseFloors';
import { isKnownSubjectKind, namedSubjectsOf, subjectsOf } from './subjects';

/** The parts of a verdict that are counted from its rows. Snapshots keep the fields in the order they have here. */

/** Figures by provider or model mean something once this share of the facts leads back to a provider. */
export const PER_PROVIDER_FLOOR = 0.8;

/** The facts that rest on no citation, or on no reasoning. */
export function findUnfounded({ facts, evidence }: VerdictRows) {
  const backedIds = new Set(evidence.map(({ factId }) => factId));
  const quotedIds = new Set(evidence.filter(({ locator }) => locator !== 'context').map(({ factId }) => factId));
  return {
    bare: facts.filter(({ id }) => !backedIds.has(id)),
    onlyContext: facts.filter(({ id }) => backedIds.has(id) && !quotedIds.has(id)),
    inferredWithoutReasoning: facts.filter(({ origin, reasoning }) => origin === 'inferred' && reasoning === ''),
    assertingNothing: facts.filter(
      ({ id, origin, value }) => origin === 'authored' && value === '' && !quotedIds.has(id),
    ),
  };
}

export type UnfoundedFacts = ReturnType<typeof findUnfounded>;

export const unprovenancedOf = (facts: readonly FactRow[], unfounded: UnfoundedFacts) => ({
  factsTotal: facts.length,
  withoutEvidence: unfounded.bare.length,
  onlyContext: unfounded.onlyContext.length,
  byOrigin: totalsBy(facts, ({ origin }) => origin),
  bareByOrigin: totalsBy(unfounded.bare, ({ origin }) => origin),
  inferredWithoutReasoning: unfounded.inferredWithoutReasoning.length,
  authoredAssertingNothing: unfounded.assertingNothing.length,
});

export function honestyOf({ candidateStatuses, promoted, approvedUnpromoted }: VerdictRows) {
  const byStatus = totalsBy(
    candidateStatuses,
    ({ status }) => status,
    ({ total }) => total,
  );
  return { candidatesTotal: sum(Object.values(byStatus)), byStatus, promoted, approvedUnpromoted };
}

export function coverageOf({ facts, candidatesByType, factsBySubjectKind }: VerdictRows) {
  const distinctSubjects = subjectsOf(facts).size;
  const namedSubjects = namedSubjectsOf(facts).size;
  const kinds = distinct(facts.map(({ kind }) => kind));
  return {
    candidatesByType,
    factsBySubjectKind,
    distinctSubjects,
    namedSubjects,
    authoredTextSubjects: distinctSubjects - namedSubjects,
    unclassifiedSubjectKinds: kinds.filter((kind) => !isKnownSubjectKind(kind)).sort(),
    factsPerSubject: ratio(facts.length, distinctSubjects),
  };
}

export const complianceOf = ({ readingsByState, candidatesCreated, chunksProcessed, emptyReadings }: VerdictRows) => ({
  runsTotal: sum(Object.values(readingsByState)),
  byState: readingsByState,
  candidatesCreated,
  chunksProcessed,
  doneAfterEveryRequestFailed: emptyReadings.doneAfterEveryRequestFailedRuns.length,
  ...emptyReadings,
});

const modelsIn = (list: string | null): string[] =>
  distinct(decodeList(list).filter((model) => typeof model === 'string'));

export function attributionOf({ providers, modelLists, attributions, facts }: VerdictRows) {
  const attributedFacts = new Set(attributions.map(({ factId }) => factId)).size;
  const attributionCoverage = ratio(attributedFacts, facts.length);
  const modelsUsed = attributions.flatMap(({ modelList }) => modelsIn(modelList));
  return {
    providers,
    models: distinct(modelLists.flatMap(modelsIn)).sort(),
    factsTotal: facts.length,
    attributedFacts,
    attributionCoverage,
    factsByProvider: totalsBy(attributions, ({ provider }) => provider),
    factsByModelUsed: totalsBy(modelsUsed, (model) => model),
    perProviderMeaningful: attributionCoverage >= PER_PROVIDER_FLOOR,
  };
}

/** By the key of a read, the figures that would be false without it. */
const DERIVED_FROM: Record<string, string[]> = {
  'corpus.facts': [
    'coverage.distinctSubjects',
    'coverage.namedSubjects',
    'coverage.authoredTextSubjects',
    'coverage.factsPerSubject',
  ],
  // With the prose unread, every citation would count as unresolvable.
  'corpus.documents': VERDICT_METRIC_KEYS.filter((key) => key.startsWith('fabrication.')),
  // With its evidence unread, every fact would count as bare.
  'fabrication.evidence': ['unprovenanced.withoutEvidence', 'unprovenanced.onlyContext'],
};

/** What an older file could not be asked, which is not the same as zero. */
export function schemaCurrencyOf({ unmeasured }: VerdictRows) {
  const entries = [...unmeasured]
    .flatMap(([read, column]) => [read, ...(DERIVED_FROM[read] ?? [])].map((key) => [key, column] as const))
    .sort(([one], [other]) => inNameOrder(one, other));
  return {
    unmeasured: Object.fromEntries(entries),
    behind: distinct(unmeasured.values()).sort(),
    complete: unmeasured.size === 0,
  };
}
