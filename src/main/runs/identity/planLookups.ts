import type { GroupPlan, MergePlan, MergeRefusalClass } from '../../../shared/types/identity/identity';

/** What a merge plan says about a name. */

export const refusalClassOf = ({ refused }: MergePlan, name: string): MergeRefusalClass | undefined =>
  refused.find(({ members }) => members.includes(name))?.refusalClass;

export const refusalClassesIn = ({ refused }: MergePlan): MergeRefusalClass[] =>
  refused.map(({ refusalClass }) => refusalClass);

/** The planned merge that holds all of these names, whichever of them survives. */
export const plannedMergeOf = ({ groups }: MergePlan, ...names: string[]): GroupPlan | undefined =>
  groups.find(({ canonicalRef, losingRefs }) => names.every((name) => [canonicalRef, ...losingRefs].includes(name)));

export const describeMerge = ({ canonicalRef, losingRefs }: GroupPlan): string =>
  `${canonicalRef}<-${losingRefs.join('/')}`;
