/*
 * Sets up small ledgers and runs single readings of them for the reread checks. A ledger is
 * written, taken in and triaged once; after that a caller makes a sheet for a model and passes it
 * to a reading, which works under that sheet's prior key. Two counts carry the results: how many
 * chunks the scripted model was asked about, and how many pending candidates a run left.
 */
import { randomUUID } from 'node:crypto';
import type { BookContext } from '../../../../../shared/types/ai/ai';
import type { IngestPreflight } from '../../../../../shared/types/ingestion/preflight';
import { listCandidatesByStatus } from '../../../../db/queries/ingestion/candidates';
import { listChunksByDocument } from '../../../../db/queries/ingestion/ingestionChunks';
import { openRun, recordModelUsed } from '../../../../db/queries/ingestion/ingestionRuns';
import { runExtraction } from '../../../../services/ingestion/reading/extraction';
import { runTriage } from '../../../../services/ingestion/reading/triage';
import { isWorthReading } from '../../../../services/ingestion/reading/triageHeuristics';
import { scriptedExtractor, worthyClassifier } from '../../kit/engines';
import { hallowayLedger, sheetUnder } from '../../kit/halloway';
import { item } from '../../kit/items';
import { takeIn, writeManuscript } from '../../kit/zephyrwood';

export const BOOK = { title: 'The Ledger of Halloway', logline: 'A harbour keeps its own accounts.' };
export const [A, B, C] = ['model-a', 'model-b', 'model-c'];

/**
 * The tag goes into the text as well as the file name, so each ledger is a source of its own.
 */
export const source = (tag: string): string => hallowayLedger(12, tag);

export interface Ledger {
  file: string;
  documentId: string;
  /** The ids of the chunks worth reading. */
  worthy: string[];
}

/**
 * Triage must finish before the chunks are listed, because the worth of a chunk is read back from
 * its stored row.
 */
export async function setUp(folder: string, tag: string): Promise<Ledger> {
  const file = writeManuscript(folder, `kelmo-reread-${process.pid}-${tag}.md`, source(tag));
  const { documentId } = takeIn(file, `Halloway ${tag}`);
  await runTriage(documentId, { classifier: worthyClassifier(), book: BOOK });
  const worthy = listChunksByDocument(documentId).filter(({ triageWorth }) => isWorthReading(triageWorth));
  return { file, documentId, worthy: worthy.map(({ id }) => id) };
}

/**
 * Puts the same model in all three tiers, so two sheets for one file and book differ only by the
 * model that reads.
 */
export const sheetFor = (filePath: string, model: string, book: BookContext = BOOK): Promise<IngestPreflight> =>
  sheetUnder('ollama', [model, model, model].join(), { filePath, book });

/** One reading under the prior key of a sheet. A chunk gives the same title whichever model reads it. */
export async function readWith(
  { documentId }: Ledger,
  model: string,
  { priorKey }: IngestPreflight,
  { withRun = true, force = false, throwAfter = Number.POSITIVE_INFINITY } = {},
): Promise<{ runId: string | undefined; asked: number }> {
  // The random suffix lets one model read the same ledger twice under separate runs. Without a
  // run, the reading leaves no record of its model.
  const runId = withRun ? `run-${model}-${randomUUID().slice(0, 6)}` : undefined;
  if (runId) recordModelUsed(openRun({ id: runId, kind: 'ingest', provider: 'ollama', documentId }), model);
  // The title depends on the chunk alone, so a change of model cannot change the names found.
  const extractor = scriptedExtractor(
    ({ id }) => [item('character', `Keeper ${id.slice(0, 6)}`, { occupation: 'lamp keeper' })],
    { throwAfter },
  );
  const readerModels = withRun ? [model] : [];
  await runExtraction(documentId, { extractor, book: BOOK, priorKey, runId, force, readerModels });
  // Chunks whose answers were reused or replayed do not reach the extractor and are not counted.
  return { runId, asked: extractor.seen.length };
}

/**
 * Joins the distinct prior keys of the chunks read so far. One shared key gives just that key,
 * while two give a string with a comma that cannot equal the key of a sheet; chunks without a key
 * are dropped.
 */
export function storedKeys({ documentId }: Ledger): string {
  const keys = listChunksByDocument(documentId).map(({ extractedPriorKey }) => extractedPriorKey);
  return [...new Set(keys.filter(Boolean))].join();
}

export const pendingOf = ({ runId }: { runId: string | undefined }): number =>
  listCandidatesByStatus('pending').filter((candidate) => candidate.runId === runId).length;
