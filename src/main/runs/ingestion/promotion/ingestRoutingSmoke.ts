/*
 * Promotes a canon source and then a non-canonical one about the same detective, and checks that
 * the second lands on a variant while the first record stays untouched. The checks share one
 * database and build on each other: the canon wave makes the figure, the routed wave makes its
 * variant, and the roll-up at the end needs both. The collision step adds a further variant-style
 * name, so the count of variants has to be taken before it. Labels are tested first, without a
 * series or graph.
 */
import { isDeepStrictEqual } from 'node:util';
import { isHiddenInReality } from '../../../../shared/records/variantGroups';
import { composeVariantKey, variantLabelOf } from '../../../../shared/records/variantNames';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { rowsOf } from '../../../db/queries/identity/tableRows';
import { listCharacterNames, upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { listVariantLinksFor } from '../../../db/queries/records/characters/characterVariants';
import { assembleVariantRollUp } from '../../../services/audits/variantRollUp';
import type { GraphClient } from '../../../services/graph/GraphClient';
import {
  INGEST_LABEL_MAX,
  ingestVariantLabel,
  resolveIngestDisposition,
} from '../../../services/ingestion/ingestDisposition';
import { runPromotion } from '../../../services/ingestion/promotion';
import { decideCharacterRoute } from '../../../services/ingestion/promotion/ingestRouting';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { inferred, revealed, withSeriesAndGraph } from '../kit';
import { factOf, type Source, seedSource } from './sources';

const DETECTIVE = 'Ambrose Brannock';
const STREET = 'Quill Lane';
const COURIER = 'Nell Harrow';
/**
 * The double space and the parentheses are deliberate. Dropping the parentheses and collapsing the
 * spaces gives LABEL, and putting LABEL in parentheses after the detective's name gives VARIANT,
 * so the three constants must change together.
 */
const TITLE = 'The Glass  Orchard (1911)';
const LABEL = 'The Glass Orchard 1911';
const VARIANT = 'Ambrose Brannock (The Glass Orchard 1911)';
const QUIET = 'a quiet thoroughfare of soot-dark brick';
const NEON = 'a neon arcade of noodle bars';

/**
 * The passages handed to revealed() in the canon and routed waves occur word for word in these two
 * texts, so an edit here needs the same edit there.
 */
const CANON_TEXT = `${DETECTIVE} is a consulting detective, the only unofficial one in the world.\n${STREET} is ${QUIET}, respectable and unremarkable.\n`;
const FAN_TEXT = `This Brannock is a barista in modern Seattle who solves crimes between orders.\n${STREET} is ${NEON} in this telling, loud at every hour.\n`;

const FLAGGED = { nonCanonical: true };

/** Every column, the time of the last change included. */
const rowText = (name: string): string => JSON.stringify(rowsOf('character_profiles', { name }));
const factsOf = (name: string) => listFactsForSubject('character', name);
/**
 * The length test comes first because every() is true for an empty list: a character with no facts
 * must not pass as one whose facts are all non-canon.
 */
const isAllOutOfCanon = (name: string): boolean =>
  factsOf(name).length > 0 && factsOf(name).every(({ inCanon }) => !inCanon);
/**
 * Asks for the decision alone, without promoting, which lets the routes be compared before the
 * non-canonical source has written anything.
 */
const routeFor = (name: string, { documentId }: Source) =>
  decideCharacterRoute(name, documentId, resolveIngestDisposition({ documentId, runId: null }));

function checkLabels({ ok }: Recorder): void {
  const label = ingestVariantLabel(TITLE, 'doc-abcdef12');
  ok(
    '1. AC-3 ★ the label strips parentheses and collapses whitespace (variantLabelOf parses ONE flat suffix)',
    label === LABEL,
    `got "${label}"`,
  );
  // The expected text is 40 characters long and stops inside the word "Well". It is written out by
  // hand, so a change to the cap needs a new literal here.
  const cut = ingestVariantLabel('A Very Long Pastiche Title That Runs Well Past The Cap And Keeps Going', 'doc-1');
  ok(
    `1b. the label is capped at ${INGEST_LABEL_MAX} and stays trimmed`,
    cut === 'A Very Long Pastiche Title That Runs Wel',
    `"${cut}"`,
  );
  // Both titles reduce to nothing once parentheses and spaces are gone. The label then falls back
  // to "source " plus the first eight characters of the document id: doc-abcdef12 gives "source
  // doc-abcd".
  const untitled = ['  ()  ', ''].map((title) => ingestVariantLabel(title, 'doc-abcdef12'));
  ok(
    '1c. ★ a titleless source still gets a STABLE label (no clock, no counter — 23-06 Finding 3)',
    untitled.every((each) => each === 'source doc-abcd'),
    untitled,
  );
  // Takes the label through composing and parsing again. A parenthesis left inside the label could
  // end the suffix early, which is why the stripping above matters.
  const badge = variantLabelOf(composeVariantKey(DETECTIVE, label));
  ok(
    '1d. ★ the composed key ROUND-TRIPS through variantLabelOf — the badge 23-03 draws is readable',
    badge === LABEL,
    `badge reads "${badge}"`,
  );
}

/**
 * Sets the baseline that the routed wave is compared with. The non-canonical source has been
 * seeded but has proposed nothing yet, so this promotion handles two candidates, the detective and
 * the street.
 */
async function checkCanonSource({ ok }: Recorder, graph: GraphClient, fanFiction: Source): Promise<PromotionSummary> {
  const canon = seedSource('The Casebook', CANON_TEXT);
  canon.propose(
    'character',
    DETECTIVE,
    { occupation: 'consulting detective' },
    revealed('occupation', 'consulting detective'),
  );
  canon.propose('location', STREET, { description: QUIET }, revealed('description', QUIET));
  const summary = await runPromotion(graph);
  const { promoted, errors, routed, inheritedCanon } = summary;
  // Flattening the four lists into one lets a single length test show that each of them is empty.
  ok(
    '2. AC-2 ★ a CANON source is unchanged: promoted, NOTHING routed, NOTHING flagged as inherited canon',
    promoted === 2 && [errors, routed, inheritedCanon, listVariantLinksFor(DETECTIVE)].flat().length === 0,
    summary,
  );
  // Asked after the promotion because the second route depends on the detective existing. The
  // courier is still unknown here, and no variant has been written, hence the expected exists of
  // false.
  const [own, other, unknown] = [
    routeFor(DETECTIVE, canon),
    routeFor(DETECTIVE, fanFiction),
    routeFor(COURIER, fanFiction),
  ];
  ok('2b. the ROUTE decision: a canon document routes to the subject itself', own.kind === 'canon', own);
  ok(
    '2c. ★ a NON-CANONICAL document over an existing figure routes to the composed variant key',
    other.kind === 'variant' && other.ref === VARIANT && !other.exists,
    other,
  );
  ok(
    '2d. ★ AC-5 (decision half) — a non-canonical document naming an UNKNOWN character routes to the BARE name, because a variant of nobody would refuse and promote nothing',
    unknown.kind === 'canon',
    unknown,
  );
  return summary;
}

async function checkRouted(
  { ok }: Recorder,
  graph: GraphClient,
  { documentId, propose }: Source,
): Promise<PromotionSummary> {
  // Both snapshots must be taken before the proposal is promoted, since 3b and 3c compare the
  // stored row and fact with them.
  const [rowBefore, was] = [rowText(DETECTIVE), factOf('character', DETECTIVE, 'occupation')];
  propose('character', DETECTIVE, { occupation: 'barista' }, revealed('occupation', 'a barista in modern Seattle'));
  propose('location', STREET, { description: NEON }, revealed('description', NEON));
  const summary = await runPromotion(graph);
  const { errors, routed } = summary;
  const links = listVariantLinksFor(VARIANT);
  // The asserted value is the payload's "barista", not the longer quoted passage that supports it.
  ok(
    '3. AC-1 ★★ THE ROUTE LANDED: the variant row exists, is variant-LINKED to the canon figure, and holds the fan-fic facts NON-CANON',
    errors.length === 0 &&
      listCharacterNames().includes(VARIANT) &&
      links.includes(DETECTIVE) &&
      isAllOutOfCanon(VARIANT) &&
      factOf('character', VARIANT, 'occupation')?.assertedValue === 'barista',
    pairs({ links, facts: factsOf(VARIANT), errors }),
  );
  ok(
    '3b. AC-1 ★★ THE NEGATIVE: the canon character ROW is byte-identical — no columns replaced, so 22-01 has nothing to archive (its doors are human-gated and would not have fired)',
    rowText(DETECTIVE) === rowBefore,
    pairs({ before: rowBefore, after: rowText(DETECTIVE) }),
  );
  // Two missing facts would compare as equal, so the flag and the evidence are tested too: the
  // fact has to be there, still canon and still cited.
  const now = factOf('character', DETECTIVE, 'occupation');
  ok(
    '3c. AC-1 ★★ THE NEGATIVE THAT MATTERS MOST: the canon FACT keeps its value, its citations AND its canon flag (before 23-06 the value was replaced, the citations repointed, and in_canon stayed 1)',
    isDeepStrictEqual(now, was) && !!now?.inCanon && now.evidence.length > 0,
    pairs({ now, was }),
  );
  // Shared by both promotions of this document. Only the reused flag differs, false when the
  // variant is made and true when it is found again.
  const routing = { base: DETECTIVE, variantKey: VARIANT, label: LABEL, documentId };
  ok(
    '3d. the summary NAMES what it routed (19-04: assert WHICH, never merely how many)',
    isDeepStrictEqual(routed, [{ ...routing, reused: false }]),
    routed,
  );

  // A different field from the same document. With the occupation from the first run the variant
  // should hold two facts, which shows that the second run adds to it and does not start another.
  propose(
    'character',
    DETECTIVE,
    { coreMotivation: 'to make rent' },
    inferred('coreMotivation', 'From how the pastiche frames him.'),
  );
  const again = await runPromotion(graph);
  // Matches on the name and the opening parenthesis, so a second variant would be caught whatever
  // its label. Joining two names puts a comma between them, which cannot equal VARIANT. This has
  // to run before the collision check, which adds a row with the same prefix.
  const variantRows = listCharacterNames().filter((name) => name.startsWith(`${DETECTIVE} (`));
  ok(
    '4. AC-3 ★ IDEMPOTENT: promoting the same document again REUSES the variant — one row, one link, and the facts upserted in place (23-06 Finding 3: promotion re-runs are free)',
    again.errors.length === 0 &&
      isDeepStrictEqual(again.routed, [{ ...routing, reused: true }]) &&
      listVariantLinksFor(VARIANT).length === 1 &&
      factsOf(VARIANT).length === 2,
    again,
  );
  ok(
    '4b. ★ D3-UNIQUE: a re-promotion of the same document NEVER mints a second variant of the figure',
    variantRows.join() === VARIANT,
    pairs({ variantRows }),
  );
  return summary;
}

/**
 * Occupies the variant's name in advance with a character that has no link to the detective. The
 * source title yields the same key, so the route leads to a row that belongs to someone else and
 * promotion has to refuse.
 */
async function checkCollision({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const text = 'Brannock here is a retired beekeeper who has forgotten every case he ever solved.\n';
  const stranger = composeVariantKey(DETECTIVE, 'Collision Notes');
  upsertCharacterProfile({ name: stranger });
  // Taken after the stranger's row is written and before promotion, so any later difference would
  // come from the promotion itself.
  const [detectiveBefore, strangerBefore] = [DETECTIVE, stranger].map(rowText);
  seedSource('Collision Notes', text, FLAGGED).propose(
    'character',
    DETECTIVE,
    { occupation: 'retired beekeeper' },
    revealed('occupation', 'a retired beekeeper'),
  );
  const { promoted, declined } = await runPromotion(graph);
  const [refusal] = declined;
  // The refusal is labelled with the detective, the candidate's own name, while the detail has to
  // name the stranger whose row stands in the way.
  ok(
    '5. AC-4 ★ DECLINED with the TRUE reason: the candidate is refused, named as a variant-collision, and the canon figure is untouched',
    promoted === 0 &&
      declined.length === 1 &&
      refusal?.reason === 'variant-collision' &&
      refusal.label === DETECTIVE &&
      !!refusal.detail?.includes(stranger) &&
      rowText(DETECTIVE) === detectiveBefore,
    pairs({ promoted, declined }),
  );
  ok(
    '5b. ★ D2-UNIQUE: the unlinked stranger holds NO facts and their row is byte-identical',
    rowText(stranger) === strangerBefore && factsOf(stranger).length === 0,
    pairs({ strangerFacts: factsOf(stranger).length, row: rowText(stranger) }),
  );
}

/**
 * Carries the decision tested in 2d through a real promotion. There is no figure to be a variant
 * of, so the bare name is used, but the facts still have to be non-canon.
 */
async function checkFirstContact({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const quote = 'a courier who has never once been paid on time';
  seedSource('First contact', `${COURIER} is ${quote}.\n`, FLAGGED).propose(
    'character',
    COURIER,
    { occupation: 'courier' },
    revealed('occupation', quote),
  );
  const { promoted, errors, routed } = await runPromotion(graph);
  ok(
    '6. AC-5 ★ a character the bible has never seen is created under the BARE name — no variant, no refusal — and its facts land non-canon on INSERT',
    promoted === 1 &&
      [errors, routed, listVariantLinksFor(COURIER)].flat().length === 0 &&
      listCharacterNames().includes(COURIER) &&
      isAllOutOfCanon(COURIER),
    pairs({ promoted, routed, facts: factsOf(COURIER), errors }),
  );
}

function checkRollUp({ ok }: Recorder): void {
  const { figures } = assembleVariantRollUp();
  // Looks the figure up by the variant's key and label together, so a member listed under the
  // right key with a wrong label is not accepted.
  const figure = figures.find(({ members }) => members.some(({ ref, label }) => ref === VARIANT && label === LABEL));
  // Gives false when no figure was found, so a missing figure fails the assertion instead of
  // throwing. The choice is keyed by the figure and names the member to show.
  const hides = (ref: string, chosen: string) => !!figure && isHiddenInReality(ref, figures, { [figure.key]: chosen });
  // Tried both ways round: choosing the detective must hide the variant, and choosing the variant
  // must hide the detective.
  const [hidesVariant, hidesCanon] = [hides(VARIANT, DETECTIVE), hides(DETECTIVE, VARIANT)];
  ok(
    '8. AC-7 ★ the roll-up reports TWO members for the figure, and the reality filter can put EITHER on screen — the ingest door now feeds the surfaces 23-03/23-05 built',
    figure?.members.length === 2 && hidesVariant && hidesCanon,
    pairs({ figure, hidesVariant, hidesCanon }),
  );
}

async function check(recorder: Recorder, graph: GraphClient): Promise<string> {
  const { ok } = recorder;
  // Seeded ahead of the canon source because the route checks there need its document id. Its
  // proposals come later, in checkRouted.
  const fanFiction = seedSource(TITLE, FAN_TEXT, FLAGGED);
  const canon = await checkCanonSource(recorder, graph, fanFiction);
  const { inheritedCanon: inherited } = await checkRouted(recorder, graph, fanFiction);
  await checkCollision(recorder, graph);
  await checkFirstContact(recorder, graph);
  // Read after all the promotions. The routed wave was the last to propose this street, so its
  // text should be the value that stands.
  const street = factOf('location', STREET, 'description');
  ok(
    '7. AC-6 ★ CLOSED BY 27-07: a location still has no variant axis, so the fan-fic value replaces the canon fact — but it NO LONGER inherits its blessing. Lands non-canon, so nothing is reported as inherited because nothing was.',
    inherited.length === 0 && street?.assertedValue === NEON && !street.inCanon,
    pairs({ inherited, street }),
  );
  // Uses the summary kept from the first promotion, since each run returns its own.
  ok(
    '7b. ★ the CONTROL, still meaningful: the canon wave ALSO reports an empty inheritedCanon — a canon source never triggers the counter, whatever the non-canonical one now does',
    canon.inheritedCanon.length === 0,
    canon.inheritedCanon,
  );
  const named = inherited.map(({ subjectKind, subjectRef, field }) => `${subjectKind}:${subjectRef}.${field}`);
  console.log(`  📊 inheritedCanon (no variant axis to route to): ${inherited.length} — ${named.join(', ')}`);
  checkRollUp(recorder);
  // The routed and declined counts are fixed text that rests on assertions 3d and 5; only the
  // inherited count is worked out.
  return `INGEST_ROUTING_OK PASS failures=0 (routed=1 declined=1 inheritedCanon=${inherited.length})`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'INGEST_ROUTING',
  banner: 'INGEST_ROUTING smoke — a non-canonical source writes to a VARIANT, not onto canon (23-06)',
  closing: CLOSINGS.ownLine,
};

/** What another world's text says of a character goes onto one variant, and the character stays as it was. */
export const runIngestRoutingSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => {
    // Needs no stored data, so it runs before the series and graph are set up.
    checkLabels(recorder);
    return withSeriesAndGraph((graph) => check(recorder, graph));
  });
