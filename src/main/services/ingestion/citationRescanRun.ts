import { type IndexedText, indexCodePoints, sliceByCodepoint } from '../../../shared/common/codePoints';
import { classifyAnswer } from '../../../shared/facts/quotes/claimReview';
import { expandToReadingWindow } from '../../../shared/facts/quotes/readingWindow';
import type { AiProvider, BookContext, RunAsks } from '../../../shared/types/ai/ai';
import type { RescanOutcome } from '../../../shared/types/ai/lanes';
import type { CitationReviewRow, CodePointSpan } from '../../../shared/types/facts/citation';
import { inTransaction } from '../../db/database';
import { collectRescanRequests, recordCitationRescan } from '../../db/queries/facts/citationReviewQueue';
import { getDocument } from '../../db/queries/facts/documents';
import { authoriseRun, rescanSpendWork } from '../ai/runAuthorisation';
import type { CitationRescanner, RescanAnswer, RescanQuestion } from '../lanes/citationRescanner';

export interface RescanRunInput {
  rescanner: Pick<CitationRescanner, 'model' | 'rescan'>;
  asks: RunAsks;
  book?: BookContext;
  log?: (line: string) => void;
  now?: () => string;
  /** Takes no more claims than this. */
  limit?: number;
}

/** A question, and the place in the book where its answer is looked for. */
interface AskedClaim {
  question: RescanQuestion;
  documentId: string;
  content: string;
  span: CodePointSpan;
}

const NO_ANSWERS = { answered: 0, placed: 0, ambiguous: 0, unplaceable: 0, declined: 0, unmatched: 0 };

const emptyOutcome = (reason: RescanOutcome['reason']): RescanOutcome => ({
  ran: false,
  reason,
  provider: null,
  requested: 0,
  skipped: 0,
  asked: 0,
  ...NO_ANSWERS,
});

/** Makes a question of each claim, with the passage in which to look for it. Leaves out the rows whose passage can't be read. */
function claimsToAsk(rows: readonly CitationReviewRow[]): AskedClaim[] {
  const documents = new Map<string, IndexedText>();
  return rows.flatMap(({ id, documentId, charStart, charEnd, subjectKind, subjectRef, field, claim }) => {
    if (!documentId || charStart === null || charEnd === null) return [];
    const document = documents.get(documentId) ?? indexCodePoints(getDocument(documentId)?.content ?? '');
    documents.set(documentId, document);
    if (!document.text) return [];
    const { contextStart, contextEnd } = expandToReadingWindow(documentId, document.text, charStart, charEnd);
    const passage = sliceByCodepoint(document, contextStart, contextEnd);
    const question = { rowId: id, subjectKind, subjectRef, field, claim, passage };
    return { question, documentId, content: document.text, span: { charStart, charEnd } };
  });
}

/** What became of an answer: whether its quotation stands in the book, and only once. */
function placingOf(quote: string | null, { documentId, content, span }: AskedClaim) {
  if (!quote) return 'declined';
  const { to, reason } = classifyAnswer(documentId, content, quote, span);
  if (to === 'recovered') return 'placed';
  return reason === 'ambiguous' ? 'ambiguous' : 'unplaceable';
}

/** Stores each answer beside its claim, and counts what became of them. */
function recordAnswers(
  answers: readonly RescanAnswer[],
  claims: readonly AskedClaim[],
  stamp: { model: string; provider: AiProvider; at: string },
): typeof NO_ANSWERS {
  const byRow = new Map(claims.map((claim) => [claim.question.rowId, claim]));
  const counts = { ...NO_ANSWERS };
  inTransaction(() => {
    for (const { rowId, quote } of answers) {
      const askedClaim = byRow.get(rowId);
      counts[askedClaim ? 'answered' : 'unmatched'] += 1;
      if (!askedClaim) continue;
      const claim = quote?.trim() || null;
      counts[placingOf(claim, askedClaim)] += 1;
      recordCitationRescan({ rowId, claim, ...stamp });
    }
  });
  return counts;
}

function summaryOf({ answered, placed, ambiguous, unplaceable, declined, unmatched }: typeof NO_ANSWERS): string {
  const discarded = unmatched > 0 ? `, ${unmatched} discarded (unknown row)` : '';
  return `RE-SCAN — ${answered} answer(s): ${placed} placed, ${ambiguous} ambiguous, ${unplaceable} still not in the book, ${declined} declined${discarded}. Nothing was cited: every span waits for a person to confirm it.`;
}

/** Why there is no claim to ask about: none was marked, or this model has read them all. */
function nothingToTake(model: string, log: (line: string) => void): RescanOutcome {
  const requested = collectRescanRequests().length;
  // A limit of none takes nothing either, and then the claims have not been read.
  if (requested === 0 || collectRescanRequests({ notScannedBy: model }).length > 0) {
    log('RE-SCAN — nothing has been marked for a re-scan. Nothing was asked and nothing was spent.');
    return emptyOutcome('nothing-requested');
  }
  log(
    `RE-SCAN — all ${requested} requested claim(s) have already been read by ${model}. Nothing was asked and nothing was spent. Choose a different model to scan them again.`,
  );
  return { ...emptyOutcome('nothing-unanswered'), requested };
}

/**
 * Has a model read again the passages of the claims that the author marked, and keeps its answers beside them. It cites
 * nothing. The author is asked about spending only once there is something to send; a refusal is thrown.
 */
export async function runCitationRescan(input: RescanRunInput): Promise<RescanOutcome> {
  const { rescanner, asks, book, limit, log = () => {}, now = () => new Date().toISOString() } = input;
  const { model } = rescanner;
  const rows = collectRescanRequests({ notScannedBy: model, limit });
  if (rows.length === 0) return nothingToTake(model, log);

  const claims = claimsToAsk(rows);
  const requested = rows.length;
  const claimCount = claims.length;
  const skipped = requested - claimCount;
  if (skipped > 0) log(`RE-SCAN — ${skipped} row(s) have no readable passage to ask about and were left alone.`);
  if (claimCount === 0) {
    log('RE-SCAN — no row could be asked about. The model was not called.');
    return { ...emptyOutcome('ok'), requested, skipped };
  }

  const authorisation = await authoriseRun({ book, spend: rescanSpendWork(model, claimCount) }, asks);
  if (!authorisation.ok) {
    log('RE-SCAN — stopped at the door. No model was asked and no row was changed.');
    return { ...emptyOutcome('cancelled'), requested };
  }

  const { provider } = authorisation;
  log(`RE-SCAN — asking ${model} (${provider}) about ${claimCount} claim(s) in one pass.`);
  const record = (answers: readonly RescanAnswer[]) => recordAnswers(answers, claims, { model, provider, at: now() });
  const questions = claims.map(({ question }) => question);
  const received: RescanAnswer[][] = [];
  const answers = await rescanner
    .rescan(questions, provider, (some) => received.push(some))
    .catch((failure: unknown) => {
      // What came before the failure has been paid for, and the next run won't ask for it again.
      record(received.flat());
      throw failure;
    });
  const counts = record(answers);
  log(summaryOf(counts));
  return { ran: true, reason: 'ok', provider, requested, skipped, asked: claimCount, ...counts };
}
