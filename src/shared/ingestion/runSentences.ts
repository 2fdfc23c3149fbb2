import { narrateTask, READ_THE_REST } from '../tasks/taskNarration';
import type { TaskKind, TaskRecord } from '../types/app/task';
import type { ChapterSpineSummary, DocumentSpineResult } from '../types/ingestion/chapterSpine';
import type { ConsolidationSummary } from '../types/ingestion/consolidation';
import type { InferenceResult } from '../types/ingestion/inference';
import type { FunnelSummary } from '../types/ingestion/reading';
import { chapterNews } from './chapterNews';

/** What the review page says of a run, while it lasts and when it has answered. */

/** They go on for hours beside everything else, and each only keeps a second of its kind from beginning. */
export type PassKind = 'consolidate' | 'infer';
export const isPass = (kind: TaskKind): kind is PassKind => kind === 'consolidate' || kind === 'infer';

const TASK_VERBS: Partial<Record<TaskKind, string>> = {
  ingest: 'Ingesting',
  promote: 'Promoting',
  consolidate: 'Consolidating',
  infer: 'Inferring',
};

export const isWatched = (kind: TaskKind): boolean => kind in TASK_VERBS;

const taskVerb = (kind: TaskKind): string => TASK_VERBS[kind] ?? '';

/** For who has left the page meanwhile, and with it the answer that says more. */
export function endSentence(task: TaskRecord): string {
  const { kind, error = '', coverage } = task;
  if (isPass(kind)) return `${taskVerb(kind)} is done: ${error}.`;
  return [`${narrateTask(task, Date.now()).headline}.`, ...(coverage?.news ?? [])].join(' ');
}

/** Null for a task that is done: what it came to is in the answer to whoever began it. */
export function taskSentence({ kind, state, stage, detail, error = '' }: TaskRecord): string | null {
  const verb = taskVerb(kind);
  if (state === 'running') return `${verb}… ${stage}${detail ? ` — ${detail}` : ''}`;
  if (state === 'cancelled') return `${verb} cancelled.`;
  return state === 'failed' ? `${verb} failed: ${error}` : null;
}

function steerClause({ priorSource, priorEntries, entitiesOmitted }: FunnelSummary): string {
  if (priorSource !== 'bible') return `Cold start — no bible yet; steered by ${priorEntries} quarantine title(s).`;
  const omitted = entitiesOmitted === 0 ? '' : `, ${entitiesOmitted} omitted by the cap`;
  return `Primed by the BIBLE (${priorEntries} entities${omitted}).`;
}

export function readingSentence(summary: FunnelSummary): string {
  const { chunks, triage, extraction } = summary;
  const { worthyChunks, candidatesCreated, ruledBefore, chunksFailed, failure } = extraction;
  const answersKept = extraction.chunksReused + extraction.chunksReplayed;
  return [
    steerClause(summary),
    `${chunks} chunk(s) → ${worthyChunks} worthy → ${candidatesCreated} candidate(s) in quarantine.`,
    ruledBefore > 0 && `${ruledBefore} more came again just as you had ruled on them.`,
    (triage.reused > 0 || answersKept > 0) &&
      `Reused ${triage.reused} stored label(s) and ${answersKept} prior extraction(s).`,
    chunksFailed > 0 &&
      `${chunksFailed} chunk(s) could not be read — ${failure ?? "this run's log says why."} ${READ_THE_REST}`,
    ...chapterNews(summary.chapters),
    'Review below.',
  ]
    .filter(Boolean)
    .join(' ');
}

export function consolidationSentence(summary: ConsolidationSummary): string {
  const { clusters, eligible, consolidated, superseded, changedMeanwhile, unresolved } = summary;
  const changedClause =
    changedMeanwhile > 0 ? ` ${changedMeanwhile} more left alone, since an entry was changed meanwhile.` : '';
  const unanswered = unresolved > 0 ? ` ${unresolved} cluster(s) got no usable answer and stay as they were.` : '';
  return `Consolidation: ${clusters} duplicate cluster(s) among ${eligible} pending entities → ${consolidated} consolidated candidate(s), ${superseded} member(s) superseded.${changedClause}${unanswered}`;
}

export const inferenceSentence = (result: InferenceResult): string =>
  `Inference: ${result.subjectsInferred} of ${result.subjectsConsidered} character(s) gained facts · ${result.factsWritten} inferred fact(s) written. ` +
  `Skipped ${result.subjectsSkippedThinEvidence} for thin evidence, ${result.subjectsSkippedNothingToInfer} already fully known, ${result.subjectsSkippedUnchanged} of whom the book says nothing new. ` +
  `Proposed ${result.fieldsProposed} · declined ${result.fieldsDeclined} · rejected ${result.fieldsRejectedNotEmpty} · citations dropped ${result.citationsDropped} · errors ${result.errors.length}.`;

function spineClause(result: DocumentSpineResult): string {
  const { documentTitle, persisted, reason, confidence, chaptersDetected, rejected } = result;
  if (!persisted && chaptersDetected > 0)
    return `“${documentTitle}”: ${chaptersDetected} chapter(s), left out of the books`;
  if (!persisted) return `“${documentTitle}”: no spine found (${reason || confidence})`;
  const { bookOutcome, bookTitle, bookTitleBefore } = persisted;
  const book =
    bookOutcome === 'adopted' ? `book “${bookTitleBefore}” → “${bookTitle}”` : `book “${bookTitle}” ${bookOutcome}`;
  const rejections = Object.entries(rejected).flatMap(([why, count]) => (count > 0 ? `${why}:${count}` : []));
  const rejectedClause = rejections.length > 0 ? ` · rejected ${rejections.join(' ')}` : '';
  const news = chapterNews(result).map((sentence) => ` · ${sentence}`);
  return `“${documentTitle}”: ${chaptersDetected} chapter(s), ${confidence} confidence · ${book}${rejectedClause}${news.join('')}`;
}

export function chaptersSentence(summary: ChapterSpineSummary): string {
  const documentCounts = `Chapters: scanned ${summary.documentsScanned} document(s) — ${summary.documentsWithSpine} with a spine, ${summary.documentsWithoutSpine} without.`;
  const chapterCounts = `Created ${summary.chaptersCreated} · updated ${summary.chaptersUpdated} · left alone (authored) ${summary.chaptersSkippedAuthored}.`;
  return `${documentCounts} ${chapterCounts} ${summary.results.map(spineClause).join(' | ')}`.trimEnd();
}
