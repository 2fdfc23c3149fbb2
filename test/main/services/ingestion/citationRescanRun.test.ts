import { beforeEach, expect, test } from 'vitest';
import * as queue from '../../../../src/main/db/queries/facts/citationReviewQueue';
import { storeText } from '../../../../src/main/runs/kit/citedText';
import { setIngestProvider } from '../../../../src/main/services/ai/apiKey';
import { runCitationRescan } from '../../../../src/main/services/ingestion/citationRescanRun';
import { rescannerFor } from '../../../../src/main/services/lanes/ingestEngines';
import type { RunAsks } from '../../../../src/shared/types/ai/ai';
import { emptySeriesForEachTest } from '../../emptySeries';
import { standInProvidersForEachTest, TIERS } from '../lanes/standInProviders';

emptySeriesForEachTest();
const standIn = standInProvidersForEachTest();

const SCENE = '“Sit down,” said the pilot. She read the letter twice. “Sit down,” said the pilot.';
const BOOK = `${'The gulls 🚀 cried. '.repeat(200)}Ivo lit the lamp. ${SCENE}${' The tide turned.'.repeat(200)}`;
let passage: { documentId: string; charStart: number; charEnd: number };
/** What each question about spending counted. */
let spends: (number | undefined)[];

beforeEach(() => {
  setIngestProvider('google');
  passage = storeText('The Salt Road', BOOK, 'hash').cite(SCENE);
  spends = [];
});

function flag(field: string, where: Partial<typeof passage> = passage): string {
  const claim = { claimKey: field, subjectKind: 'character', subjectRef: 'Mara', field, claim: 'She studied it.' };
  const rowId = queue.enqueueCitationReview({ ...claim, ...where }) ?? '';
  queue.dispositionCitationReviews([rowId], 'rescan_requested');
  return rowId;
}

function rescan({ spend = true, limit }: { spend?: boolean; limit?: number } = {}) {
  const asks: RunAsks = {
    askOverride: async () => undefined,
    askCoTenancy: async () => undefined,
    async askSpend(_, { amount }) {
      spends.push(amount?.count);
      return spend;
    },
  };
  return runCitationRescan({ rescanner: rescannerFor('google'), asks, limit, now: () => 'noon' });
}

test('every answer is kept beside its claim and counted, nothing is cited, and a model reads a claim once', async () => {
  const aroundIt = 'Ivo lit the lamp';
  const quotes = [aroundIt, ' She read the letter twice ', 'Sit down, said the pilot', 'She burnt it unread', ' '];
  const answers = quotes.map((quote, n) => ({ row_id: flag(`field${n}`), quote }));
  standIn.reset({ answer: () => ({ json: { answers: [...answers, { row_id: 'nobody', quote: 'x' }] } }) });

  expect(await rescan()).toEqual({
    ran: true,
    reason: 'ok',
    provider: 'google',
    requested: 5,
    skipped: 0,
    asked: 5,
    answered: 5,
    placed: 2,
    ambiguous: 1,
    unplaceable: 1,
    declined: 1,
    unmatched: 1,
  });
  const shown = standIn.questions[0]?.user.split('\n').at(-1);
  expect(shown).toContain(SCENE);
  expect(shown?.length).toBeLessThan(1000);
  const stamp = { model: TIERS.google.extraction, provider: 'google', at: 'noon' };
  expect(queue.collectRescanRequests()).toMatchObject(
    quotes.map((quote) => ({ resolvedCharStart: null, rescanAttempts: [{ ...stamp, claim: quote.trim() || null }] })),
  );

  const offered = (await queue.listCitationReviews({ state: 'all' })).map(({ candidates }) => candidates.length);
  expect(offered).toEqual([1, 1, 2, 0, 0]);

  expect(await rescan()).toMatchObject({ ran: false, reason: 'nothing-unanswered', requested: 5 });
  expect(spends).toEqual([5]);
});

test('the author is asked only about passages that would be sent, and after a no none is', async () => {
  expect(await rescan()).toMatchObject({ ran: false, reason: 'nothing-requested' });
  flag('without a document', {});
  flag('without a span', { documentId: passage.documentId });
  flag('occupation');
  expect(await rescan({ limit: 2 })).toMatchObject({ ran: false, reason: 'ok', requested: 2, skipped: 2 });
  expect(await rescan({ spend: false })).toMatchObject({ ran: false, reason: 'cancelled', requested: 3 });
  expect(spends).toEqual([1]);
  expect(standIn.seen).toEqual([]);
});

test('answers that were paid for are kept when a later request fails', async () => {
  const rows = Array.from({ length: 26 }, (_, n) => flag(`field${n}`));
  standIn.reset({
    answer: ({ user }) => ({
      json: { answers: rows.filter((id) => user.includes(id)).map((row_id) => ({ row_id, quote: null })) },
    }),
    fault: () => (standIn.questions.length === 1 ? { connection: 'dropped afterwards' } : undefined),
  });
  await expect(rescan()).rejects.toThrow('Check your connection');
  expect(await rescan()).toMatchObject({ asked: 1, answered: 1 });
});

test('a failed request leaves the claims to be asked again', async () => {
  flag('occupation');
  standIn.reset({ answer: () => ({ error: 'out of order' }) });
  await expect(rescan()).rejects.toThrow('out of order');
  expect(queue.collectRescanRequests()).toMatchObject([{ rescanAttempts: [] }]);
});
