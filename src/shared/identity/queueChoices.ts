import type { IdentityQueueGroup } from '../types/identity/identity';
import type { DecisionOf, IdentityDecision } from '../types/identity/identityActs';

/** From what the author ticks and chooses on a card of the identity queue to the decision that it sends. */

export interface CardChoices {
  /** Null until she types: the card then shows the name that the tool would keep. */
  canonical: string | null;
  ticked: readonly string[];
  /** The place that holds the others, or the figure that they are variants of. */
  target: string | null;
  /** The names whose facts are shown. */
  opened: readonly string[];
}

export const NO_CHOICES: CardChoices = { canonical: null, ticked: [], target: null, opened: [] };

interface CardView {
  names: string[];
  canonical: string;
  ticked: string[];
  target: string;
  merge: DecisionOf<'merge'>;
  contain: DecisionOf<'contain'>;
  variant: DecisionOf<'variant'>;
  reject: DecisionOf<'reject'>;
}

/** A name can leave a card by a ruling on another. What was chosen of it counts only while it is there to be seen. */
export function viewCard(group: IdentityQueueGroup, choices: CardChoices): CardView {
  const { subjectKind, identityClass, members, proposal } = group;
  const names = members.map(({ name }) => name);
  const [first = ''] = names;
  const canonical = choices.canonical ?? proposal?.canonicalRef ?? first;
  const canonicalRef = canonical.trim();
  const ticked = names.filter((name) => choices.ticked.includes(name));
  const target = names.find((name) => name === choices.target) ?? first;
  const otherNames = ticked.filter((name) => name !== target);
  const losingRefs = ticked.filter((name) => name !== canonicalRef);
  return {
    names,
    canonical,
    ticked,
    target,
    merge: { verdict: 'merge', subjectKind, identityClass, canonicalRef, losingRefs },
    contain: { verdict: 'contain', pairs: otherNames.map((child) => ({ child, parent: target })) },
    variant: { verdict: 'variant', anchorRef: target, memberRefs: otherNames },
    reject: {
      verdict: 'reject',
      subjectKind,
      identityClass,
      members: names,
      note: 'marked distinct from the identity queue',
    },
  };
}

function namesDecidedBy(decision: IdentityDecision): string[] {
  switch (decision.verdict) {
    case 'merge':
      return decision.losingRefs;
    case 'reject':
      return decision.members;
    case 'contain':
      return decision.pairs.map(({ child }) => child);
    default:
      return decision.memberRefs;
  }
}

/** Whether a decision that had to wait for an earlier one is still about names that wait on its card. */
export function stillApplies(decision: IdentityDecision, key: string, pending: readonly IdentityQueueGroup[]): boolean {
  const names = pending.find((group) => group.key === key)?.members.map(({ name }) => name);
  return names !== undefined && namesDecidedBy(decision).every((name) => names.includes(name));
}
