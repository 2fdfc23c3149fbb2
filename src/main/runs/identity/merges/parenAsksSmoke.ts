/*
 * Checks which name pairs the automatic planner may merge and which it must leave to a person. It
 * seeds pairs of similar names, plans once, and reads proposals and refusals out of that plan. It
 * then merges one refused pair by explicit decision, links another as a variant, and plans again
 * to see the refusal change its class. The order matters: the first plan has to be made before the
 * decision and the link, because both change what a plan is based on.
 */
import type { MergePlan, MergeRefusalClass } from '../../../../shared/types/identity/identity';
import { inTransaction } from '../../../db/database';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { applyDecision } from '../../../services/identity/identityDecision';
import { planMerges } from '../../../services/identity/identityPlan';
import { linkVariantPair } from '../../../services/records/characters/characterVariants';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { describeMerge, plannedMergeOf, refusalClassOf } from '../planLookups';
import { profileCount } from '../seriesRows';

const SON = 'Arthur (son)';
const VARIANT = 'Aldric Varnes (1973 NYC)';
const GLOSS = 'Lambert Keeble (lawyer)';
/**
 * Four pairs. Three set a bare name against the same name with a parenthesised suffix, and the
 * last differs only in a full stop, which makes it the one pair expected to be proposed.
 */
const NAMES = ['Arthur', SON, 'Aldric Varnes', VARIANT, 'Lambert Keeble', GLOSS, 'Dr. Watson', 'Dr Watson'];

/**
 * Returns the condition and the detail text as a pair, to be spread into ok after the label. Both
 * halves of the condition are needed: the refusal must be of the given class, and the name must
 * not also stand in a planned merge. A correct refusal of "Arthur (son)" gives true and
 * "refusal=class-not-auto".
 */
function isRefusedAs(refusal: MergeRefusalClass, plan: MergePlan, name: string, none = '(none)'): [boolean, string] {
  const found = refusalClassOf(plan, name);
  return [found === refusal && !plannedMergeOf(plan, name), `refusal=${found ?? none}`];
}

function check({ ok }: Recorder): void {
  for (const name of NAMES) upsertCharacterProfile({ name });
  const plan = planMerges('paren-smoke');
  ok(
    '1. ★ the relational suffix "Arthur (son)" is refused class-not-auto, with NO GroupPlan',
    ...isRefusedAs('class-not-auto', plan, SON, '(none — it was PROPOSED for merge)'),
  );
  ok(
    '1b. ★ the variant suffix "…(1973 NYC)" is refused class-not-auto too',
    ...isRefusedAs('class-not-auto', plan, VARIANT),
  );
  ok(
    '1c. ★ even the BENIGN gloss "…(lawyer)" now asks — the accepted cost of never auto-folding a variant',
    ...isRefusedAs('class-not-auto', plan, GLOSS),
  );
  const doctors = plannedMergeOf(plan, 'Dr Watson', 'Dr. Watson');
  // The control for the refusals above: a planner that refused everything would pass those checks
  // but fail here.
  ok(
    '2. ★ AC-2: the case-variant pair "Dr Watson"/"Dr. Watson" STILL auto-merges (a proposal exists)',
    doctors !== undefined && !refusalClassOf(plan, 'Dr Watson'),
    `group=${doctors ? describeMerge(doctors) : '(none — case-variant stopped auto-merging!)'}`,
  );

  // A decision has to nest in the transaction of whoever makes it.
  const { merge } = inTransaction(() =>
    applyDecision({
      verdict: 'merge',
      subjectKind: 'character',
      identityClass: 'parenthetical-suffix',
      canonicalRef: 'Arthur',
      losingRefs: [SON],
    }),
  );
  // The merge is read with optional chaining, so a decision that brings back no merge fails the
  // check instead of throwing. The row counts confirm the result in the table: the son is gone and
  // Arthur is there once.
  ok(
    '3. ★ a HUMAN merge of the refused pair succeeds — only the auto-policy changed, not the machinery',
    merge?.losersRemoved === 1 && profileCount(SON) === 0 && profileCount('Arthur') === 1,
    `losersRemoved=${merge?.losersRemoved ?? 0} sonRows=${profileCount(SON)}`,
  );

  // Linked only now, so the same pair has been seen in both states: class-not-auto in the first
  // plan, variant-linked in the second.
  linkVariantPair('Aldric Varnes', VARIANT, 'human');
  // A new plan is needed because the first one was computed before the link existed.
  const linked = planMerges('paren-smoke-2');
  const refusal = refusalClassOf(linked, VARIANT);
  ok(
    '4. ★ AC-3: once linked as a variant, the pair is refused VARIANT-LINKED, not class-not-auto',
    refusal === 'variant-linked',
    `refusal=${refusal ?? '(none)'}`,
  );
  ok(
    '4b. …and it still has NO GroupPlan — the link only ever tightens the refusal, never loosens it',
    !plannedMergeOf(linked, VARIANT),
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'PAREN_ASKS',
  banner: 'PAREN_ASKS smoke — parenthetical suffixes ASK, they are not auto-merged (21-04)',
  closing: CLOSINGS.tally,
};

/**
 * Runs the check inside an empty series, so the plans see only the names seeded here.
 */
export const runParenAsksSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withEmptySeries(() => check(recorder)));
