import { isDeepStrictEqual as same } from 'node:util';
import type { QuotedPassage } from '../../../../shared/types/facts/facts';
import type { InferenceResult } from '../../../../shared/types/ingestion/inference';
import { countFacts } from '../../../db/queries/facts/bibleFacts';
import { rollbackInferredFacts } from '../../../db/queries/facts/inferredRollback';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import { deleteCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { inferenceWorkload, runInference } from '../../../services/ingestion/inference';
import { buildDossier, type CitedDossier, MIN_PASSAGES } from '../../../services/ingestion/inference/inferenceDossier';
import { type InferenceEngine, StubInferenceEngine } from '../../../services/lanes/inference';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { slicesBack, withSeriesAndGraph } from '../kit';
import { checkBatchKeys } from './batchKeyChecks';
import {
  CABMAN,
  CASE_BOOK,
  CLERK,
  DETECTIVE,
  dossierOf,
  FATAL_FLAW,
  LANDLADY,
  RATIFIED,
  SCRIPTS,
  seedBible,
  UNVERIFIABLE,
} from './inferenceFixture';

/** Inference fills only what is empty, cites only what the book holds, and accounts for all that it drops. */

const factsOf = (name: string) => assembleBibleFacts('character', name).facts;
const offeredIn = ({ inferableFields }: CitedDossier): string[] => inferableFields.map(({ field }) => field);

const stateOf = (name: string, field: string) => ({
  row: SUBJECT_ROWS.character?.(name)?.[field] ?? '',
  fact: factsOf(name).find((fact) => fact.field === field),
});

const spanOf = (passage: Pick<QuotedPassage, 'documentId' | 'quote' | 'charStart' | 'charEnd'>) => [
  passage.documentId,
  passage.quote,
  passage.charStart,
  passage.charEnd,
];

function checkDossiers({ ok }: Recorder, detective: CitedDossier, landlady: CitedDossier): void {
  const { passages, passagesUnverifiable } = detective;
  const uniqueSpans = new Set(passages.map((passage) => spanOf(passage).join())).size;
  const deterministic = same(passages, dossierOf(DETECTIVE).passages);
  ok(
    '1. DOSSIER: 8 passages, indices 0..7, no duplicate spans, DETERMINISTIC across two builds',
    passages.length === 8 && passages.every(({ index }, at) => index === at) && uniqueSpans === 8 && deterministic,
    pairs({ n: passages.length, uniqueSpans, deterministic }),
  );
  ok(
    '1b. ★★ VERIFIED ONLY: the 3 citations the book does NOT contain (chunk-fallback · empty quote · off-the-end span) are withheld from the model and COUNTED',
    passagesUnverifiable === 3 &&
      passages.length === 8 &&
      !passages.some(({ quote }) => UNVERIFIABLE.some((bad) => bad.quote === quote)),
    pairs({ unverifiable: passagesUnverifiable, passages: passages.length }),
  );
  const offered = offeredIn(detective);
  const closed = ['fatalFlaw', 'occupation', 'psychology', 'speechPatterns', 'sampleLines', 'additionalLanguages'];
  const ratifiedOffered = offeredIn(landlady).includes('moralCode');
  ok(
    '2. INFERABLE: excludes non-empty (fatalFlaw/occupation/psychology), arrays (speechPatterns/sampleLines), RATIFIED (moralCode) — includes coreMotivation',
    !closed.some((field) => offered.includes(field)) &&
      ['coreMotivation', 'greatestFear'].every((field) => offered.includes(field)) &&
      !ratifiedOffered,
    pairs({ offered, ratifiedOffered }),
  );
  const outcome = buildDossier('character', CABMAN);
  ok(
    `3. FLOOR: ${CABMAN} has 2 passages (< ${MIN_PASSAGES}) → skipped as 'thin-evidence', not 'nothing-to-infer'`,
    !outcome.ok && outcome.reason === 'thin-evidence',
    pairs({ outcome }),
  );
}

async function checkRun({ ok }: Recorder, graph: GraphClient): Promise<InferenceResult> {
  const stub = new StubInferenceEngine(SCRIPTS);
  const engine: InferenceEngine = {
    infer(dossiers) {
      // The author deletes the clerk while the model is thinking.
      deleteCharacterProfile(CLERK);
      return stub.infer(dossiers);
    },
  };
  const declared = inferenceWorkload().subjects;
  const result = await runInference(graph, { engine, book: CASE_BOOK });
  const { subjectsConsidered: considered, subjectsSkippedThinEvidence: thin } = result;
  ok(
    "3a2. ★★★ 💰 the spend dialog's count IS the run's own — declared === subjectsConsidered, and the engine sees no more",
    declared === considered && stub.asked.length <= declared,
    pairs({ declared, considered, asked: stub.asked.length }),
  );
  ok(
    '3b. FLOOR IS FREE: the thin-evidence character was never handed to the engine (0 tokens), counted once',
    !stub.asked.includes(CABMAN) && same([thin, result.subjectsSkippedNothingToInfer, considered], [1, 0, 4]),
    pairs({ asked: stub.asked, thin, considered }),
  );
  return result;
}

function checkWritten({ ok }: Recorder, { factsWritten, errors }: InferenceResult, { passages }: CitedDossier): void {
  const { row, fact } = stateOf(DETECTIVE, 'coreMotivation');
  ok(
    '4. WRITES: coreMotivation lands on the ROW and as an `inferred` fact — ratified=false, reasoning present',
    row !== '' && fact?.origin === 'inferred' && !fact.ratified && fact.reasoning !== '' && factsWritten === 1,
    pairs({ row, origin: fact?.origin, written: factsWritten }),
  );
  const [got, want] = [fact?.evidence.map(spanOf), passages.slice(5, 7).map(spanOf)];
  ok(
    "5. ★ COPY-CITE: the fact's 2 citations are BYTE-IDENTICAL to dossier passages [5] and [6] — copied, never re-resolved",
    got?.length === 2 && same(got, want),
    pairs({ got, want }),
  );
  ok(
    '6. RE-READ: assertedValue === the value the ROW holds, and the fact is therefore stale=false at birth',
    fact?.assertedValue === row && fact.stale === false,
    pairs({ asserted: fact?.assertedValue, row, stale: fact?.stale }),
  );
  const clerk = stateOf(CLERK, 'coreMotivation');
  ok(
    '6b. ★ THE RE-READ IS LOAD-BEARING: the writer silently persisted NOTHING (no graph node) → NO fact was minted for a value the row does not hold, and it was counted',
    clerk.row === '' &&
      !clerk.fact &&
      errors.some((error) => error.includes(CLERK) && error.includes('did not persist')),
    pairs({ ...clerk, errors }),
  );
}

function checkRejected({ ok }: Recorder, { fieldsRejectedNotEmpty, citationsDropped }: InferenceResult): void {
  const flaw = stateOf(DETECTIVE, 'fatalFlaw');
  ok(
    '7. ★★ NO OVERWRITE: the REVEALED fatalFlaw still holds BOTH citations, origin=revealed, value unchanged',
    same(
      [flaw.fact?.origin, flaw.fact?.evidence.length, flaw.fact?.assertedValue, flaw.row],
      ['revealed', 2, FATAL_FLAW, FATAL_FLAW],
    ),
    pairs(flaw),
  );
  ok(
    '8. REJECTED + COUNTED: 3 rejections (non-empty fatalFlaw · uncitable greatestFear · ratified moralCode)',
    fieldsRejectedNotEmpty === 3,
    `rejected=${fieldsRejectedNotEmpty}`,
  );
  const code = stateOf(LANDLADY, 'moralCode');
  ok(
    "9. RATIFIED WINS: the author's vouched moralCode is untouched (still ratified, same value) and the column stays empty",
    same(code.fact, { ...code.fact, ...RATIFIED, ratified: true }) && code.row === '',
    pairs(code),
  );
  const fear = stateOf(DETECTIVE, 'greatestFear');
  ok(
    '10. ★ DROPPED, NEVER CLAMPED: the out-of-range index is counted and the field written NOWHERE (a real passage that does not support the claim is worse than none)',
    citationsDropped === 1 && !fear.fact && fear.row === '',
    pairs({ dropped: citationsDropped, ...fear }),
  );
}

function checkCounts({ ok }: Recorder, result: InferenceResult, offered: number[], factsBefore: number): void {
  const { subjectsConsidered, subjectsInferred, fieldsProposed, fieldsDeclined, factsWritten, errors } = result;
  ok(
    '11. DECLINED: 19 + 24 + 24 = 67 offered and not answered — a bad answer is NOT a decline (a model that declines nothing is guessing)',
    fieldsDeclined === 67 && same(offered, [22, 24]),
    pairs({ declined: fieldsDeclined, offered }),
  );
  const end = stateOf(DETECTIVE, 'arcEndState');
  ok(
    '12. ★ NEVER-BARE: the empty-reasoning inference wrote NO fact AND LEFT THE ROW EMPTY (an unprovenanced guess would be invisible forever), counted as an error',
    !end.fact &&
      end.row === '' &&
      countFacts() === factsBefore + 1 &&
      errors.some((error) => error.includes('arcEndState')),
    `${pairs(end)} facts ${factsBefore}→${countFacts()} ${pairs({ errors })}`,
  );
  ok(
    '13. ROLL-UP: considered=4, inferred=1, proposed=6, written=1, errors=2 — every drop accounted for',
    same([subjectsConsidered, subjectsInferred, fieldsProposed, factsWritten, errors.length], [4, 1, 6, 1, 2]),
    result,
  );
}

function checkCitations({ ok }: Recorder): void {
  const written = factsOf(DETECTIVE).flatMap(({ origin, evidence }) => (origin === 'inferred' ? evidence : []));
  const allVerify = written.every(slicesBack);
  ok(
    '14. ★ EXACT BY CONSTRUCTION: every citation THIS ENGINE wrote satisfies slice(start,end) === quote against the real book',
    written.length === 2 && allVerify,
    pairs({ n: written.length, allVerify }),
  );
  const { fact } = stateOf(DETECTIVE, 'currentStatus');
  ok(
    '14b. UNTOUCHED: the 3 unverifiable citations are WITHHELD from the model but still stand on their own revealed fact — the engine reads the bible, it does not prune it',
    fact?.evidence.length === 3 && fact.origin === 'revealed',
    pairs({ n: fact?.evidence.length, origin: fact?.origin }),
  );
}

function checkRollback({ ok }: Recorder): void {
  const cutoff = new Date(Date.now() - 60_000).toISOString();
  const before = countFacts();
  const dry = rollbackInferredFacts(cutoff, { dryRun: true });
  ok(
    "17. the rollback DRY RUN censuses the run's inferred facts and writes nothing",
    dry.factsTargeted.length > 0 && dry.factsDeleted === 0 && countFacts() === before,
    `targeted=${dry.factsTargeted.length} deleted=${dry.factsDeleted} facts ${before}->${countFacts()}`,
  );
  const { factsDeleted, orphanCitations } = rollbackInferredFacts(cutoff);
  const revealedSurvived = factsOf(DETECTIVE).some(({ origin }) => origin === 'revealed');
  ok(
    "18. ★★ THE ROLLBACK, DRIVEN WITH AN ISO CUTOFF: it removes the run's inferred facts (0 ⇒ the space/ISO compare bug), cascades their citations, and leaves every REVEALED fact standing",
    factsDeleted > 0 && orphanCitations === 0 && revealedSurvived,
    `deleted=${factsDeleted} (0 ⇒ the compare is broken) orphans=${orphanCitations} revealedSurvived=${revealedSurvived}`,
  );
}

async function checkAll(recorder: Recorder, graph: GraphClient): Promise<string> {
  await seedBible(graph);
  const [detective, landlady] = [dossierOf(DETECTIVE), dossierOf(LANDLADY)];
  checkDossiers(recorder, detective, landlady);
  const factsBefore = countFacts();
  const result = await checkRun(recorder, graph);
  checkWritten(recorder, result, detective);
  checkRejected(recorder, result);
  checkCounts(recorder, result, [detective.inferableFields.length, landlady.inferableFields.length], factsBefore);
  checkCitations(recorder);
  await checkBatchKeys(recorder, detective);
  checkRollback(recorder);
  return `INFERENCE ${result.factsWritten} ${result.fieldsRejectedNotEmpty} — all assertions PASS (considered ${result.subjectsConsidered}, thin ${result.subjectsSkippedThinEvidence}, declined ${result.fieldsDeclined}, dropped ${result.citationsDropped})`;
}

export const runInferenceSmoke = () =>
  selfCheck(
    {
      name: 'INFERENCE',
      banner: 'INFERENCE smoke — reason across the corpus, cite by index (18-05)',
      closing: CLOSINGS.ownLine,
    },
    (recorder) => withSeriesAndGraph((graph) => checkAll(recorder, graph)),
  );
