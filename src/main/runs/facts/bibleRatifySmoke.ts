/*
 * Takes three facts about one character through ratifying, a person's save, a tool's save and the
 * resolving of their citations, then adds up what is left. Each check builds on the database as
 * the one before left it, so the order is fixed: the person's save makes occupation authored,
 * checkContext turns it back into a cited fact, and the document is overwritten only after the
 * checks that read it. The saves return nothing that is used here, so their effect is read back
 * through viewNow and factNow.
 */
import { sliceByCodepoint } from '../../../shared/common/codePoints';
import type { BibleFact, BibleFactsView } from '../../../shared/types/facts/facts';
import { getDatabase, schema } from '../../db/database';
import {
  countEvidence,
  countFacts,
  type FactInput,
  setFactRatified,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { getCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { assembleBibleFacts } from '../../services/facts/bibleFacts';
import { resolveEvidenceContext } from '../../services/facts/evidenceContext';
import type { GraphClient } from '../../services/graph/GraphClient';
import { createCharacter, updateCharacter } from '../../services/records/characters/characterGraph';
import { type CitedText, storeText } from '../kit/citedText';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** What a person vouches for, what her save makes of the facts, and what a reader sees behind a citation. */

const MARA = 'Mara';
/**
 * Serves as the value of occupation and, built into DOC_TEXT, as the passage that citations point
 * to.
 */
const Q_OCCUPATION = 'a courier of the Hollow Reach';
const OCCUPATION_V2 = 'a smuggler, and always was';
const FLAW_V1 = 'mistakes endurance for courage';
const FLAW_V2 = 'a reckless disregard for her own safety';
const MOTIVE_V1 = 'to be trusted with what no one else will carry';
const BUILD_V1 = 'wiry';
const TITLE = 'The Courier of Hollow Reach';
const DOC_TEXT = `Chapter One

Mara had crossed the pass eleven times before anybody
called her ${Q_OCCUPATION}.

On the twelfth crossing she carried a letter that was not sealed.
`;
/**
 * Lacks the quote altogether, so neither the old offsets nor a search for the words can find it.
 */
const DRIFTED_TEXT = 'Chapter One\n\nNothing of what stood here is left now.';

const write = (
  field: string,
  assertedValue: string,
  how: Omit<FactInput, 'subjectKind' | 'subjectRef' | 'field' | 'assertedValue'>,
) => upsertFact({ subjectKind: 'character', subjectRef: MARA, field, assertedValue, ...how });

const viewNow = (): BibleFactsView => assembleBibleFacts('character', MARA);
const factNow = (field: string): BibleFact | undefined => viewNow().facts.find((fact) => fact.field === field);

/**
 * The occupation fact is not handed back, since later checks look it up by field. The chunk
 * citation of fatalFlaw waits for check 7.
 */
function writeFacts(text: CitedText): { inferred: BibleFact; untouched: BibleFact } {
  write('occupation', Q_OCCUPATION, { origin: 'revealed', confidence: 'high', evidence: [text.cite(Q_OCCUPATION)] });
  return {
    inferred: write('fatalFlaw', FLAW_V1, {
      origin: 'inferred',
      confidence: 'medium',
      reasoning: 'She walks on a broken ankle and calls it nothing.',
      evidence: [text.cite(Q_OCCUPATION, 'chunk')],
    }),
    untouched: write('coreMotivation', MOTIVE_V1, {
      origin: 'inferred',
      confidence: 'low',
      reasoning: 'She asks for the letters that others refuse.',
    }),
  };
}

function checkRatification({ ok }: Recorder, inferred: BibleFact): void {
  const claimOf = (fact: BibleFact | null) => [
    fact?.origin,
    fact?.confidence,
    fact?.assertedValue,
    fact?.evidence.length,
  ];
  const vouched = setFactRatified(inferred.id, true, 'human');
  ok(
    '1. AC-1 RATIFY sets the one flag and nothing else',
    vouched?.ratified === true && String(claimOf(vouched)) === String(claimOf(inferred)),
    `origin=${vouched?.origin} evidence=${vouched?.evidence.length}`,
  );
  // Must be withdrawn again: the check on the tool's save later expects the flaw unratified.
  const back = setFactRatified(inferred.id, false, 'human');
  ok(
    '1b. RATIFY reverses, and the fact is still inferred',
    back?.ratified === false && back.origin === 'inferred',
    `ratified=${back?.ratified}`,
  );
}

async function checkHumanSave({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const before = countFacts();
  const known = viewNow().facts.map((fact) => fact.field);
  // Build has a value in the row but no fact. Sent along unchanged, it shows whether a save makes
  // a fact for each field it receives; that would give five facts instead of four.
  const kept = { fatalFlaw: FLAW_V1, coreMotivation: MOTIVE_V1, build: BUILD_V1 };
  await updateCharacter(graph, MARA, { occupation: OCCUPATION_V2, greatestFear: 'still water', ...kept }, 'human');
  const { facts } = viewNow();

  const changed = factNow('occupation');
  const { origin, ratified, assertedValue, evidence, stale } = changed ?? {};
  ok(
    '2. AC-2 OVERRIDE: a changed field is hers now, vouched for, without the old citation',
    origin === 'authored' &&
      ratified === true &&
      assertedValue === OCCUPATION_V2 &&
      evidence?.length === 0 &&
      stale === false,
    `origin=${origin} ratified=${ratified} evidence=${evidence?.length} stale=${stale}`,
  );
  const motive = factNow('coreMotivation');
  ok(
    '3. AC-2 SURGICAL: an unchanged field keeps its fact as it was',
    motive?.origin === 'inferred' && motive.ratified && motive.assertedValue === MOTIVE_V1 && motive.reasoning !== '',
    `origin=${motive?.origin} ratified=${motive?.ratified}`,
  );
  // Fields not known before the save, with their origin. Occupation was known and is rewritten in
  // place, so the count goes from 3 to 4 and only 'greatestFear:authored' is left.
  const minted = facts.filter((fact) => !known.includes(fact.field)).map((fact) => `${fact.field}:${fact.origin}`);
  const after = countFacts();
  ok(
    '4. AC-2 NO FACT SPAM: one new fact, for the one field that she filled',
    after === before + 1 && facts.length === 4 && minted.join() === 'greatestFear:authored',
    `count ${before}→${after} n=${facts.length} minted=${JSON.stringify(minted)}`,
  );
}

async function checkToolSave({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // Counts over all subjects and for this one, so a fact filed under another subject shows too.
  // Both pairs read '4,4'.
  const before = [countFacts(), viewNow().facts.length];
  // The row moves on to FLAW_V2 while the fact keeps FLAW_V1, and that difference is what makes it
  // stale.
  await updateCharacter(graph, MARA, { fatalFlaw: FLAW_V2 }, 'tool');
  const flaw = factNow('fatalFlaw');
  const isKept = flaw?.assertedValue === FLAW_V1;
  ok(
    "5. AC-3 THE WRITERS-ROOM NEGATIVE: a tool's save leaves the fact, which turns stale",
    flaw?.origin === 'inferred' && !flaw.ratified && isKept && flaw.stale === true,
    `origin=${flaw?.origin} ratified=${flaw?.ratified} value-kept=${isKept} stale=${flaw?.stale}`,
  );
  const after = [countFacts(), viewNow().facts.length];
  ok(
    '5b. AC-3 and adds none',
    String(before) === String(after),
    `global ${before[0]}→${after[0]} subject ${before[1]}→${after[1]}`,
  );
}

function checkContext({ ok }: Recorder, text: CitedText): void {
  const passage = text.cite(Q_OCCUPATION);
  // The person's save took the citation away, so a new one is written. The value matches the row,
  // which keeps the fact from turning stale even though the quote says something else.
  const recited = write('occupation', OCCUPATION_V2, { origin: 'revealed', confidence: 'high', evidence: [passage] });
  const citationId = recited.evidence[0]?.id as string;
  const shown = resolveEvidenceContext(citationId, 20);
  const { charStart, charEnd } = passage;
  // Only the inner edges are compared, so a wider context passes too. With 20 on each side the
  // left edge is ' anybody', a line break and 'called her ', and the right one runs from the full
  // stop to the 'cr' of 'crossing'.
  const endsRight = shown.before.endsWith(sliceByCodepoint(DOC_TEXT, charStart - 20, charStart));
  const beginsRight = shown.after.startsWith(sliceByCodepoint(DOC_TEXT, charEnd, charEnd + 20));
  // Splitting gives one piece more than there are matches. A result of 1 means that the three
  // parts joined stand in the document letter for letter; an added ellipsis or a blank lost next
  // to the quote would give 0.
  const occurrences = DOC_TEXT.split(`${shown.before}${shown.quote}${shown.after}`).length - 1;
  const isNamed = shown.quote === Q_OCCUPATION && shown.locator === 'exact' && shown.documentTitle === TITLE;
  ok(
    "6. AC-4 CONTEXT RESOLVES: the document's own text around the quote",
    shown.resolved && isNamed && endsRight && beginsRight && occurrences === 1,
    `resolved=${shown.resolved} inner-edges=${endsRight}/${beginsRight} in-doc=${occurrences > 0} occurrences=${occurrences}`,
  );

  const tagged = resolveEvidenceContext(factNow('fatalFlaw')?.evidence[0]?.id as string);
  ok(
    '7. AC-4 TAGGED: a citation known to its chunk never passes as exact',
    tagged.locator === 'chunk' && tagged.resolved,
    `locator=${tagged.locator} resolved=${tagged.resolved}`,
  );

  // The span is as long as the quote, 24 − 10 = 14, so only the document is lacking.
  const missing = { documentId: 'doc-that-never-existed', quote: 'thin as a whip', charStart: 10, charEnd: 24 };
  const orphan = write('build', BUILD_V1, { origin: 'revealed', confidence: 'low', evidence: [missing] });
  const lost = resolveEvidenceContext(orphan.evidence[0]?.id as string);
  ok(
    '8. AC-4 HONEST FAILURE: without its document a citation shows what was claimed, and nothing around it',
    !lost.resolved && lost.unresolvedReason !== '' && lost.quote === missing.quote && lost.before + lost.after === '',
    `resolved=${lost.resolved} reason="${lost.unresolvedReason}"`,
  );

  // Without a condition this rewrites every document of the series. It comes last because the
  // checks above need DOC_TEXT, and the citation that resolved there must now fail under the same
  // id.
  getDatabase().update(schema.documents).set({ content: DRIFTED_TEXT }).run();
  const drifted = resolveEvidenceContext(citationId);
  ok(
    '9. AC-4 DRIFTED SPAN: a changed document is said to have changed',
    !drifted.resolved && drifted.unresolvedReason !== '',
    `resolved=${drifted.resolved} reason="${drifted.unresolvedReason}"`,
  );
}

function checkRollUp({ ok }: Recorder): BibleFactsView {
  const view = viewNow();
  const row = getCharacterProfile(MARA);
  const isRow = row?.occupation === OCCUPATION_V2 && row.fatalFlaw === FLAW_V2;
  // Read out by name, so the order of the keys does not matter: occupation and build are revealed,
  // fatalFlaw and coreMotivation inferred, greatestFear authored, hence '2,2,1'. Occupation, build
  // and fatalFlaw hold one citation each, which makes the 3.
  const { revealed, inferred, authored } = view.byOrigin;
  const isDrifted = factNow('fatalFlaw')?.stale === true && factNow('greatestFear')?.evidence.length === 0;
  ok(
    'roll-up: five facts, of which only the drifted flaw is stale, on three citations',
    view.facts.length === 5 &&
      [revealed, inferred, authored].join() === '2,2,1' &&
      isRow &&
      isDrifted &&
      countEvidence() === 3,
    `n=${view.facts.length} byOrigin=${JSON.stringify(view.byOrigin)} evidence=${countEvidence()}`,
  );
  return view;
}

const RUN: SelfCheckOptions = {
  name: 'BIBLE_RATIFY',
  banner: 'BIBLE_RATIFY smoke — ratification + the authored override (17-03)',
  closing: CLOSINGS.ownLine,
};

export const runBibleRatifySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withEmptySeries(() =>
      withGraph(async (graph) => {
        const text = storeText(TITLE, DOC_TEXT, 'smoke-17-03-courier');
        const values = { occupation: Q_OCCUPATION, fatalFlaw: FLAW_V1, coreMotivation: MOTIVE_V1, build: BUILD_V1 };
        await createCharacter(graph, { name: MARA, ...values });
        const { inferred, untouched } = writeFacts(text);
        const { facts, staleCount, uncheckableCount } = viewNow();
        // Four values are in the row and three facts are expected, so a build fact made by the
        // creation itself would fail this.
        recorder.ok(
          '10. CONTROL: every fact agrees with the record',
          facts.length === 3 && staleCount === 0 && uncheckableCount === 0,
          `n=${facts.length} stale=${staleCount} uncheckable=${uncheckableCount}`,
        );
        checkRatification(recorder, inferred);
        // checkHumanSave expects this flag to survive a save that sends the same motive.
        setFactRatified(untouched.id, true, 'human');
        await checkHumanSave(recorder, graph);
        await checkToolSave(recorder, graph);
        checkContext(recorder, text);
        const view = checkRollUp(recorder);
        return `BIBLE_RATIFY ${view.facts.length} ${view.unratifiedCount} — all assertions PASS`;
      }),
    ),
  );
