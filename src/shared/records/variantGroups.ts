import { inNameOrder } from '../common/collator';
import type { ConvergingFigure, VariantLink } from '../types/records/variants';

/** Two linked names, the smaller one first: a pair is stored, looked up and compared in this order. */
export type LinkedPair = Pick<VariantLink, 'refA' | 'refB'>;

export const orderedPair = (a: string, b: string): [string, string] => (a < b ? [a, b] : [b, a]);

/** The other name of a pair. */
export const otherOf = ({ refA, refB }: LinkedPair, name: string): string => (refA === name ? refB : refA);

/** Everybody who is linked to somebody, in groups: what is linked through others belongs together too. */
export function closeGroups(links: Iterable<LinkedPair>): string[][] {
  const groupOf = new Map<string, Set<string>>();
  for (const { refA, refB } of links) {
    const group = new Set([...(groupOf.get(refA) ?? [refA]), ...(groupOf.get(refB) ?? [refB])]);
    for (const ref of group) groupOf.set(ref, group);
  }
  const groups = [...new Set(groupOf.values())].map((group) => [...group].sort());
  return groups.sort(([first = ''], [second = '']) => (first < second ? -1 : 1));
}

/** The links of one name that lead to the other, be it through others. Without them the two are in groups apart. */
export function linksLeadingTo<Pair extends LinkedPair>(links: readonly Pair[], name: string, target: string): Pair[] {
  const isOwn = ({ refA, refB }: LinkedPair): boolean => refA === name || refB === name;
  const groups = closeGroups(links.filter((pair) => !isOwn(pair)));
  const withTarget = groups.find((group) => group.includes(target)) ?? [target];
  return links.filter((pair) => isOwn(pair) && withTarget.includes(otherOf(pair, name)));
}

/** The figures of which a scene holds two versions or more. */
export function convergingFiguresIn(
  presentRefs: readonly string[],
  groups: readonly { title: string; memberRefs: readonly string[] }[],
): ConvergingFigure[] {
  return groups
    .map(({ title, memberRefs }) => ({
      figure: title,
      members: memberRefs.filter((ref) => presentRefs.includes(ref)).sort(inNameOrder),
    }))
    .filter(({ members }) => members.length > 1);
}

interface Group {
  key: string;
  members: readonly { ref: string }[];
}

/** The author's choices, by the keys of the groups. */
export type RealitySelection = Readonly<Record<string, string | undefined>>;

const holds = ({ members }: Group, ref: string | undefined): boolean => members.some((member) => member.ref === ref);

export const groupHolding = (ref: string, groups: readonly Group[]): Group | undefined =>
  groups.find((group) => holds(group, ref));

/** A choice whose member has left the group since narrows nothing. */
export const isNarrowed = (group: Group, selection: RealitySelection): boolean => holds(group, selection[group.key]);

/** Whether the author looks at another version than this one. */
export function isHiddenInReality(ref: string, groups: readonly Group[], selection: RealitySelection): boolean {
  const group = groupHolding(ref, groups);
  return group !== undefined && isNarrowed(group, selection) && selection[group.key] !== ref;
}
