/*
 * Checks how the declared origin of a text decides what promotion may do with its claims: enter
 * canon, stand as a proposal, or go to a variant. One detective with a canon occupation is
 * created, and the stages then run in sequence over the same series and graph. Twenty drafts leave
 * proposed facts behind, later stages accept those, and further figures and scenes test who wins a
 * conflict. Since each stage changes rows that others read, moving one can change the expected
 * results. The number of failed checks is passed back to the caller.
 */
import { getRawDatabase } from '../../../db/database';
import { listFactsForSubject, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { assembleSupersededFor } from '../../../db/queries/facts/supersededQueries';
import { openRun } from '../../../db/queries/ingestion/ingestionRuns';
import { getCharacterProfile, listCharacterNames } from '../../../db/queries/records/characters/characterProfiles';
import { listVariantLinksFor } from '../../../db/queries/records/characters/characterVariants';
import { getSceneProfile } from '../../../db/queries/timeline/sceneProfiles';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { acceptProposedFact } from '../../../services/ingestion/inference/factAcceptance';
import {
  dispositionForHand,
  nonCanonicalForHand,
  resolveIngestDisposition,
} from '../../../services/ingestion/ingestDisposition';
import { runPromotion } from '../../../services/ingestion/promotion';
import { decideCharacterRoute } from '../../../services/ingestion/promotion/ingestRouting';
import { createCharacter } from '../../../services/records/characters/characters';
import { refusalOf } from '../../kit/failures';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { revealed, withSeriesAndGraph } from '../kit';
import { factOf, seedSource } from './sources';

const DETECTIVE = 'Ambrose Brannock';
const CANON = 'consulting detective';
const QUOTE = `${DETECTIVE} is a barista in this telling`;
const BARISTA = revealed('occupation', QUOTE);

/**
 * Both quotes used as evidence, the barista line and the one about pulling shots, stand word for
 * word in this text. The chapter number keeps the sources distinct in title and content.
 */
const seedChapter = (n: number) =>
  seedSource(`Returning chapter ${n}`, `Chapter ${n}. ${QUOTE}, pulling shots between deductions.\n`, { hand: 'ai' });

/**
 * Matches by prefix, so it also returns the figures with II and III once they have been created.
 * The exact comparison with one name therefore works only in the first stage; the scene check
 * tests for a single key instead.
 */
const namesakes = () => listCharacterNames().filter((name) => name.startsWith(DETECTIVE));
const occupationOf = (name: string) => factOf('character', name, 'occupation');

async function checkReturningDrafts({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // Occupation collides with the value already in the row, while build was never set, so one
  // proposal tests both the conflict and the gap.
  const values = { occupation: 'barista', build: 'aproned and sleepless' };
  for (let n = 1; n <= 20; n += 1) {
    seedChapter(n).propose(
      'character',
      DETECTIVE,
      values,
      BARISTA,
      revealed('build', 'pulling shots between deductions'),
    );
  }
  // Promotion runs once, after all twenty chapters have proposed, so it meets the same two claims
  // twenty times over in a single pass.
  const { routed, proposed } = await runPromotion(graph);
  const links = listVariantLinksFor(DETECTIVE);
  ok(
    '1. ★★ AC-1 — TWENTY documents ingested as hand="ai" produce ONE Brannock and ZERO variants',
    namesakes().join() === DETECTIVE && links.length === 0 && routed.length === 0,
    pairs({ rows: namesakes(), links, routed }),
  );
  const facts = listFactsForSubject('character', DETECTIVE);
  // Twenty chapters with two fields each make forty claims, and they must settle into two facts,
  // one for each field.
  ok(
    '2. AC-2 ★ every fact a proposal wrote is UNBLESSED — in_canon=0 and ratified=0, with its citation',
    facts.length === 2 && facts.every((fact) => !fact.inCanon && !fact.ratified && fact.evidence.length > 0),
    facts,
  );
  const { occupation, build } = getCharacterProfile(DETECTIVE) ?? {};
  ok(
    '3. ★★ AC-3 — the FILLED field kept canon while the EMPTY one was filled: a proposal may add, never replace',
    occupation === CANON && build === values.build,
    pairs({ occupation, build }),
  );
  ok(
    '4. AC-3 ★ the withheld field is NAMED in the summary, never merely counted (19-04)',
    proposed.some(
      (it) =>
        it.subjectRef === DETECTIVE &&
        it.field === 'occupation' &&
        it.canonValue === CANON &&
        it.proposedValue === 'barista',
    ),
    proposed.slice(0, 3),
  );
  // At this point the row and the fact disagree on purpose: the row keeps the canon occupation and
  // the fact says barista. The accepting stage later relies on finding this fact.
  ok(
    '5. AC-3 ★ the CONFLICTING claim is still recorded as a fact — a proposal you cannot see is not a proposal',
    occupationOf(DETECTIVE)?.assertedValue === 'barista',
    facts,
  );
}

async function checkFlaggedDocument({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const { documentId } = seedSource('The Last Swarm', 'Brannock is a beekeeper who forgot every case.\n', {
    nonCanonical: true,
  });
  // No run is given, so the answer can come only from the flag on the document itself.
  const disposition = resolveIngestDisposition({ documentId, runId: null });
  ok(
    '6. ★★ AC-4 — a flagged document with NO run resolves to "variant": pre-27-02 behaviour is reproduced',
    disposition === 'variant',
    disposition,
  );
  // The disposition is passed in as variant for every name, so any difference between the routes
  // comes from whether the bible knows that name.
  const routeOf = (name: string) => decideCharacterRoute(name, documentId, 'variant');
  ok(
    '7. AC-4 ★ and routing still composes the variant key for it (23-06, byte for byte)',
    routeOf(DETECTIVE).kind === 'variant',
    routeOf(DETECTIVE),
  );
  const name = 'Isolde Marrow';
  // Has to be asked before the character is created below. With no base to vary from, the route
  // falls back to the plain name as a canon subject.
  const unknown = routeOf(name);
  ok(
    '7b. ★★ 54-01 — a name NEW to this bible takes the `no-base` escape: canon subject, nothing minted',
    unknown.kind === 'canon' && unknown.why === 'no-base' && unknown.ref === name,
    unknown,
  );
  // The only change between the two questions is this new row, so it alone accounts for the route
  // turning into a variant with a key different from the name.
  await createCharacter(graph, { name, occupation: 'pilot' });
  const known = routeOf(name);
  ok(
    '7c. ★★ 54-01 — THE SAME NAME, once the bible holds it, now DOES mint a variant: the note’s condition, executable',
    known.kind === 'variant' && known.base === name && known.ref !== name,
    known,
  );
}

function checkHands({ ok }: Recorder): void {
  ok(
    '7d. 54-01 AC-2 — an unknown hand THROWS at openRun rather than coercing to "" (and "variant" does not)',
    refusalOf(() => openRun({ id: 'run of an unknown hand', kind: 'ingest', hand: 'notahand' })) !== '',
    'threw=false',
  );
  const hands = ['author', 'ai', 'third_party', 'variant', ''];
  ok(
    '8. ★★ AC-5 — ONLY hand="variant" marks the material someone else\'s WORLD (54-01 moved the yes off "third_party")',
    hands.filter(nonCanonicalForHand).join() === 'variant',
    hands.filter(nonCanonicalForHand),
  );
  // The first entry is an author's text with the second argument set to true, which turns canon
  // into proposal. The other five follow the order of hands, and the undeclared hand yields an
  // empty string, hence the trailing comma in the expected text.
  const dispositions = [dispositionForHand('author', true), ...hands.map((hand) => dispositionForHand(hand))];
  ok(
    '8b. AC-5 ★★ 54-01 — the hands name OUTCOMES: my work → canon · opt-out → proposal · someone else’s WORK (person or AI) → proposal · "variant" → variant',
    dispositions.join() === 'proposal,canon,proposal,proposal,variant,',
    dispositions,
  );
  // With neither a document nor a run there is nothing to read a hand or a flag from, and the
  // result must be canon.
  const undeclared = resolveIngestDisposition({ documentId: null, runId: null });
  ok(
    '9. AC-5 ★ an undeclared import changes NOTHING: disposition "" falls back to the flag (canon here)',
    undeclared === 'canon',
    undeclared,
  );
}

async function checkAccepting({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const accept = async (field: string) =>
    (await acceptProposedFact(graph, factOf('character', DETECTIVE, field)?.id ?? '')).accepted;
  // Written as a function so that every call reads the archive afresh; the counts before and after
  // an acceptance would otherwise be the same list.
  const listArchived = () => assembleSupersededFor('character', DETECTIVE).records;
  const accepted = await accept('occupation');
  // Read straight after the occupation is accepted and before build is. This copy is both the
  // evidence for the first check and the starting count for the gap-fill check.
  const [occupation, archived] = [getCharacterProfile(DETECTIVE)?.occupation, listArchived()];
  ok(
    '10. ★★ AC-6 — accepting applies the value to the ROW and ARCHIVES what it replaced, as a human act',
    accepted &&
      occupation === 'barista' &&
      archived.some((it) => it.field === 'occupation' && it.supersededValue === CANON && it.supersededBy === 'human'),
    pairs({ accepted, occupation, archived }),
  );
  // Fetched again after the acceptance, so the canon, ratified and actor marks are those the
  // acceptance left behind.
  const fact = occupationOf(DETECTIVE);
  ok(
    '11. ★★ ACCEPT_KEEPS_CITATION — an accepted proposal stays `revealed` WITH its quote, and is canon + ratified. The origin/actor disagreement is DELIBERATE (checkpoint decision, 27-02): origin says who PRODUCED the claim, canon_set_by says who AUTHORISED it. Do not "fix" this by relabelling it `authored`.',
    fact?.origin === 'revealed' &&
      fact.inCanon &&
      fact.ratified &&
      fact.canonSetBy === 'human' &&
      fact.evidence.length > 0,
    fact,
  );
  // Operands run from left to right, so build is accepted before the archive is counted again.
  // Promotion had already filled that gap with the proposal's own value, so there is no earlier
  // value to keep.
  ok(
    '12. ★ accepting a GAP-FILL archives nothing — there was no value to supersede',
    (await accept('build')) && listArchived().length === archived.length,
    pairs({ before: archived.length, after: listArchived().length }),
  );
}

/** A figure whose occupation is a canon fact of that origin meets a chapter that says otherwise. */
async function contradict(graph: GraphClient, name: string, origin: 'authored' | 'revealed', chapter: number) {
  const { documentId, propose } = seedChapter(chapter);
  await createCharacter(graph, { name, occupation: CANON });
  const evidence =
    origin === 'revealed' ? [{ documentId, quote: QUOTE, charStart: 11, charEnd: 55, locator: 'chunk' as const }] : [];
  // The fact asserts the same occupation as the new row, so the two agree until the chapter's
  // claim arrives. Both have to be in place before promotion runs, because that is where the
  // conflict is decided.
  upsertFact({
    subjectKind: 'character',
    subjectRef: name,
    field: 'occupation',
    assertedValue: CANON,
    origin,
    confidence: 'high',
    evidence,
  });
  propose('character', name, { occupation: 'barista' }, BARISTA);
  return { ...(await runPromotion(graph)), fact: occupationOf(name) };
}

async function checkWhoHoldsIt({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // Uses a separate figure because the detective's own occupation was changed by the accepting
  // stage. Chapters 21 and 22 carry on from the twenty used earlier, so no source text is
  // repeated.
  const { fact: hers, factsSkipped: skipped } = await contradict(graph, `${DETECTIVE} II`, 'authored', 21);
  const isReported = skipped.some(({ field, reason }) => field === 'occupation' && reason === 'author-held');
  ok(
    '14. ✅ RE-INVERTED BY 27-10 (`hold-live-match`): the pre-existing fact is `authored` and still matches the row, so a proposal may not touch it — value, origin, canon and ratification all STAND, and the claim is reported instead of written. (27-07 pinned this exact case as open, by name.)',
    hers?.assertedValue === CANON && hers.origin === 'authored' && hers.inCanon && hers.ratified && isReported,
    pairs({ fact: hers, skipped }),
  );
  const { fact: models, inheritedCanon: inherited } = await contradict(graph, `${DETECTIVE} III`, 'revealed', 22);
  // Everything matches the previous case except the origin of the existing fact, so the opposite
  // outcome is due to revealed against authored.
  ok(
    "14b. ★★ 27-07's `lower-on-disagree` STILL FIRES where it was meant to — a canon fact the MODEL wrote takes the proposal value and LOSES the blessing (non-canon + unratified)",
    models?.assertedValue === 'barista' && !models.inCanon && !models.ratified,
    models,
  );
  // The first part covers the authored case. For the revealed one, either a report of the
  // inherited field or a fact outside canon is enough, and comparing with false keeps a missing
  // fact from counting as one.
  ok(
    "15. and whatever it does, it must SAY so — 27-10 defends the AUTHOR-held field by NAMING the refusal, and 27-07's path still reports its own outcome. Neither is silent (23-06).",
    isReported && (inherited.some(({ field }) => field === 'occupation') || models?.inCanon === false),
    pairs({ skipped, inherited }),
  );
  // SQLite reports a column default as SQL text, quotes included, so an empty default reads as two
  // single quotes. If the column did not exist, no row would come back and the check would fail.
  const byDefault = getRawDatabase()
    .prepare("SELECT dflt_value FROM pragma_table_info('ingestion_runs') WHERE name = 'disposition'")
    .pluck()
    .get();
  ok(
    '13. AC-8 — ingestion_runs.disposition exists and defaults to "" (the back-compat value)',
    byDefault === "''",
    pairs({ default: byDefault }),
  );
}

async function checkScenes({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const synopsis = 'Brannock tends the hives.';
  // Both sources propose the same scene content, so a difference in the stored participants can
  // come only from whose text it was.
  const scene = { synopsis, setting: 'the apiary', participants: [DETECTIVE] };
  const fanFiction = seedSource('The Hive Detective', `${synopsis}\n`, { hand: 'variant' });
  // Worked out before promotion as the expected key. The scene must arrive at the same one by
  // itself for its participant to match.
  const route = decideCharacterRoute(DETECTIVE, fanFiction.documentId, 'variant');
  fanFiction.propose('scene', 'Hive scene (fan-fic)', scene);
  seedSource('The Apiary Notes', `${synopsis}\n`, { hand: 'author' }).propose('scene', 'Hive scene (canon)', scene);
  await runPromotion(graph);
  // The names follow the order of the two variables, so the first result is the fan-fiction scene
  // and the second the canon one.
  const [got, canon] = ['fan-fic', 'canon'].map((which) => getSceneProfile(`Hive scene (${which})`)?.participants);
  ok(
    '16. ★★ 61-04 — a fan-fic source’s scene names the ROUTED key, the same ref the character adapter chooses',
    route.kind === 'variant' && got?.join() === route.ref,
    pairs({ expected: route, got }),
  );
  // Besides the unchanged participant, the variant key must not have become a character row:
  // naming someone in a scene is not enough to create them.
  ok(
    '17. 61-04 — a CANON source’s scene is unchanged byte for byte, and the scene adapter mints NOTHING',
    canon?.join() === DETECTIVE && !namesakes().includes(route.ref),
    pairs({ canon, names: namesakes() }),
  );
}

/**
 * The detective has to exist with the canon occupation first, since the drafts are meant to
 * collide with it. Accepting needs the facts those drafts leave, and the scenes come last.
 */
async function check(recorder: Recorder, graph: GraphClient): Promise<void> {
  await createCharacter(graph, { name: DETECTIVE, occupation: CANON });
  await checkReturningDrafts(recorder, graph);
  await checkFlaggedDocument(recorder, graph);
  checkHands(recorder);
  await checkAccepting(recorder, graph);
  await checkWhoHoldsIt(recorder, graph);
  await checkScenes(recorder, graph);
}

/** Whose text it was decides whether a reading enters canon, proposes, or goes to a variant. Answers how much failed. */
export async function runDispositionSmoke(): Promise<number> {
  // Filled in by the failed closing while the self-check reports, and left at 0 otherwise. That is
  // why the self-check is awaited before the number is returned.
  let failures = 0;
  const options: SelfCheckOptions = {
    name: 'DISPOSITION_SMOKE',
    banner: 'DISPOSITION smoke — a returning draft proposes against canon and never mints a variant (27-02)',
    closing: {
      passed: ({ count }) =>
        `DISPOSITION_SMOKE_OK ${count} assertions · 20 chapters → 1 Brannock, 0 variants · proposal fills gaps and keeps canon · accept archives as human and KEEPS the citation · 54-01: hands name OUTCOMES and the no-base escape is asserted on both sides`,
      failed({ failed, labels }) {
        failures = failed;
        return `DISPOSITION_SMOKE_FAIL ${failed}: ${labels.join(' | ')}`;
      },
    },
  };
  await selfCheck(options, (recorder) => withSeriesAndGraph((graph) => check(recorder, graph)));
  return failures;
}
