import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { withUnsyncedCommits } from '../../../db/database';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { findPending, type Withdrawal } from '../../../db/queries/ingestion/candidates';
import { checkSearch } from '../../series/seriesSwitch';
import { finishInSlices } from '../../tasks/inSlices';
import { mergeEarlierFindings } from '../earlierFindings/newSentences';
import { unionOfLists } from '../findings/itemMerge';
import { loadDraftNames } from '../names/earlierNames';
import { listUsable } from './answers';
import type { ExtractionOptions } from './extraction';
import { type ExtractionPlan, isUsed, readBanked, showsReading } from './readingPlan';
import { findEarlierReading, type WaitingIdOf, withThoseOfEarlierDraft } from './replacedFindings';
import { withRestOfBook, withRestOfText } from './restOfBook';
import { storeFindings } from './storeFindings';

/** Puts what was answered about a text in the place of what waits from it, whoever has read it. */

/** What a reading asks and reuses, and how its text stands to other drafts. */
export interface DraftPlan extends ExtractionPlan {
  /** There is a later draft. What that had taken over, or told no longer, is a finding of this text once more. */
  comesBack: boolean;
  /** It was read before it was known for a draft of another text. */
  isDraftNow?: boolean;
  /** Only these passages are told anew. Of the others, which were told before, only what is about the same people and things. */
  toldAnew?: ReadonlySet<string>;
}

/**
 * Has the book follow the text, which may show that this is a draft of another one. Then the plan that it answers has changed: what was
 * found in the text earlier is judged anew, as that of a draft.
 */
export async function letBookFollow(
  documentId: string,
  plan: DraftPlan,
  options: ExtractionOptions,
): Promise<DraftPlan> {
  const draftsBefore = listEarlierDrafts(documentId).length;
  await options.onRead?.();
  if (listEarlierDrafts(documentId).length <= draftsBefore) return plan;
  const replayed = [...plan.replayed, ...plan.keptAnswers];
  return { ...plan, isDraftNow: true, toldAnew: undefined, keptAnswers: [], replayed };
}

/** What follows once a reading is stored: `renewed` has what she has approved before. */
export async function promoteRenewed(
  documentId: string,
  renewed: readonly string[],
  { promoteAgain }: Pick<ExtractionOptions, 'promoteAgain'>,
): Promise<void> {
  await promoteAgain?.(renewed);
  // What a draft tells as before is in the bible already, and no promotion follows that would look after the search.
  if (listEarlierDrafts(documentId).length > 0) await checkSearch();
}

/**
 * Adds to an answer what was found in the passage before. No prompt asks for what the bible has. So when she reads a text again, a question
 * about that would go with the old answer, and not come back with the new one, and the next draft would be told nothing of it. Only what
 * still waits of other models' findings waits apart, and would be asked twice.
 */
export function withItemsBefore(
  answer: ChunkExtraction,
  passage: StoredChunk | null | undefined,
  { force, readerModels }: Pick<ExtractionOptions, 'force' | 'readerModels'>,
): ChunkExtraction {
  if (force || !passage || !isUsed(passage)) return answer;
  if (!showsReading(passage, readerModels) && finishAtOnce(findPending([passage.id])).size > 0) return answer;
  // Each once: answers out of the bank of another draft have it all, too.
  return { ...answer, items: unionOfLists(readBanked(passage)?.items ?? [], answer.items) };
}

/** Whether she has all of it read anew on purpose. Then nothing that was found before is told in the place of what is found now. */
const isReadAnew = ({ keepPriorReadings, force, wasForced }: ExtractionOptions): boolean =>
  Boolean(keepPriorReadings || force || wasForced);

/** Has the answers tell what was found before in the same sentences, in this text or in an earlier draft. */
async function withEarlierFindings(
  documentId: string,
  answers: ChunkExtraction[],
  { toAsk, isDraftNow }: DraftPlan,
  options: ExtractionOptions,
): Promise<{ answers: readonly ChunkExtraction[]; news?: ChunkExtraction[] }> {
  if (isReadAnew(options)) return { answers };
  const passages = new Map(toAsk.map((passage) => [passage.id, passage]));
  const fullAnswers = answers.map((answer) => withItemsBefore(answer, passages.get(answer.id), options));
  return finishInSlices(mergeEarlierFindings(documentId, fullAnswers, isDraftNow));
}

/** Of what was told before, only what is about those of whom the new answers tell. */
function* onlyConcerned(
  documentId: string,
  answers: readonly ChunkExtraction[],
  toldAnew: ReadonlySet<string>,
): Steps<ChunkExtraction[]> {
  const { subjectOf } = yield* loadDraftNames(documentId);
  const newItems = answers.flatMap(({ id, items }) => (toldAnew.has(id) ? items : []));
  const subjects = new Set(newItems.map(subjectOf));
  return answers.flatMap((answer) => {
    if (toldAnew.has(answer.id)) return answer;
    const items = answer.items.filter((item) => subjects.has(subjectOf(item)));
    // Only a part of that answer, it takes the place of no more than it tells.
    return items.length > 0 ? { ...answer, items, brokeOff: true } : [];
  });
}

/**
 * Makes candidates of the answers. Earlier ones that still wait go only as the new ones come, and only those of the passages that were
 * answered.
 */
export async function replaceReading(
  documentId: string,
  plan: DraftPlan,
  allAnswers: readonly ChunkExtraction[],
  options: ExtractionOptions,
  finish: (usableAnswers: readonly ChunkExtraction[]) => void,
) {
  const answersToMerge = listUsable(allAnswers, plan);
  const { answers: usableAnswers, news } = await withEarlierFindings(documentId, answersToMerge, plan, options);
  const ownAnswers = news ?? withRestOfText(documentId, usableAnswers, plan, options);
  const answersOfBook = await withRestOfBook(documentId, ownAnswers, plan, options);
  // Of what a service hasn't heard, there is no usable answer.
  const isPartlyRead = answersToMerge.some(({ unheard }) => unheard);
  const { toldAnew } = plan;
  const extractions = toldAnew
    ? await finishInSlices(onlyConcerned(documentId, answersOfBook, toldAnew))
    : answersOfBook;

  function* findReplaced(waitingIdOf: WaitingIdOf): Steps<Withdrawal> {
    const withdrawal = yield* findEarlierReading(extractions, waitingIdOf, options);
    return options.keepPriorReadings
      ? withdrawal
      : yield* withThoseOfEarlierDraft(withdrawal, documentId, toldAnew ? extractions : usableAnswers);
  }
  // A power cut before the end of the run may take this back, and the next reading uses the same answers out of the bank.
  const summary = await withUnsyncedCommits(() =>
    storeFindings(
      { documentId, extractions, runId: options.runId, isPartlyRead },
      { findReplaced, finish: () => finish(usableAnswers) },
    ),
  );
  if (summary.withdrawn > 0)
    console.log(`[extraction] idempotency: cleared ${summary.withdrawn} prior PENDING candidate(s).`);
  return summary;
}
