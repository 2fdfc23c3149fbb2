/*
 * Takes one scene through its first mint, a repeated mint and the undo, and checks after each what
 * the database and the returned result hold. The three exported checks build on one database state
 * and need that order: the first stores OWN_WORDS as the reason of NEW_KELLOW, and both later ones
 * expect to find it again. VARIANTS is the outcome that the lists and counts are measured against.
 * The caller hands in a sourcesOf snapshot as `before`, which has to date from before the first
 * mint to prove that the sources stay as they were.
 */
import { convergingFiguresIn } from '../../../../../shared/records/variantGroups';
import type { ConvergenceMint } from '../../../../../shared/types/audits/convergence';
import { listFactsForSubject } from '../../../../db/queries/facts/bibleFacts';
import { getCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { listVariantLinksFor } from '../../../../db/queries/records/variants/entityVariants';
import { getVariantReason, setVariantReason } from '../../../../db/queries/records/variants/variantReasons';
import { getEvent } from '../../../../db/queries/timeline/storyEvents';
import { getMintForEvent, mintConvergence, undoMint } from '../../../../services/audits/convergenceMint';
import { entityRowExists } from '../../../../services/records/variants/variantRecords';
import type { Expectations } from '../../../kit/expectations';
import { countOf } from '../../../kit/verdicts';
import { GHOST, KELLOW, KELLOW_1973, LOMAX, nameAfter, REVOLVER, RUDDLE, state } from './fixture';

/** One scene from its first mint to the undo. */

const NEW_KELLOW = 'Thaddeus Kellow (converged at The trial)';
/**
 * A source name that already has a label keeps it, and the new label follows after a comma within
 * the same parentheses.
 */
const NEW_1973 = 'Thaddeus Kellow (1973 NYC, converged at The trial)';
const NEW_RUDDLE = 'John Ruddle (converged at The trial)';
/**
 * In the order in which a mint must list them, since `minted`, `reused` and the ledger row are
 * compared with this list as a whole. Its length also gives the numbers below: 5 reasons recorded,
 * and 4 rows removed when the undo keeps one.
 */
const VARIANTS = [
  { kind: 'character', ref: NEW_KELLOW, sourceRef: KELLOW },
  { kind: 'character', ref: NEW_1973, sourceRef: KELLOW_1973 },
  { kind: 'character', ref: NEW_RUDDLE, sourceRef: RUDDLE },
  { kind: 'location', ref: '118D Lomax Street (converged at The trial)', sourceRef: LOMAX },
  { kind: 'prop', ref: 'The service revolver (converged at The trial)', sourceRef: REVOLVER },
];
const OWN_WORDS = 'He never got over it.';

const exists = (name: string): boolean => entityRowExists('character', name);

/**
 * Gives two undefined values when no reason is stored, so a missing reason fails a comparison
 * instead of throwing.
 */
function reasonOfKellow(): [reason?: string, recordedBy?: string] {
  const said = getVariantReason('character', NEW_KELLOW);
  return [said?.reason, said?.recordedBy];
}

/** What neither a mint nor its undo may change. */
export const sourcesOf = (trial: string) => ({
  profiles: [KELLOW, RUDDLE].map(getCharacterProfile),
  scene: getEvent(trial),
  facts: listFactsForSubject('character', KELLOW),
});
type Sources = ReturnType<typeof sourcesOf>;

export function checkFirstMint({ ok, equal }: Expectations, mint: ConvergenceMint, before: Sources): void {
  const { sourceEventId, variantEventId, minted, skipped, declined, verdict } = mint;
  equal('1. one act mints three characters, a location and a prop', minted, VARIANTS);
  equal('1b. the scene gets one variant, linked to it', listVariantLinksFor('event', sourceEventId), [variantEventId]);
  // Compared as sets, so the order of the cast doesn't matter, but a source or GHOST left among
  // the new participants would show.
  equal(
    '1c. its cast is the new variants and none of the participants',
    new Set(getEvent(variantEventId)?.participants.map(({ entityRef }) => entityRef)),
    new Set(VARIANTS.map(({ ref }) => ref)),
  );
  // One link each, to the source and nothing else, so NEW_KELLOW and NEW_1973 aren't linked to
  // each other directly.
  equal(
    '1d. each is linked to its own source on its own axis',
    VARIANTS.map(({ kind, ref }) => listVariantLinksFor(kind, ref)),
    VARIANTS.map(({ sourceRef }) => [sourceRef]),
  );
  // Read back by the scene, so that the stored row is compared and not the returned object. The
  // count of 1 needs a ledger that was empty before this mint.
  const ledger = getMintForEvent(sourceEventId);
  equal(
    '1e. one ledger row lists them and the scene',
    [countOf('variant_mints'), ledger?.minted, ledger?.variantEventId, ledger?.label],
    [1, VARIANTS, variantEventId, 'converged at The trial'],
  );
  ok('2. both variants of the figure have a record of their own', exists(NEW_KELLOW) && exists(NEW_1973), minted);
  equal('2c. neither is declined as the namesake of the other', declined, []);
  equal('2d. the one convergence is reported', mint.convergences, [{ figure: KELLOW, members: [KELLOW, KELLOW_1973] }]);
  // Written by hand, so 2e tests the rule apart from the mint: KELLOW alone gives 0, KELLOW with
  // KELLOW_1973 gives 1, and KELLOW with RUDDLE, who is in no group here, gives 0.
  const groups = [{ title: KELLOW, memberRefs: [KELLOW, KELLOW_1973] }];
  equal(
    '2e. only two variants of one figure converge',
    [[KELLOW], [KELLOW, KELLOW_1973], [KELLOW, RUDDLE]].map((present) => convergingFiguresIn(present, groups).length),
    [0, 1, 0],
  );
  equal(
    '3b. a participant without a record is skipped and named',
    skipped.map(({ entityRef, reason }) => [entityRef, reason.includes(`no character named "${GHOST}"`)]),
    [[GHOST, true]],
  );
  ok('3c. nothing is written for her', !exists(nameAfter('The trial', GHOST)));
  ok('4. the original author mints canon from canon', verdict.inCanon && verdict.authorshipDeclared, verdict.why);
  equal(
    '4b. the copied facts are in canon',
    listFactsForSubject('character', NEW_KELLOW).map(({ field, inCanon }) => [field, inCanon]),
    [['occupation', true]],
  );
  equal('5. the participants, their facts and the scene are as they were', sourcesOf(sourceEventId), before);
  const [reason = '', recordedBy] = reasonOfKellow();
  ok('6. a reason names the scene and the others', reason.includes('The trial') && reason.includes(RUDDLE), reason);
  equal('6b. it is recorded by the tool', recordedBy, 'tool');
  // Has to follow 6 and 6b, which read the tool's reason that this replaces. The words then stay
  // stored for 7d, 11g and 11h.
  setVariantReason('character', NEW_KELLOW, OWN_WORDS, 'human');
  equal("6c. the author's own words replace it", reasonOfKellow(), [OWN_WORDS, 'human']);
  equal('6d. every new record has its reason', mint.reasonsRecorded, 5);
}

export function checkSecondMint({ equal }: Expectations, first: ConvergenceMint): void {
  const rows = () => ['character_profiles', 'entity_variants', 'story_events', 'variant_mints'].map(countOf);
  const before = rows();
  // Set before the second mint, so that 7d can test the reason of the scene variant as well as
  // that of a character.
  setVariantReason('event', first.variantEventId, OWN_WORDS, 'human');
  const { mintId, variantEventId, minted, reused } = mintConvergence(first.sourceEventId, {}, 'human');
  equal('7. a second mint adds no record, link, scene or ledger row', rows(), before);
  equal('7b. it is the same act, with the same scene', [mintId, variantEventId], [first.mintId, first.variantEventId]);
  equal('7c. it reuses all and mints none', [reused, minted], [VARIANTS, []]);
  equal(
    "7d. it leaves the author's reasons alone",
    [reasonOfKellow()[0], getVariantReason('event', variantEventId)?.reason],
    [OWN_WORDS, OWN_WORDS],
  );
}

export function checkUndo({ ok, equal, refuses }: Expectations, mint: ConvergenceMint, before: Sources): void {
  const { mintId, sourceEventId, variantEventId } = mint;
  refuses('11. an unknown mint is refused', () => undoMint('no-such-mint-id'), 'no recorded convergence');
  // This one fact, added after the mint, is what makes the undo keep NEW_1973; 11b looks for the
  // count of 1 in the reason given.
  state('character', NEW_1973, 'greatestFear', 'Being ordinary.');
  // Counted just before the undo, for 11c: three characters were minted and one is kept, so 2
  // profiles go. Of all five minted records 4 go, and their links with that of the scene make 5.
  const characters = countOf('character_profiles');
  const { retained, rowsRemoved, linksRemoved, sceneRemoved, graphRebuildRequired } = undoMint(mintId);
  equal(
    '11b. the variant that the author worked on is kept, and named',
    retained.map(({ ref, reason }) => [ref, reason.includes('edited since it was minted (1 fact this')]),
    [[NEW_1973, true]],
  );
  equal(
    '11c. the other four go, with their links and that of the scene',
    [rowsRemoved, linksRemoved, exists(NEW_KELLOW), exists(NEW_1973), characters - countOf('character_profiles')],
    [4, 5, false, true, 2],
  );
  equal(
    '11d. the scene variant and the ledger row go',
    [sceneRemoved, getEvent(variantEventId), getMintForEvent(sourceEventId)],
    [true, null, null],
  );
  ok('11e. it asks for the graph to be rebuilt', graphRebuildRequired);
  equal('11f. the participants and the scene are as they were', sourcesOf(sourceEventId), before);
  equal(
    "11g. the tool's reasons go, and the author's own words stay",
    [getVariantReason('character', NEW_RUDDLE), reasonOfKellow()],
    [null, [OWN_WORDS, 'human']],
  );
  // NEW_KELLOW has no record at this point, only the reason that outlived it. Minting him again
  // must find the author's words and keep them. The scene is left minted when the check ends.
  mintConvergence(sourceEventId, {}, 'human');
  equal(
    "11h. a new mint doesn't write over them",
    [exists(NEW_KELLOW), reasonOfKellow()],
    [true, [OWN_WORDS, 'human']],
  );
}
