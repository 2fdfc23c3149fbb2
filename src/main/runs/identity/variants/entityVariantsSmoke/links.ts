/*
 * Checks that one table can link versions of characters, events, locations and props, and faces of
 * one person, without mixing the kinds. Links are written through query helpers and services, then
 * read back through counts, closed groups, the roll-up and the merge planner. The steps are
 * cumulative: a count expected late includes rows written early, so adding, removing or moving a
 * link shifts the numbers further down. The persona checks must run after the variant checks,
 * since they expect a refusal those links cause.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { closeGroups } from '../../../../../shared/records/variantGroups';
import { tableColumns, tableExists } from '../../../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import * as characterLinks from '../../../../db/queries/records/characters/characterVariants';
import {
  countVariantLinks,
  groupVariants,
  listVariantLinks,
  upsertVariantLink,
} from '../../../../db/queries/records/variants/entityVariants';
import { getVariantReasons, setVariantReason } from '../../../../db/queries/records/variants/variantReasons';
import { countEventVariantLinks, listEventVariantLinksFor } from '../../../../db/queries/timeline/eventVariants';
import { getEvent, upsertEvent } from '../../../../db/queries/timeline/storyEvents';
import { assembleVariantRollUp } from '../../../../services/audits/variantRollUp';
import { planMerges } from '../../../../services/identity/identityPlan';
import {
  linkCharacterVariants,
  linkPersonaPair,
  listCharacterPersonas,
  unlinkPersonaPair,
} from '../../../../services/records/characters/characterVariants';
import { deriveTimeline } from '../../../../services/timeline/deriveTimeline';
import {
  assembleEventVariantAudit,
  groupEventVariants,
  linkEventVariantPair,
} from '../../../../services/timeline/eventVariants';
import { refusalOf } from '../../../kit/failures';
import type { Recorder } from '../../../kit/selfCheck';
import { describeMerge, plannedMergeOf, refusalClassesIn } from '../../planLookups';

/**
 * KELLOWS, STREETS, VERDICTS and COLLIDING are compared as they stand with links or groups read
 * back, so their order is the expected one: the member that sorts first stands first.
 */
const KELLOWS = ['Thaddeus Kellow', 'Thaddeus Kellow (1973 NYC)'] as const;
const CASEYS = ['Casey Vane', 'casey vane'] as const;
const GRETAS = ['Greta Lindahl', 'greta lindahl'] as const;
const STREETS = ['118D Lomax Street', '118D Lomax Street (1973 NYC)'] as const;
const REVOLVERS = ['The service revolver', 'The service revolver (mirror)'] as const;
const VERDICTS = ['authored:verdict-if-she-lived', 'derived:scene-verdict'] as const;
/** The names of two characters, and the ids of two events. */
const COLLIDING = ['evt-17', 'evt-18'] as const;

/**
 * Reduces the roll-up to the member refs of each group of figures. It is assembled anew on each
 * call, so a call after a new link sees that link.
 */
const listFigures = (): string[][] =>
  assembleVariantRollUp().figures.map(({ members }) => members.map(({ ref }) => ref));

function checkTable({ ok }: Recorder): void {
  const columns = tableColumns('entity_variants');
  ok('1. one link table, with a column for the kind', columns.includes('kind'), columns.join());
  const older = ['character_variants', 'event_variants'].filter(tableExists);
  ok('1b. no table of a single kind stands beside it', older.length === 0, older);
}

async function checkCharacterAxis({ ok }: Recorder): Promise<void> {
  const [kellow, nyc] = KELLOWS;
  await linkCharacterVariants(kellow, nyc, 'human');
  // The same pair with its ends swapped and another linker. This must neither add a second row nor
  // turn 'human' into 'tool'.
  await linkCharacterVariants(nyc, kellow, 'tool');
  const links = characterLinks.listVariantLinks();
  ok(
    '2. a pair linked twice is one row, of whoever was first',
    same(links, [{ refA: kellow, refB: nyc, linkedBy: 'human' }]),
    links,
  );
  ok('2b. each name lists the other', same(KELLOWS.map(characterLinks.listVariantLinksFor), [[nyc], [kellow]]));

  // Ada and Cy get no link of their own and meet only through Bea, so two rows have to close into
  // one class of three.
  characterLinks.upsertVariantLink('Ada', 'Bea', 'human');
  characterLinks.upsertVariantLink('Bea', 'Cy', 'human');
  const groups = closeGroups(characterLinks.listVariantLinks());
  ok('2c. a chain of links closes into one class', same(groups, [['Ada', 'Bea', 'Cy'], KELLOWS]), groups);

  characterLinks.deleteVariantLink('Ada', 'Bea');
  // Three links less one leaves two: Bea with Cy, and the Kellow pair.
  const left = characterLinks.countVariantLinks();
  ok(
    '2d. a delete removes that pair alone',
    left === 2 && same(characterLinks.listVariantLinksFor('Cy'), ['Bea']),
    left,
  );
  // Puts the deleted link back. The total of four in check 4 and the group of three in check 8b
  // both count on it.
  characterLinks.upsertVariantLink('Ada', 'Bea', 'human');
}

function checkEventAxis({ ok }: Recorder): void {
  const [authored, derived] = VERDICTS;
  const survivingTitle = 'The verdict, if she had lived';
  upsertEvent({ id: derived, seqIndex: 10, title: 'The verdict' });
  upsertEvent({ id: authored, seqIndex: 10, title: survivingTitle });
  // The derived event is passed first, yet check 3d expects the authored one as refA, so the order
  // of the arguments must not decide the order in the row.
  linkEventVariantPair(derived, authored, 'human');
  ok(
    '3. events are linked in the same table',
    countEventVariantLinks() === 1 && same(listEventVariantLinksFor(authored), [derived]),
  );
  // The derivation removes the event with the derived id but must leave the link row alone. That
  // leaves a link with one end gone, which the audit below has to find.
  const { eventsPruned } = deriveTimeline();
  ok('3b. a derivation prunes the derived one', eventsPruned >= 1 && !getEvent(derived), eventsPruned);
  ok('3c. the link and its partner outlive it', countEventVariantLinks() === 1 && getEvent(authored) !== null);
  const { orphans } = assembleEventVariantAudit();
  // Of the two ends, refB is the pruned event, so the missing side is 'b' and the title comes from
  // the authored event that is left.
  const orphan = { refA: authored, refB: derived, linkedBy: 'human', missing: 'b', survivingTitle };
  ok('3d. the audit reports the orphan', same(orphans, [orphan]), orphans);
}

function checkAxesApart({ ok }: Recorder): void {
  // Both ids already exist as character names, created in checkVariantLinks. Now they are events
  // too, so a query that forgot the kind would find the other axis's row.
  for (const [place, id] of COLLIDING.entries()) upsertEvent({ id, seqIndex: 20 + place, title: 'Colliding scene' });
  characterLinks.upsertVariantLink(...COLLIDING, 'human');
  linkEventVariantPair(...COLLIDING, 'human');
  // Four character links: the Kellow pair, Ada with Bea, Bea with Cy, and the colliding pair. Two
  // event links: the verdicts and the colliding pair.
  const totals = [characterLinks.countVariantLinks(), countEventVariantLinks()];
  ok('4. the same pair on two axes is a row of each', same(totals, [4, 2]), totals);
  const partners = [characterLinks.listVariantLinksFor('evt-17'), listEventVariantLinksFor('evt-17')];
  ok('4b. each axis lists its own partner, once', same(partners, [['evt-18'], ['evt-18']]), partners);
  // The verdicts still form a class although one of the two events has been pruned, because groups
  // are closed from the links.
  ok('4c. no class spans two kinds', same(groupEventVariants(), [VERDICTS, COLLIDING]), groupEventVariants());
  // Compares the functions themselves, not their results: a copy that groups in the same way would
  // fail here.
  ok(
    '5. both stores group with the same function',
    characterLinks.groupVariants === groupVariants && groupVariants === closeGroups,
  );
}

async function checkMergePlanning({ ok }: Recorder): Promise<void> {
  // This plan has to be made before the Casey pair is linked, since check 6c uses it as the state
  // to compare with.
  const plan = planMerges('character');
  ok(
    '6. a linked pair is refused as linked',
    refusalClassesIn(plan).includes('variant-linked'),
    refusalClassesIn(plan),
  );
  ok('6b. …and no merge is planned for it', !plannedMergeOf(plan, ...KELLOWS), plan.groups.map(describeMerge));

  await linkCharacterVariants(...CASEYS, 'human');
  const linked = planMerges('character');
  // Asks both plans the same question: is a merge of the Casey pair proposed? The expected answers
  // are true without the link and false with it.
  const [before, after] = [plan, linked].map((one) => plannedMergeOf(one, ...CASEYS) !== undefined);
  // The demand that 'before' is true gives the check its force. Without it, a pair the planner had
  // no wish to merge would pass as well.
  ok(
    '6c. even a pair that would be merged without asking is refused once it is linked',
    before === true && !after && refusalClassesIn(linked).includes('variant-linked'),
    { proposed: { before, after }, refusals: refusalClassesIn(linked) },
  );
}

function checkOtherKinds({ ok }: Recorder): void {
  upsertVariantLink('location', ...STREETS, 'human');
  upsertVariantLink('prop', ...REVOLVERS, 'human');
  const places = closeGroups(listVariantLinks('location'));
  ok(
    '7. locations and props are linked in the same way',
    countVariantLinks('location') === 1 && countVariantLinks('prop') === 1 && same(places, [STREETS]),
    places,
  );
  // Looks for the location and the prop among the character links by their first names, and takes
  // a kind that got no link at all as the empty case.
  ok(
    '7b. their links show on no other axis',
    !listVariantLinks('character').some(({ refA }) => refA === STREETS[0] || refA === REVOLVERS[0]) &&
      countVariantLinks('secret') === 0,
  );
}

export async function checkVariantLinks(recorder: Recorder): Promise<void> {
  // The profiles come first because the checks link these names as characters. The colliding ids
  // are among them, so that they are characters before they become events.
  for (const name of [...KELLOWS, 'Ada', 'Bea', 'Cy', ...COLLIDING, ...CASEYS]) upsertCharacterProfile({ name });
  checkTable(recorder);
  await checkCharacterAxis(recorder);
  checkEventAxis(recorder);
  checkAxesApart(recorder);
  await checkMergePlanning(recorder);
  checkOtherKinds(recorder);

  const sizes = listFigures().map((members) => members.length);
  // By now there are five character links but four groups, since Ada, Bea and Cy share one. The
  // scenes are the verdicts and the colliding pair.
  const counts = [sizes.length, assembleVariantRollUp().scenes.length];
  recorder.ok('8. the roll-up has a group for each figure and scene', same(counts, [4, 2]), counts);
  // The chain has two links and three members, so a size of 3 shows which of the two is counted.
  recorder.ok('8b. a group counts members, not links', sizes.includes(3), sizes);
}

/** Two faces of one person are linked in the same table, and are no variants. */
export function checkPersonaLinks({ ok }: Recorder): void {
  const [greta, lowerGreta] = GRETAS;
  for (const name of [...GRETAS, 'Vicky']) upsertCharacterProfile({ name });
  // Taken before any persona link is made. Later checks compare with these values, so they hold
  // whatever number of variants the earlier steps left.
  const [variants, figures] = [countVariantLinks('character'), listFigures().length];
  const counts = () => ({ personas: countVariantLinks('persona'), variants: countVariantLinks('character') });

  linkPersonaPair(...GRETAS, 'human');
  ok('9. a persona link is on an axis of its own', same(counts(), { personas: 1, variants }), {
    ...counts(),
    variantsBefore: variants,
  });
  // Vicky is linked to the second spelling alone. The first one reaches her through it, so its
  // list must hold both other faces.
  linkPersonaPair(lowerGreta, 'Vicky', 'human');
  const faces = listCharacterPersonas(greta);
  ok('9b. three faces close into one person', same(faces.toSorted(), ['Vicky', lowerGreta]), faces);
  ok(
    '9c. personas make no group of the roll-up',
    listFigures().length === figures && !listFigures().flat().includes('Vicky'),
    `${figures} → ${listFigures().length}`,
  );

  // The two names differ only in case, just as the Casey pair did, which the planner proposed to
  // merge until it was linked. Here a persona link has to stop the merge.
  const plan = planMerges('character');
  const [proposed, refusals] = [plannedMergeOf(plan, ...GRETAS) !== undefined, refusalClassesIn(plan)];
  ok(
    '9d. two faces are never merged, however alike their names',
    !proposed &&
      plan.refused.some(
        ({ refusalClass, reason }) => refusalClass === 'persona-linked' && reason.includes('two faces'),
      ),
    { proposed, refusals },
  );
  // The 'variant-linked' refusal comes from pairs linked in checkVariantLinks. Run alone, this
  // function would not find it.
  ok(
    '9e. that refusal is a class of its own',
    refusals.includes('variant-linked') && refusals.includes('persona-linked'),
    refusals,
  );

  // refusalOf hands back the text of the refusal, so the wording can be checked as well as the
  // fact that the call was refused.
  const toItself = refusalOf(() => linkPersonaPair(greta, greta, 'human'));
  const toNobody = refusalOf(() => linkPersonaPair(greta, 'Nobody At All', 'human'));
  // The two persona rows written above must still be the only ones, and the messages may not
  // borrow the word 'variant' from the other axis.
  ok(
    '9f. a refused link speaks of personas, and writes nothing',
    toItself.includes('persona of itself') &&
      toNobody.includes('no character named') &&
      toNobody.includes('personas') &&
      !(toItself + toNobody).includes('variant') &&
      counts().personas === 2,
    { toItself, toNobody, ...counts() },
  );

  const sentence = 'a dissociative alter — she does not know she is Greta';
  setVariantReason('persona', 'Vicky', sentence, 'human');
  const stored = getVariantReasons('persona', ['Vicky']).get('Vicky');
  // The same name is looked up under the kind 'character', where no reason was set. A hit would
  // mean that reasons are stored by name alone.
  const hasLeaked = getVariantReasons('character', ['Vicky']).has('Vicky');
  ok(
    '9g. a reason is kept word for word, on its axis alone',
    stored?.reason === sentence && stored.recordedBy === 'human' && !hasLeaked,
    { reason: stored?.reason ?? '(none)', hasLeaked },
  );

  // Cuts the link between the two spellings. The first is left with no face, while Vicky keeps the
  // second, so her list drops from two names to one.
  unlinkPersonaPair(...GRETAS);
  ok(
    '9h. an unlink removes one row and keeps the other face',
    same(counts(), { personas: 1, variants }) &&
      listCharacterPersonas(greta).length === 0 &&
      listCharacterPersonas('Vicky').length === 1,
    { ...counts(), faces: listCharacterPersonas(greta) },
  );
}
