/*
 * Renames props, characters and locations in one seeded series and checks that every row naming
 * the subject follows, that rows of other kinds stay put, and that an undo restores the earlier
 * state. Four kinds share the same name on purpose, so a missing filter on kind shows up at once.
 * The checks run in order on the same data: the prop and character renames are rolled back, while
 * those of the mill and of the second character stay and later steps build on them.
 */
import { isDeepStrictEqual } from 'node:util';
import { getRawDatabase } from '../../../db/database';
import { insertRow } from '../../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { getPropProfile, upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { listVariantLinks, upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { getMintByEvent, listMintedRefs } from '../../../db/queries/records/variants/variantMints';
import { getVariantReason, setVariantReason } from '../../../db/queries/records/variants/variantReasons';
import { applyMerges, rollbackMerges } from '../../../services/identity/identityMerge';
import { planGroup, planMerges } from '../../../services/identity/identityPlan';
import { assembleIdentityQueue } from '../../../services/identity/identityQueue';
import { renameSubject } from '../../../services/identity/rename';
import { CLOSINGS, withList } from '../../kit/closings';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import {
  addCitation,
  addFact,
  addMint,
  addPicture,
  addPin,
  addStamp,
  count,
  countPropReferences,
  danglingCitations,
  isEverywhere,
  isNowhere,
  MINT_EVENT,
  picturesOf,
  searchEntriesOf,
  stampsOf,
} from '../namedRows';

/**
 * `NEW` is free, `COLLIDE` is already taken by a prop, and `TWIN` is the partner in the variant
 * links. `OLD` is the shared name under test.
 */
const [OLD, NEW, TWIN, COLLIDE] = ['Lantern (old)', 'Lantern (bright)', 'Lantern (twin)', 'Lantern'];
const AXES = ['character', 'location', 'prop', 'event'];
const REASONS = {
  prop: 'the lantern as it was before the fire',
  character: 'the person, not the object',
  location: 'the mill while it still stood',
  winner: 'the canonical spelling',
  loser: 'the lowercase duplicate',
};

/** A prop, and beside each of its rows one of a character whose name is the very same. */
function seedLantern(): void {
  // Check 2b compares the stored JSON text literally, so both the tags and their order are fixed
  // here.
  const tags = ['heirloom', 'act-one'];
  upsertPropProfile({ name: OLD, propType: 'light source', description: 'a dented tin lantern', tags });
  // Brings the props to four, the number check 4 expects. "lantern" also forms the case pair with
  // `COLLIDE` that check 12 wants the planner to propose.
  for (const name of [COLLIDE, TWIN, 'lantern']) upsertPropProfile({ name });
  upsertCharacterProfile({ name: OLD, role: 'a person, not an object' });
  // These two facts, and the one citation below, are what `hasAllFacts` counts across all kinds.
  addFact('pf1', 'prop', OLD, 'symbolism', 'the last light');
  addFact('cf1', 'character', OLD, 'fatalFlaw', 'pride');
  addCitation('pe1', 'pf1', 'the lantern guttered');
  addStamp('ep-item', 'item', OLD);
  addStamp('ep-char', 'character', OLD);
  // Writes the same pair of names on all four axes. Only the kind column tells the rows apart, so
  // a rename that ignores it would alter four links instead of one.
  for (const axis of AXES) upsertVariantLink(axis, OLD, TWIN, 'human');
  setVariantReason('prop', OLD, REASONS.prop, 'human');
  setVariantReason('character', OLD, REASONS.character, 'human');
  addPicture('img-p1', 'prop', OLD, 'a.png');
  // With two pictures on the prop, a rename that moved just the first would be caught by check 10.
  addPicture('img-p2', 'prop', OLD, 'b.png');
  addPicture('img-c1', 'character', OLD, 'c.png');
  // Both entries sit in one stored blob under the same name. The rename has to rewrite the prop
  // entry, in both of its fields, and leave the location entry as it is.
  addMint([
    { kind: 'prop', ref: OLD, sourceRef: OLD },
    { kind: 'location', ref: OLD, sourceRef: OLD },
  ]);
  addPin('ev1', 'prop_function', OLD);
  addPin('ev2', 'prop_symbolism', OLD);
}

function seedOtherAxes(): void {
  // Makes four location rows, the second number in check 4. The street pair differs only in case,
  // so without its link the planner would have reason to propose it.
  for (const [name, variant] of [
    ['Old Mill', 'Old Mill (ruined)'],
    ['Tallow Street', 'tallow street'],
  ] as const) {
    insertRow('location_profiles', { name });
    insertRow('location_profiles', { name: variant });
    upsertVariantLink('location', name, variant, 'human');
  }
  setVariantReason('location', 'Old Mill', REASONS.location, 'human');
  for (const name of ['Maren Tolvey', 'Mary Morstan', 'mary morstan']) upsertCharacterProfile({ name });
  addPin('ev1', 'character_secret', 'Maren Tolvey');
  // Both spellings carry a reason, so merging them sets two rows on course for the same key, the
  // case that check 8b exercises.
  setVariantReason('character', 'Mary Morstan', REASONS.winner, 'human');
  setVariantReason('character', 'mary morstan', REASONS.loser, 'human');
}

/**
 * Lists the links of every axis but the given one, in the order of `AXES`. Since no axis is null,
 * passing null returns all four, which serves as a full snapshot.
 */
const linksBeside = (axis: string | null) => AXES.filter((other) => other !== axis).map(listVariantLinks);
/**
 * The two names must be given in stored order, as a swapped pair counts as zero.
 */
const isLinked = (axis: string, refA: string, refB: string): boolean =>
  count('entity_variants WHERE kind = ? AND ref_a = ? AND ref_b = ?', axis, refA, refB) === 1;
const reasonOf = (axis: string, ref: string): string | null => getVariantReason(axis, ref)?.reason ?? null;
/**
 * Counts over whole tables, so it also notices a fact or citation that was lost or duplicated
 * under any name.
 */
const hasAllFacts = (): boolean => count('bible_facts') === 2 && count('bible_fact_evidence') === 1;

/**
 * `otherLinks` must be the snapshot from before the rename. One taken here would be compared with
 * itself.
 */
function checkRenamedRows({ ok }: Recorder, otherLinks: unknown): void {
  const residue = countPropReferences(OLD);
  ok(
    '2. ZERO rows reference the old name across ALL EIGHT tables (asserted BY QUERY, per table)',
    isNowhere(residue),
    `residual = ${JSON.stringify(residue)}`,
  );
  const moved = count(
    'prop_profiles WHERE name = ? AND prop_type = ? AND tags = ?',
    NEW,
    'light source',
    '["heirloom","act-one"]',
  );
  ok(
    '2b. the profile row moved with its columns intact, `tags` JSON included',
    moved === 1 && hasAllFacts() && danglingCitations() === 0,
    getPropProfile(NEW),
  );
  const stamps = [stampsOf('item', NEW), stampsOf('item', OLD), stampsOf('character', OLD)];
  ok(
    "3. ★ the entity_kind='item' participant FOLLOWED, and the byte-identical 'character' one is UNTOUCHED",
    stamps.join() === '1,0,1',
    stamps,
  );
  ok(
    "6. ★ only the kind='prop' variant rows moved — character / location / event are BYTE-IDENTICAL",
    isDeepStrictEqual(linksBeside('prop'), otherLinks) && isLinked('prop', NEW, TWIN),
    linksBeside('prop'),
  );
  // Minted refs are keyed by kind and name, so the new key must be present and the old one gone.
  // The entry has to stay outside the canon: a rename is not an approval.
  const [minted, mintedRefs] = [getMintByEvent(MINT_EVENT)?.minted, listMintedRefs()];
  ok(
    '9. ★ minted_json.ref AND .sourceRef rewritten; the variant is STILL minted and STILL non-canon; a DIFFERENT kind in the same blob is untouched',
    isDeepStrictEqual(minted, [
      { kind: 'prop', ref: NEW, sourceRef: NEW },
      { kind: 'location', ref: OLD, sourceRef: OLD },
    ]) &&
      mintedRefs.get(`prop:${NEW}`)?.inCanon === false &&
      !mintedRefs.has(`prop:${OLD}`),
    minted,
  );
  const pictures = [picturesOf('prop', NEW), picturesOf('prop', OLD), picturesOf('character', OLD)];
  ok(
    '10. ★ the renamed prop kept BOTH its entity_images rows, and the same-named character kept hers',
    pictures.join() === '2,0,1',
    pictures,
  );
}

function checkPropRename(recorder: Recorder): void {
  const { ok } = recorder;
  const baseline = countPropReferences(OLD);
  // Queries again on each call, so the same test serves after the refused rename and after the
  // undo.
  const isAsAtFirst = () => isDeepStrictEqual(countPropReferences(OLD), baseline);
  ok(
    '1. BASELINE: the old name genuinely holds references in EACH of the eight tables of F1 (+25-08)',
    isEverywhere(baseline),
    baseline,
  );
  console.log(`     baseline = ${JSON.stringify(baseline)}`);

  // Tried before the real rename, while the old name still holds all its rows. Totals of 4 props
  // and 4 locations show that the refused call left no stray profile in either table.
  const refusal = refusalOf(() => renameSubject('prop', OLD, COLLIDE));
  const rows = [count('prop_profiles'), count('location_profiles')];
  ok(
    '4. renaming onto an existing prop THROWS, and mints no seed row in prop_profiles OR location_profiles',
    refusal !== '' && isAsAtFirst() && rows.join() === '4,4',
    { refusal, rows },
  );

  // Captured before the rename, so that `checkRenamedRows` has an untouched state to compare with.
  const otherLinks = linksBeside('prop');
  const { runId } = renameSubject('prop', OLD, NEW);
  checkRenamedRows(recorder, otherLinks);
  ok(
    "13. identity_merges records subject_kind='prop' for this rename",
    count("identity_merges WHERE run_id = ? AND subject_kind = 'prop' AND losing_ref = ?", runId, OLD) === 1,
    getRawDatabase().prepare('SELECT run_id, subject_kind, losing_ref, canonical_ref FROM identity_merges').all(),
  );

  // Passing the old name as well as the run id undoes that one decision. Later checks rely on it,
  // since they look for the prop and its reason under the old name.
  rollbackMerges(runId, OLD);
  // Expects 0 entries for the new name and 1 for the old, so a search row left behind or lost by
  // the undo is caught.
  const indexed = [NEW, OLD].map((name) => searchEntriesOf('prop_profile', name));
  ok(
    '5. ★ the per-decision undo restores the pre-state EXACTLY — every one of the eight back, no orphan profile row, and the FTS row followed both ways',
    isAsAtFirst() && !getPropProfile(NEW) && indexed.join() === '0,1' && hasAllFacts(),
    { baseline, restored: countPropReferences(OLD), indexed },
  );
}

function checkOtherAxes({ ok }: Recorder): void {
  // Two snapshots for two questions: `expected` leaves out characters and must not change during
  // the rename, while `all` includes them and must match again after the undo.
  const [all, expected] = [linksBeside(null), linksBeside('character')];
  const { runId } = renameSubject('character', OLD, 'Lantern (person)');
  const seen = linksBeside('character');
  const undoTHREW = refusalOf(() => rollbackMerges(runId, OLD));
  ok(
    '6b. ★ a CHARACTER rename does NOT bleed across the axes, and its undo restores every axis exactly',
    isDeepStrictEqual(seen, expected) && undoTHREW === '' && isDeepStrictEqual(linksBeside(null), all),
    { seen, expected, undoTHREW },
  );

  // Not rolled back, so check 8 can read the mill's reason under its new name. The link pair comes
  // back in swapped order, because "The Old Mill" sorts after "Old Mill (ruined)" where "Old Mill"
  // sorted before it.
  renameSubject('location', 'Old Mill', 'The Old Mill');
  ok(
    '7. ★ a LOCATION rename re-homes its own variant link — the half 24-01 left open since it made entity_variants kind-keyed',
    count("entity_variants WHERE kind = 'location' AND 'Old Mill' IN (ref_a, ref_b)") === 0 &&
      isLinked('location', 'Old Mill (ruined)', 'The Old Mill'),
    listVariantLinks('location'),
  );

  // The pair must appear among the refusals and also be absent from the groups, as being listed in
  // both would still let it merge.
  const { groups, refused } = planMerges('probe');
  const street = refused.find(({ members }) => members.join() === 'Tallow Street,tallow street');
  ok(
    "7b. ★ a linked LOCATION pair is REFUSED 'variant-linked' by the planner, exactly as a character pair is",
    street?.subjectKind === 'location' &&
      street.refusalClass === 'variant-linked' &&
      !groups.some(({ losingRefs }) => losingRefs.includes('tallow street')),
    street,
  );
}

function checkReasons({ ok }: Recorder): void {
  setVariantReason('prop', COLLIDE, 'the one that stayed lit', 'human');
  // The prop and the character were renamed and rolled back, so their reasons must be under the
  // old name again. The location kept its new name, and its reason must be found there.
  const followed = [reasonOf('prop', OLD), reasonOf('location', 'The Old Mill'), reasonOf('character', OLD)];
  ok(
    '8. the reason follows a rename on every axis it was registered for',
    isDeepStrictEqual(followed, [REASONS.prop, REASONS.location, REASONS.character]),
    followed,
  );

  const runId = 'merge-reason-collapse';
  // A function rather than a value, because the reasons are read once while merged and again after
  // the rollback.
  const reasons = () => ['Mary Morstan', 'mary morstan'].map((name) => reasonOf('character', name));
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'case-variant',
    canonicalRef: 'Mary Morstan',
    losingRefs: ['mary morstan'],
    rule: 'gate:reason-collapse',
  });
  // Applies a hand-built plan with one group, so no other mergeable pair in the series is touched,
  // and the fixed run id lets the rollback name it.
  applyMerges({ runId, groups: [group] }, 'human');
  // Must be read before the rollback. The winner keeps its own reason and the loser's reads null,
  // where moving it over would have clashed with the winner's row.
  const merged = reasons();
  rollbackMerges(runId);
  ok(
    "8b. ★ on a MERGE the loser's reason row COLLAPSES rather than PK-violating — and rollback restores it",
    isDeepStrictEqual(merged, [REASONS.winner, null]) && isDeepStrictEqual(reasons(), [REASONS.winner, REASONS.loser]),
    { merged, undone: reasons() },
  );
}

function checkPinsAndQueue({ ok }: Recorder): void {
  // The pin seeded on this character is the one row with that kind, so a count of 1 under the new
  // name and 0 under the old shows that it moved and was not copied.
  renameSubject('character', 'Maren Tolvey', 'Irene Norton');
  ok(
    "11. ★ a 'character_secret' gather attachment FOLLOWS a character rename (silently detached since 20-12)",
    count("event_annotations WHERE kind = 'character_secret' AND ref = 'Irene Norton'") === 1 &&
      count("event_annotations WHERE ref = 'Maren Tolvey'") === 0,
    getRawDatabase().prepare('SELECT event_id, kind, ref FROM event_annotations ORDER BY ref').all(),
  );

  // The names are sorted because the canonical spelling may be either one. The queue text below is
  // left unsorted and relies on the queue's own member order.
  const planned = planMerges('probe2').groups.map(
    ({ subjectKind, canonicalRef, losingRefs }) => `${subjectKind}:${[canonicalRef, ...losingRefs].sort()}`,
  );
  const pending = assembleIdentityQueue().pending.map(
    ({ subjectKind, members }) => `${subjectKind}:${members.map(({ name }) => name)}`,
  );
  // Finding both rows still in the table shows that planning and queueing propose the merge
  // without carrying it out.
  ok(
    '12. ★ props ARE in the identity queue and the planner proposes the case-variant pair (25-05 inverted this)',
    planned.includes('prop:Lantern,lantern') &&
      pending.includes('prop:Lantern,lantern') &&
      pending.some((group) => group.startsWith('character:')) &&
      count("prop_profiles WHERE name IN ('Lantern', 'lantern')") === 2,
    { planned, pending },
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'PROP_RENAME',
  banner: "PROP_RENAME smoke — the prop rename, and 24-01's live SITES gap (25-04)",
  closing: {
    ...CLOSINGS.failureList,
    // The total is written by hand and equals the number of `ok` calls in this gate, so it has to
    // change when a check is added or removed. Only the failure text is replaced; the other
    // closings come from the shared set.
    failed: ({ name, failed, labels }) => withList(`\n${name}_FAILED ${failed} of 17`, labels),
  },
};

export const runPropRenameSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() => {
      // Both seeds must come before any check, since the totals in check 4 include the locations.
      // The check functions then depend on this order, because later ones read names that earlier
      // renames left behind.
      seedLantern();
      seedOtherAxes();
      checkPropRename(recorder);
      checkOtherAxes(recorder);
      checkReasons(recorder);
      checkPinsAndQueue(recorder);
    }),
  );
