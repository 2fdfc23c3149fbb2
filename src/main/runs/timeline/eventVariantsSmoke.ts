/*
 * Exercises the links between variant events, which tell of one scene in different realities,
 * against an empty series. The events are stored first, and the checks then run in a fixed order
 * over the same rows: linking and grouping, the temporal audit, and last the pruning and deleting
 * that leave links orphaned. Later counts build on earlier links, so adding or removing a link in
 * one check shifts the numbers expected in the next.
 */
import { countEventVariantLinks, listEventVariantLinks } from '../../db/queries/timeline/eventVariants';
import { deleteEvent, getEvent, setParticipants, upsertEvent } from '../../db/queries/timeline/storyEvents';
import { assembleTemporalAudit } from '../../services/audits/temporalAudit';
import { deriveTimeline } from '../../services/timeline/deriveTimeline';
import {
  assembleEventVariantAudit,
  groupEventVariants,
  linkEventVariantPair,
  unlinkEventVariants,
} from '../../services/timeline/eventVariants';
import { type Expectations, expectationsOf } from '../kit/expectations';
import { failureCountCheck } from '../kit/failureCountCheck';
import { withEmptySeries } from '../kit/series';
import { at, who } from '../map/movementFixtures';

/**
 * The prefixes matter twice: the derivation prunes the "derived:" id and leaves the "authored:"
 * one, and "authored:" sorts before "derived:", which makes PARTNER the ref_a of the stored link.
 */
const [DERIVED, PARTNER] = ['derived:scene-verdict', 'authored:verdict-if-she-lived'];
const [E1, E2, E3] = ['authored:e1', 'authored:e2', 'authored:e3'];
const [TRIAL_A, TRIAL_B] = ['authored:trial-reality-a', 'authored:trial-reality-b'];
const PARTNER_TITLE = 'The verdict, if she had lived';
const VERDICT_LINK = { refA: PARTNER, refB: DERIVED, linkedBy: 'human' };

/**
 * The two verdicts share place 10 and the two trials share place 30, so each pair occupies one
 * moment of the story. The chain has places of its own, 20 to 22.
 */
const EVENTS: [id: string, seqIndex: number, title: string][] = [
  [DERIVED, 10, 'The verdict'],
  [PARTNER, 10, PARTNER_TITLE],
  [E1, 20, 'Chain one'],
  [E2, 21, 'Chain two'],
  [E3, 22, 'Chain three'],
  [TRIAL_A, 30, 'The trial'],
  [TRIAL_B, 30, 'The trial (acquitted)'],
];

function checkLinks({ equal, refuses }: Expectations): void {
  const pair = linkEventVariantPair(PARTNER, DERIVED, 'human');
  equal('1  a link stores ONE row, canonical-ordered ref_a < ref_b', listEventVariantLinks(), [VERDICT_LINK]);
  equal('1b the writer RETURNS the canonical pair it wrote', pair, [PARTNER, DERIVED]);
  // The arguments are swapped and the linker differs, so this shows both that the pair is put in
  // order before it is stored and that a repeated link does not overwrite linkedBy.
  linkEventVariantPair(DERIVED, PARTNER, 'tool');
  equal('1c linked again the other way round, it is still one row', countEventVariantLinks(), 1);
  equal('1d …of whoever linked first', listEventVariantLinks()[0]?.linkedBy, 'human');

  refuses('2  an event is no variant of itself', () => linkEventVariantPair(E1, E1, 'human'), 'variant of itself');
  const absent = 'authored:no-such-event';
  refuses('2b a link to a missing event is refused', () => linkEventVariantPair(E1, absent, 'human'), `"${absent}"`);
  equal('2c a refused link writes nothing', countEventVariantLinks(), 1);

  // E1 and E3 are never linked directly. They share a group only because both are linked to E2, so
  // three links make two groups: the chain and the verdict pair.
  linkEventVariantPair(E1, E2, 'human');
  linkEventVariantPair(E2, E3, 'human');
  equal('3  a chain of links is one group', groupEventVariants()[0], [E1, E2, E3]);
  equal('3b there are two groups', groupEventVariants().length, 2);
  // The rest pattern gathers whatever the audit answers besides the orphans, so a count added to
  // the audit has to be added to the expectation too.
  const { orphans, ...counts } = assembleEventVariantAudit();
  equal('4  the audit finds no orphan', orphans, []);
  equal('4b it counts links and groups', counts, { linkCount: 3, groupCount: 2 });
}

function checkTemporalAudit({ equal }: Expectations): void {
  // The same man stands in two places at place 30, which would be a plain contradiction if the two
  // trials were not linked as variants.
  setParticipants(TRIAL_A, [who('Thaddeus Kellow', null), at('The Old Bailey', null)]);
  setParticipants(TRIAL_B, [who('Thaddeus Kellow', null), at('Lomax Street', null)]);
  linkEventVariantPair(TRIAL_A, TRIAL_B, 'human');
  const { findings, counts } = assembleTemporalAudit();
  console.log('\n  The temporal audit over one scene in two realities:');
  console.log(`     findings=${findings.length}  counts=${JSON.stringify(counts)}\n`);
  // An ordinary finding would give undefined here, so the one-element list proves both that there
  // is a single finding and that it is put down to the variants.
  const causes = findings.map(({ crossVariant }) => crossVariant?.cause);
  equal('5  the temporal audit lists the overlap, as one across variants', causes, ['variant-events']);
}

function checkOrphans({ ok, equal }: Expectations): void {
  // No scene profile backs DERIVED, so the derivation has no reason to keep it. The link count
  // stays at 4: the verdict, two in the chain and the trial.
  const { eventsPruned } = deriveTimeline();
  equal('6  a derivation prunes the derived event', [eventsPruned, getEvent(DERIVED)], [1, null]);
  ok('6b its partner stays', getEvent(PARTNER) !== null, 'the prune must never touch a non-"derived:" id');
  equal('6c the link outlives the prune', countEventVariantLinks(), 4);
  equal(
    '7  the audit reports it once, with the missing side and the surviving title',
    assembleEventVariantAudit().orphans,
    [{ ...VERDICT_LINK, missing: 'b', survivingTitle: PARTNER_TITLE }],
  );
  equal('7c its group is still returned', groupEventVariants().at(-1), [PARTNER, DERIVED]);

  // The order of the arguments is again the reverse of the stored one, and one of the two events
  // no longer exists.
  unlinkEventVariants(DERIVED, PARTNER);
  equal('8  an orphaned link can be removed', countEventVariantLinks(), 3);
  // With the verdict link gone, the chain supplies the orphans: E1–E2 has lost both sides, while
  // E2–E3 has lost side a and still has the title of E3. The trial link is whole and stays out of
  // the list.
  for (const id of [E1, E2]) deleteEvent(id);
  const sides = assembleEventVariantAudit().orphans.map(({ missing, survivingTitle }) => [missing, survivingTitle]);
  equal('8b a link without either event has no surviving title', sides, [
    ['both', ''],
    ['a', 'Chain three'],
  ]);
}

const banner = '\nEVENT_VARIANTS — one scene, two realities; and the link outlives a prune (23-01)\n';

export const runEventVariantsSmoke = (): Promise<number> =>
  failureCountCheck({ name: 'EVENT_VARIANTS', banner }, (recorder) =>
    withEmptySeries(() => {
      // The events must exist before anything is linked, since a link to a missing event is
      // refused.
      for (const [id, seqIndex, title] of EVENTS) upsertEvent({ id, seqIndex, title });
      checkLinks(expectationsOf(recorder));
      checkTemporalAudit(expectationsOf(recorder));
      checkOrphans(expectationsOf(recorder));
    }),
  );
