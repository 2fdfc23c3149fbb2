/*
 * Takes a small manuscript in, labels its chunks by hand, and extracts from it several times with
 * a scripted extractor. The readings build on each other: a plain one, an unchanged repeat, two
 * forced ones that keep what came before, and a forced one that replaces it. They share one
 * database, so each count of pending candidates is measured against the one before it and the
 * order cannot be changed. An approved candidate is seeded after the first reading and must
 * outlive the rest.
 */
import type { ChunkTriageLabels, StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ExtractionSummary } from '../../../../shared/types/ingestion/reading';
import { getCandidate, listAllCandidates, listCandidatesByStatus } from '../../../db/queries/ingestion/candidates';
import { updateChunkTriage } from '../../../db/queries/ingestion/ingestionChunks';
import { buildDirectory } from '../../../services/ingestion/findings/itemMerge';
import { type ExtractionOptions, runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS } from '../../kit/closings';
import { must, selfCheck } from '../../kit/selfCheck';
import { scriptedExtractor } from '../kit/engines';
import { item } from '../kit/items';
import { seedCandidate } from '../kit/seeds';
import { mustBeUnsearchable, SECTIONS, takeIn, withManuscript, ZEPHYRWOOD, zephyrwoodWith } from '../kit/zephyrwood';

const MANUSCRIPT = zephyrwoodWith(SECTIONS.origins, SECTIONS.locket, SECTIONS.conversation, SECTIONS.notes);

/**
 * The m flag lets the marker stand at the start of any line, not just at the start of the chunk.
 */
const isChat = (text: string): boolean => /^Human:/m.test(text);

/**
 * One chunk may give up to three items: a character, a place, and either a commentary or a
 * passage. Chat is asked about first, so a conversation that mentions the marsh yields commentary
 * and no prose. The names are fixed, so two chunks with Mara give the same character twice, which
 * is what merging needs.
 */
const extractor = scriptedExtractor(({ text, headerPath }) =>
  [
    text.includes('Mara') && item('character', 'Mara', { fullName: 'Mara the courier' }),
    text.includes('Zephyrwood') && item('location', 'Zephyrwood', { kind: 'village' }),
    isChat(text)
      ? item('commentary', 'On Zephyrwood and the locket', { text })
      : /marsh|tower|bell/.test(text) && item('draft_prose', `Passage: ${headerPath}`, { text }),
  ].filter((found) => found !== false),
);

/**
 * The options are spread last, so a caller could replace the extractor or the book as well.
 */
const extract = (documentId: string, options: Partial<ExtractionOptions> = {}): Promise<ExtractionSummary> =>
  runExtraction(documentId, { extractor, book: ZEPHYRWOOD, ...options });

const countPending = (): number => listCandidatesByStatus('pending').length;
/**
 * Counts candidates of any status, unlike `countPending`.
 */
const countOfRun = (runId: string): number => listAllCandidates().filter((row) => row.runId === runId).length;

/** Answers the id of the chunk of notes. */
function labelByHand(chunks: readonly StoredChunk[]): string {
  const note: ChunkTriageLabels = {
    type: 'note',
    worth: 'low',
    bookRelevance: 'unknown',
    stage: 'heuristic',
    confidence: 1,
  };
  const worthy = { worth: 'high', bookRelevance: 'high', stage: 'llm', confidence: 1 } as const;
  // A list line marks a note even when its heading does not, so every chunk with such a line gets
  // low worth and is kept from extraction.
  const isNote = ({ headerPath, text }: StoredChunk): boolean =>
    headerPath.includes('Scratch ideas') || /^- /m.test(text);
  for (const chunk of chunks) {
    const type = isChat(chunk.text) ? 'transcript' : 'book_prose';
    updateChunkTriage(chunk.id, isNote(chunk) ? note : { ...worthy, type });
  }
  // One id is enough for the later check, which looks for candidates that came from this chunk.
  const lastNote = chunks.filter(isNote).at(-1);
  if (!lastNote) throw new Error('test setup: never identified the low-worth note chunk');
  return lastNote.id;
}

/**
 * The pending candidates are the output of this reading alone, because it runs before anything
 * else is extracted or seeded.
 */
function checkFirstExtraction({ worthyChunks, merged }: ExtractionSummary, documentId: string, noteId: string): void {
  must(worthyChunks >= 3, `expected >= 3 worthy chunks, got ${worthyChunks}`);
  must(merged > 0, 'expected at least one cross-chunk merge (recurring entity)');
  const pending = listCandidatesByStatus('pending');
  const produced: string[] = pending.map(({ candidateType }) => candidateType);
  for (const type of ['character', 'location', 'draft_prose', 'commentary']) {
    must(produced.includes(type), `no candidate of type '${type}' produced`);
  }
  for (const { id, qualityGrade, relevanceGrade, sourceChunkId, payload, ...candidate } of pending) {
    must(!!qualityGrade && !!relevanceGrade, `candidate ${id} missing a grade`);
    must(!!sourceChunkId && candidate.documentId === documentId, `candidate ${id} missing provenance`);
    must(Object.keys(payload).length > 0, `candidate ${id} has empty payload`);
    // Asserts that the gate held: the extractor would answer for any chunk handed to it, so
    // keeping notes out is up to the labels.
    must(sourceChunkId !== noteId, 'cost valve breach: a worth=low chunk produced a candidate');
  }
  const maras = pending.filter(({ candidateType, title }) => candidateType === 'character' && title === 'Mara').length;
  must(maras === 1, `expected exactly 1 'Mara' character candidate, got ${maras}`);
}

/**
 * Works on plain items without the database. `Mara` and `mara` must share one entry, and passages
 * must have none, since the directory is for things that recur by name.
 */
function checkDirectory(): void {
  const items = [
    item('character', 'Mara', {}),
    item('character', 'mara', {}),
    item('draft_prose', 'p1', { text: 'x' }),
  ];
  const types = buildDirectory(items).map(({ candidateType }) => candidateType);
  must(
    types.filter((type) => type === 'character').length === 1,
    'buildDirectory did not collapse the alias-cased character to one entry',
  );
  must(!types.includes('draft_prose'), 'buildDirectory must exclude passage candidates');
}

/**
 * Without `force` the repeat must leave the queue at the same length and still report the numbers
 * of the first reading, not zeros.
 */
async function checkSecondExtraction(documentId: string, first: ExtractionSummary): Promise<void> {
  const before = countPending();
  const { candidatesCreated, merged } = await extract(documentId);
  must(countPending() === before, `not idempotent: pending ${before} → ${countPending()}`);
  must(
    candidatesCreated === first.candidatesCreated && merged === first.merged,
    'not idempotent: re-run summary differs',
  );
}

async function checkKeptReadings(documentId: string): Promise<void> {
  // A run id of its own lets the candidates of each reading be told apart afterwards.
  const repeat = async (runId: string): Promise<number> =>
    (await extract(documentId, { force: true, keepPriorReadings: true, runId })).candidatesCreated;
  const before = countPending();
  const createdByA = await repeat('run-repeat-A');
  const afterA = countPending();
  // If 5 are pending and each reading creates 5, the count goes from 5 to 10 and then 15. A
  // reading that cleared the earlier one would stay at 5.
  must(
    afterA === before + createdByA,
    `repeatability reading did not KEEP the prior reading: pending ${before} + ${createdByA} created should be ${before + createdByA}, got ${afterA}`,
  );
  const createdByB = await repeat('run-repeat-B');
  const afterB = countPending();
  must(afterB === afterA + createdByB, `second repeatability reading did not accumulate: ${afterA} → ${afterB}`);
  const [ofA, ofB] = [countOfRun('run-repeat-A'), countOfRun('run-repeat-B')];
  must(ofA > 0 && ofB > 0, `a reading is invisible to the partition: run-repeat-A=${ofA} run-repeat-B=${ofB}`);
}

/**
 * Forced but without keeping, so all earlier pending candidates go, whichever run made them. In
 * the example above, 15 fall back to 5. The approved one is not pending and does not enter the
 * count.
 */
async function checkSuperseding(documentId: string): Promise<void> {
  const { candidatesCreated } = await extract(documentId, { force: true, runId: 'run-default' });
  must(
    countPending() === candidatesCreated,
    `default re-read no longer supersedes: expected ${candidatesCreated} pending, got ${countPending()}`,
  );
  must(
    countOfRun('run-repeat-A') + countOfRun('run-repeat-B') === 0,
    'default re-read left a prior reading behind — the clause stopped clearing',
  );
}

export const runExtractionSmoke = () =>
  selfCheck({ name: 'EXTRACT_SMOKE', closing: CLOSINGS.summary }, () =>
    withManuscript('kelmo-extract-smoke.md', MANUSCRIPT, async (file) => {
      const { documentId, chunks } = takeIn(file);
      must(chunks.length >= 4, `expected >= 4 chunks, got ${chunks.length}`);
      // Extraction goes by these labels, so they must be stored before the first reading.
      const noteId = labelByHand(chunks);
      const first = await extract(documentId);
      checkFirstExtraction(first, documentId, noteId);
      checkDirectory();

      // In a chunk that is read again, so that a clearing which overlooked the status would take it.
      const origin = { documentId, sourceChunkId: chunks[1]?.id };
      const keeper = seedCandidate('character', 'Approved Keeper', { note: 'user-approved' }, origin);
      // Looks the row up anew at each call, so a deleted candidate answers false and not its old
      // status.
      const isKept = (): boolean => getCandidate(keeper)?.status === 'approved';
      await checkSecondExtraction(documentId, first);
      must(isKept(), 're-run destroyed a user-approved candidate');
      await checkKeptReadings(documentId);
      await checkSuperseding(documentId);
      must(isKept(), 'repeatability/default sequence destroyed a user-approved candidate');
      mustBeUnsearchable(
        'firewall breach: staging term is searchable',
        'firewall breach: search_index non-empty after extraction',
      );
      // The numbers in the closing line are those of the first reading.
      const { worthyChunks, extracted, candidatesCreated, merged, byType } = first;
      return `worthy ${worthyChunks}; extracted ${extracted} → ${candidatesCreated} candidates [merged ${merged}]; byType ${JSON.stringify(byType)}; gate excluded note; idempotent; approved survived; repeatability KEPT 2 readings under 2 run ids; default still supersedes; firewall intact`;
    }),
  );
