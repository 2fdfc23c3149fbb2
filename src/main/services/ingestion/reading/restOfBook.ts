import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { listStillShown } from '../../../db/queries/facts/documents';
import { listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { listChunkSpans, listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { getRun, getRunsForDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { listTextsBeside } from '../../../db/queries/sections/chapterSpans';
import { readInSlices } from '../../tasks/readInSlices';
import { chunksOf } from '../earlierFindings/joinWaiting';
import { withToldBeside } from '../earlierFindings/toldBeside';
import { resolveIngestDisposition } from '../ingestDisposition';
import { bestOfEach } from './answers';
import type { ExtractionOptions } from './extraction';
import { readUsed } from './readingPlan';
import type { DraftPlan } from './replaceReading';

/** What was answered earlier about the rest of a text and of its book, to be judged together with the new answers. */

/** Sorts the answers by their passages. The first of two findings gives the name and the value, so it has to be the first in the text. */
function inTextOrder(documentId: string, answers: readonly ChunkExtraction[]): ChunkExtraction[] {
  const places = new Map(listChunkSpans(documentId).map(({ id }, place) => [id, place]));
  return answers.toSorted((one, other) => (places.get(one.id) ?? 0) - (places.get(other.id) ?? 0));
}

/** Those answers whose findings were read on the terms of this run: before, somebody else's text may have been taken for hers. */
function onTermsOf(runId: string | null, documentId: string, answers: readonly ChunkExtraction[]): ChunkExtraction[] {
  const terms = resolveIngestDisposition({ documentId, runId });
  const otherCandidates = listCandidatesByDocument(documentId).filter((one) => resolveIngestDisposition(one) !== terms);
  const otherPassages = chunksOf(otherCandidates);
  return answers.filter(({ id }) => !otherPassages.has(id));
}

/**
 * What was answered about the other texts of the same book, if these were read on the same terms, and as far as the book still shows them.
 */
function* answersBeside(documentId: string, { runId = '' }: ExtractionOptions) {
  const terms = getRun(runId)?.disposition;
  for (const text of listTextsBeside(documentId)) {
    if (getRunsForDocument(text).some(({ disposition }) => disposition !== terms)) continue;
    const shownPassages = listStillShown(text);
    for (const passage of listChunksByDocument(text)) {
      const answer = shownPassages.has(passage.id) && readUsed(passage);
      if (answer) yield answer;
    }
  }
}

/**
 * Adds the earlier answers about the other passages of the text, and sorts all by their places there. Else a fact would cite only the
 * passages that were read now.
 */
export function withRestOfText(
  documentId: string,
  answers: readonly ChunkExtraction[],
  { keptAnswers, comesBack }: DraftPlan,
  { keepPriorReadings, runId }: ExtractionOptions,
): ChunkExtraction[] {
  const isRestTold = keptAnswers.length > 0 && (answers.length > 0 || comesBack) && !keepPriorReadings;
  const restAnswers = isRestTold ? onTermsOf(runId ?? null, documentId, keptAnswers) : [];
  return inTextOrder(documentId, bestOfEach([...restAnswers, ...answers]));
}

/** Adds what the other texts of its book tell of the same people and things, once all of this one has been read. */
export async function withRestOfBook(
  documentId: string,
  answers: readonly ChunkExtraction[],
  { worthy }: DraftPlan,
  options: ExtractionOptions,
): Promise<readonly ChunkExtraction[]> {
  // As long as a passage has no answer, it may hold the last word itself.
  if (answers.length !== worthy || answers.some(({ unheard }) => unheard) || options.keepPriorReadings) return answers;
  return readInSlices(() => withToldBeside(documentId, answers, () => answersBeside(documentId, options)));
}
