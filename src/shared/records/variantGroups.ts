import { inNameOrder } from '../common/collator';
import type { ConvergingFigure, VariantLink } from '../types/variants';

/** Two linked names, the smaller one first: a pair is stored, looked up and compared in this order. */
export type LinkedPair = Pick<VariantLink, 'refA' | 'refB'>;

export const orderedPair = (one: string, other: string): [string, string] =>
  one < other ? [one, other] : [other, one];

/** The other name of a pair. */
export const otherOf = ({ refA, refB }: LinkedPair, name: string): string => (refA === name ? refB : refA);

/** Everybody who is linked to somebody, in groups: what is linked through others belongs together too. */
export function closeGroups(links: Iterable<LinkedPair>): string[][] {
  const groupOf = new Map<string, Set<string>>();
  for (const { refA, refB } of links) {
    const joined = new Set([...(groupOf.get(refA) ?? [refA]), ...(groupOf.get(refB) ?? [refB])]);
    for (const ref of joined) groupOf.set(ref, joined);
  }
  const groups = [...new Set(groupOf.values())].map((group) => [...group].sort());
  return groups.sort(([first = ''], [second = '']) => (first < second ? -1 : 1));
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

/** Whether the author looks at another version than this one. `selection` holds her choices by the keys of the groups. */
export function isHiddenInReality(
  ref: string,
  groups: readonly { key: string; members: readonly { ref: string }[] }[],
  selection: Readonly<Record<string, string | undefined>>,
): boolean {
  const group = groups.find(({ members }) => members.some((member) => member.ref === ref));
  const chosen = group && selection[group.key];
  return chosen !== ref && group?.members.some((member) => member.ref === chosen) === true;
}
