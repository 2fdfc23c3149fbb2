import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import { listElements } from '../../../shared/identity/fieldContest';
import {
  type BlockingLinks,
  type JudgedGroup,
  judgeGroups,
  type LinkedNames,
  refusalByLinks,
} from '../../../shared/identity/mergeRefusals';
import { groupNamesInSteps, groupsAmong } from '../../../shared/identity/nameGroups';
import type { NameChange } from '../../../shared/identity/nameRewrites';
import { PROFILE_TABLE, SITES } from '../../../shared/identity/nameSites';
import { PHONETIC_STANDARD } from '../../../shared/identity/phonetics';
import { variantLabelOf } from '../../../shared/records/variantNames';
import {
  type CanonicalChoice,
  type ColumnConflict,
  type FactMovePlan,
  type FoldPlan,
  type GroupPlan,
  type IdentityGroup,
  MERGE_SUBJECT_KINDS,
  type MergeGroupRequest,
  type MergePlan,
  type MergeSubjectKind,
  type PhoneticSettings,
  type QueueProposal,
  type SiteCount,
} from '../../../shared/types/identity/identity';
import type { TableRow } from '../../../shared/types/identity/identityLedger';
import { listFieldFacts, weighNameIn } from '../../db/queries/identity/namedFacts';
import { CONTAINMENTS, findPairRows, isDuplicatePair, isSelfPair } from '../../db/queries/identity/pairRows';
import { listDifferingColumns } from '../../db/queries/identity/profileColumns';
import { collides, findSiteRows, listMissingSiteTables } from '../../db/queries/identity/siteRows';
import { hasRow, listTexts, rowsOf, tableExists } from '../../db/queries/identity/tableRows';

/** Says what a merge would do, and writes nothing. It never reads the ledger: only the queue hides what is decided. */

const linksWith = (where: TableRow): TableRow[] =>
  tableExists('entity_variants') ? rowsOf('entity_variants', where) : [];

function linkedNames(axis: string): LinkedNames {
  const links = new Map<string, string[]>();
  const add = (from: unknown, to: unknown) => links.set(String(from), [...(links.get(String(from)) ?? []), String(to)]);
  for (const link of linksWith({ kind: axis })) {
    add(link.ref_a, link.ref_b);
    add(link.ref_b, link.ref_a);
  }
  return links;
}

const mergeBlockingLinks = (kind: MergeSubjectKind): BlockingLinks => ({
  personas: kind === 'character' ? linkedNames('persona') : new Map(),
  variants: linkedNames(kind),
});

/** The sentence with which `planGroup` would refuse these names, or null. */
export const linkRefusal = (kind: MergeSubjectKind, canonical: string, losingRefs: readonly string[]): string | null =>
  refusalByLinks(mergeBlockingLinks(kind), canonical, losingRefs);

/** Where both records hold a text of their own. Lists are combined and a blank is filled, so neither is a conflict. */
export const planColumnConflicts = (kind: MergeSubjectKind, losing: string, canonical: string): ColumnConflict[] =>
  listDifferingColumns(kind, losing, canonical).filter(
    ({ canonicalValue, losingValue }) =>
      canonicalValue.trim() !== '' && !(listElements(canonicalValue) && listElements(losingValue)),
  );

function planFacts({ subjectKind, canonicalRef, losingRefs }: MergeGroupRequest): GroupPlan['facts'] {
  const holders = new Map(listFieldFacts(subjectKind, canonicalRef).map(({ field, id }) => [field, id]));
  const movesOf = (losing: string): FactMovePlan[] =>
    listFieldFacts(subjectKind, losing).map(({ id, field, evidenceRows }) => {
      const winningFactId = holders.get(field) ?? null;
      holders.set(field, winningFactId ?? id);
      return { field, losingFactId: id, winningFactId, evidenceRows };
    });
  return Object.fromEntries(losingRefs.map((losing) => [losing, movesOf(losing)]));
}

function countSites(changes: NameChange[]): SiteCount[] {
  const counts = new Map<string, SiteCount>();
  for (const change of changes) {
    for (const site of SITES) {
      const { table, column, shape } = site;
      const rows = shape === 'pipe-segments' ? null : findSiteRows(site, change);
      if (!rows?.length) continue;
      const key = `${table}.${column} ${shape}`;
      const count = counts.get(key) ?? { table, column, shape, rows: 0, collisions: 0 };
      count.rows += rows.length;
      if (shape === 'scalar' || shape === 'composite-pipe') {
        count.collisions += rows.filter((row) => collides(site, row)).length;
      }
      counts.set(key, count);
    }
  }
  return [...counts.values()];
}

/** Every merge goes by this, whoever asks for it. Names that are linked as variants or personas are refused. */
export function planFold(request: MergeGroupRequest): FoldPlan {
  const { subjectKind: kind, canonicalRef: canonical, losingRefs } = request;
  const refusal = linkRefusal(kind, canonical, losingRefs);
  if (refusal) throw new Error(refusal);
  return {
    ...request,
    columnConflicts: Object.fromEntries(losingRefs.map((name) => [name, planColumnConflicts(kind, name, canonical)])),
  };
}

/** The plan of one merge with all that it would touch, which takes a look at every table that may hold a name. */
export function planGroup(request: MergeGroupRequest): GroupPlan {
  const { subjectKind: kind, canonicalRef: canonical, losingRefs } = request;
  const fold = planFold(request);
  const changes = losingRefs.map((losing) => ({ kind, losing, canonical }));
  const places = kind === 'location' ? changes : [];
  const containments = places.flatMap((change) => findPairRows(CONTAINMENTS, change));
  return {
    ...fold,
    facts: planFacts(request),
    sites: countSites(changes),
    selfContainments: containments.filter(isSelfPair).map(({ namesBefore }) => namesBefore.join('|')),
    duplicateContainments: containments
      .filter((row) => isDuplicatePair(CONTAINMENTS, row))
      .map(({ namesBefore, namesAfter }) => `${namesBefore.join('|')} → ${namesAfter.join('|')}`),
    mapPlacesResidue: places
      .map(({ losing }) => losing)
      .filter((name) => tableExists('map_places') && hasRow('map_places', { name })),
  };
}

const listNames = (kind: MergeSubjectKind): string[] => listTexts(PROFILE_TABLE[kind], 'name');

/** All but the variants that the application itself has made, as for a friend's text: whose they are is no question. */
export function listNamesToAskAbout(kind: MergeSubjectKind): string[] {
  const variantNames = linksWith({ kind, linked_by: 'tool' }).flatMap(({ ref_a, ref_b }) => {
    const labelled = [String(ref_a), String(ref_b)].filter((name) => variantLabelOf(name) !== '');
    return labelled.length === 1 ? labelled : [];
  });
  const variants = new Set(variantNames);
  return listNames(kind).filter((name) => !variants.has(name));
}

const lastGrouped = new Map<string, { names: Set<string>; groups: IdentityGroup[] }>();

/** The queue is read after every ruling, and a ruling leaves the names of a kind as they were, or takes some away. */
export function* groupRecordNames(
  kind: MergeSubjectKind,
  settings: PhoneticSettings,
  list = listNames(kind),
): Steps<IdentityGroup[]> {
  const key = JSON.stringify([kind, settings]);
  const lastGrouping = lastGrouped.get(key);
  const groups =
    lastGrouping && list.every((name) => lastGrouping.names.has(name))
      ? groupsAmong(lastGrouping.groups, list, settings)
      : yield* groupNamesInSteps(list, settings);
  lastGrouped.set(key, { names: new Set(list), groups });
  return groups;
}

/** The groups among the records of a kind, each with what the tool would do about it. */
export const judgeRecordNames = (
  kind: MergeSubjectKind,
  settings: PhoneticSettings,
  weigh = weighNameIn(kind),
  names = listNames(kind),
): JudgedGroup[] => judgeGroups(finishAtOnce(groupRecordNames(kind, settings, names)), mergeBlockingLinks(kind), weigh);

export const proposalOf = (members: readonly string[], { canonical, rule }: CanonicalChoice): QueueProposal => ({
  canonicalRef: canonical,
  losingRefs: members.filter((name) => name !== canonical),
  rule,
});

/** The merges that need no person, and a refusal for every other group. */
export function planMerges(runId: string, settings = PHONETIC_STANDARD): MergePlan {
  const plan: MergePlan = { runId, groups: [], refused: [], missingTables: listMissingSiteTables() };
  for (const subjectKind of MERGE_SUBJECT_KINDS) {
    for (const { group, refusal, choice } of judgeRecordNames(subjectKind, settings)) {
      const { identityClass, members } = group;
      if (refusal) plan.refused.push({ subjectKind, ...group, ...refusal });
      else plan.groups.push(planGroup({ subjectKind, identityClass, ...proposalOf(members, choice) }));
    }
  }
  return plan;
}
