import type { NameChange } from '../../../../shared/identity/nameRewrites';
import { CARRIED_SITES, type MergeSite, SITES } from '../../../../shared/identity/nameSites';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { FACTS } from '../../../db/queries/identity/namedFacts';
import { CONTAINMENTS, findPairRows, linkTablesOf, type PairTable, TIES } from '../../../db/queries/identity/pairRows';
import { findSiteRows } from '../../../db/queries/identity/siteRows';
import { applyClaimSite, applyFactSite, claimSiteOf } from './factMoves';
import { emptyPayload, emptyResult, type Merge } from './merge';
import { restateNamingFacts } from './restatedFacts';
import { applyPairs, applySite } from './rowMoves';

/** Everything that names a subject, apart from its own record, as the steps that move it. */
interface Step {
  table: string;
  findsAny(change: NameChange): boolean;
  apply(merge: Merge): void;
}

const siteStep = (site: MergeSite, apply: (site: MergeSite, merge: Merge) => void): Step => ({
  table: site.table,
  findsAny: (change) => Boolean(findSiteRows(site, change)?.length),
  apply: (merge) => apply(site, merge),
});

const pairStep = (pairs: PairTable): Step => ({
  table: pairs.table,
  findsAny: (change) => findPairRows(pairs, change).length > 0,
  apply: (merge) => applyPairs(pairs, merge),
});

function applyCountedSite(site: MergeSite, merge: Merge): void {
  const rewritten = applySite(site, merge);
  const { siteCounts } = merge.payload;
  const place = `${site.table}.${site.column}`;
  if (rewritten !== null) siteCounts[place] = (siteCounts[place] ?? 0) + rewritten;
}

const FACT_SITES = SITES.filter(({ table }) => table === FACTS);
const SKILL_SITES = SITES.filter(({ table }) => table === 'character_skills');
const WITH_OWN_STEP = [FACTS, 'character_skills', CONTAINMENTS.table, TIES.table, 'entity_variants'];
const OTHER_SITES = SITES.filter(({ table }) => !WITH_OWN_STEP.includes(table));
const PAIRS_OF: Record<MergeSubjectKind, PairTable[]> = { character: [TIES], location: [CONTAINMENTS], prop: [] };

// Facts come first: how a joined reference is meant is read from the tie, skill or containment that it stands for.
const stepsOf = (kind: MergeSubjectKind): Step[] => [
  ...FACT_SITES.map((site) => siteStep(site, applyFactSite)),
  ...FACT_SITES.map((site) => siteStep(claimSiteOf(site), applyClaimSite)),
  ...[...PAIRS_OF[kind], ...linkTablesOf(kind)].map(pairStep),
  ...OTHER_SITES.map((site) => siteStep(site, applyCountedSite)),
  ...[...SKILL_SITES, ...CARRIED_SITES].map((site) => siteStep(site, applySite)),
];

/** Puts the kept name wherever the losing one is stored. */
export function moveName(merge: Merge, exceptTables: readonly string[] = []): void {
  for (const step of stepsOf(merge.kind)) if (!exceptTables.includes(step.table)) step.apply(merge);
  restateNamingFacts(merge);
}

/** As no decision of hers, and so without a ledger row that could take it back. */
export const moveNameForGood = (change: NameChange): void =>
  moveName({ ...change, payload: emptyPayload(), result: emptyResult('', 1), decidedBy: 'tool' });

/** The tables in which `moveName` would find something. */
export const tablesHoldingName = (change: NameChange): string[] => [
  ...new Set(stepsOf(change.kind).flatMap((step) => (step.findsAny(change) ? [step.table] : []))),
];
