import { inNameOrder } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import type { BriefCastMember, NamingRule, SuspectedDuplicate } from '../../../../shared/types/writing/brief';
import type { IdentityDecision } from '../../../db/queries/writing/briefSources';

/** Follows a name through the merges that came after it. Merges in a circle end before the first repeat. */
function lastNameOf(name: string, successors: ReadonlyMap<string, string>): string {
  const seen = new Set([name]);
  let last = name;
  for (let next = successors.get(last); next !== undefined && !seen.has(next); next = successors.get(last)) {
    seen.add(next);
    last = next;
  }
  return last;
}

/** For each name that others were merged into, the names that it replaced. */
export function namingRulesFrom(decisions: readonly IdentityDecision[]): NamingRule[] {
  const merges = decisions.filter((one) => one.verdict === 'merge' && one.losingRef !== one.canonicalRef);
  return [...groupBy(merges, ({ subjectKind }) => subjectKind)]
    .flatMap(([kind, ofKind]) => {
      const successors = new Map(ofKind.map(({ losingRef, canonicalRef }) => [losingRef, canonicalRef]));
      return [...groupBy(ofKind, ({ canonicalRef }) => lastNameOf(canonicalRef, successors))].map(
        ([canonical, merged]) => {
          const replaced = new Set(merged.map(({ losingRef }) => losingRef).filter((name) => name !== canonical));
          return { kind, canonical, alsoCalled: [...replaced].sort(inNameOrder) };
        },
      );
    })
    .filter(({ alsoCalled }) => alsoCalled.length > 0)
    .sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.canonical, other.canonical));
}

export const decisionPairKey = (one: string, other: string): string => JSON.stringify([one, other].sort());

const SHORTEST_FAMILY_NAME = 3;

function familyNameToken(name: string): string | null {
  const words = name.replace(/\([^)]*\)|[.,;:'"!?]+/g, ' ').trim();
  const last = words.split(/\s+/).at(-1) ?? '';
  return last.length >= SHORTEST_FAMILY_NAME ? last.toLowerCase() : null;
}

/** Members of one kind who share their last word, unless the author has ruled on every pair of them. */
export function suspectedDuplicates(
  cast: readonly Pick<BriefCastMember, 'kind' | 'ref'>[],
  decidedPairs: ReadonlySet<string>,
): SuspectedDuplicate[] {
  const hasOpenPair = (names: string[]) =>
    names.some((one) => names.some((other) => one !== other && !decidedPairs.has(decisionPairKey(one, other))));
  return [...groupBy(cast, ({ kind }) => kind)]
    .flatMap(([kind, members]) =>
      [...groupBy(new Set(members.map(({ ref }) => ref)), familyNameToken)].flatMap(([sharedName, refs]) =>
        sharedName !== null && hasOpenPair(refs) ? [{ kind, sharedName, refs: refs.sort(inNameOrder) }] : [],
      ),
    )
    .sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.sharedName, other.sharedName));
}
