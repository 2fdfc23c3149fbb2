import { inNameOrder } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { wordsOf } from '../../../../shared/identity/names';
import type { CharacterRelationship } from '../../../../shared/types/records/character';
import type { BriefCastMember, NamingRule, SuspectedDuplicate } from '../../../../shared/types/writing/brief';
import type { IdentityDecision } from '../../../db/queries/writing/briefSources';

/** Follows a name through the merges to one that is in use. Merges in a circle end before the first repeat. */
function lastNameOf(name: string, successors: ReadonlyMap<string, string>, isInUse: (name: string) => boolean): string {
  const seen = new Set([name]);
  let last = name;
  while (!isInUse(last)) {
    const next = successors.get(last);
    if (next === undefined || seen.has(next)) break;
    seen.add(next);
    last = next;
  }
  return last;
}

/** "Quill" is no wrong name for Hester Quill. */
function isPartOf(name: string, whole: string): boolean {
  const words = wordsOf(whole);
  return wordsOf(name).every((word) => words.includes(word));
}

/** For each name that others were merged into, the names that it replaced and that nobody bears now. */
export function namingRulesFrom(
  decisions: readonly IdentityDecision[],
  hasRecord: (kind: string, name: string) => boolean,
): NamingRule[] {
  const merges = decisions.filter((one) => one.verdict === 'merge' && one.losingRef !== one.canonicalRef);
  return [...groupBy(merges, ({ subjectKind }) => subjectKind)]
    .flatMap(([kind, ofKind]) => {
      const successors = new Map(ofKind.map(({ losingRef, canonicalRef }) => [losingRef, canonicalRef]));
      const isInUse = (name: string) => hasRecord(kind, name);
      return [...groupBy(ofKind, ({ canonicalRef }) => lastNameOf(canonicalRef, successors, isInUse))].map(
        ([canonical, merged]) => {
          const names = merged.map(({ losingRef }) => losingRef);
          const replaced = new Set(names.filter((name) => !isPartOf(name, canonical) && !isInUse(name)));
          return { kind, canonical, alsoCalled: [...replaced].sort(inNameOrder) };
        },
      );
    })
    .filter(({ alsoCalled }) => alsoCalled.length > 0)
    .sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.canonical, other.canonical));
}

const decisionPairKey = (one: string, other: string): string => JSON.stringify([one, other].sort());

/**
 * The keys of the pairs that the author has ruled on. To call a group different is a ruling on every two of it, and a
 * mother is nobody's suspected double who is tied to her as a daughter.
 */
export function decidedPairsOf(
  decisions: readonly IdentityDecision[],
  ties: readonly Pick<CharacterRelationship, 'fromRef' | 'toRef'>[] = [],
): Set<string> {
  const rejections = decisions.filter(({ verdict }) => verdict === 'reject');
  const parted = [...groupBy(rejections, ({ runId }) => runId).values()].flatMap((group) =>
    group.flatMap((one, at) => group.slice(at + 1).map((other) => [one.losingRef, other.losingRef] as const)),
  );
  const joined = decisions.map(({ losingRef, canonicalRef }) => [losingRef, canonicalRef] as const);
  const tied = ties.map(({ fromRef, toRef }) => [fromRef, toRef] as const);
  return new Set([...joined, ...parted, ...tied].map((pair) => decisionPairKey(...pair)));
}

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
