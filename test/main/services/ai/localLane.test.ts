import { expect, test, vi } from 'vitest';
import { runSequential, summariseFailures } from '../../../../src/main/services/ai/ollama/localLane';
import { ZERO_USAGE } from '../../../../src/main/services/ai/tokenUsage';

vi.spyOn(console, 'warn').mockImplementation(() => {});

/** One letter an item: good, exhausted, throws, or good with a cancel during it. */
async function walk(letters: string) {
  const cancel = new AbortController();
  const progress: string[] = [];
  let releases = 0;
  const outcome = await runSequential(
    [...letters],
    (letter) => letter,
    (letter, index) => {
      if (letter === 't') throw new Error('broke');
      if (letter === 'c') cancel.abort();
      const budgetExhausted = letter === 'x';
      const usage = { ...ZERO_USAGE, inputTokens: 1 };
      return Promise.resolve({
        value: budgetExhausted ? null : index,
        error: null,
        usage,
        promptChars: 4,
        budgetExhausted,
      });
    },
    {
      stage: 'extraction-local',
      label: 'extraction',
      signal: cancel.signal,
      onProgress: (_stage, detail) => progress.push(detail),
      release: () => {
        releases += 1;
      },
    },
  ).catch((failure: Error) => ({ name: failure.name, message: failure.message }));
  return { ...outcome, lastProgress: progress.at(-1), releases };
}

test.each([
  { letters: '', ends: { results: [], usage: ZERO_USAGE, lastProgress: undefined } },
  {
    letters: 'gtx',
    ends: {
      results: [0],
      failures: [
        { id: 't', reason: 'broke' },
        { id: 'x', reason: 'no answer' },
      ],
      usage: { inputTokens: 2 },
      promptChars: 8,
      lastProgress: 'extraction 3/3 (2 dropped)',
    },
  },
  { letters: 'xxxxgxxxxtxxxx', ends: { results: [4] } },
  {
    letters: 'xxxxxg',
    ends: {
      message: expect.stringMatching(/^This model used its entire extraction answer budget 5 times/),
      lastProgress: 'extraction 4/6 (4 dropped)',
    },
  },
  { letters: 'gcgg', ends: { name: 'AbortError', message: 'extraction cancelled after 2 of 4' } },
])('the pass "$letters" ends as it should and releases its model once', async ({ letters, ends }) => {
  expect(await walk(letters)).toMatchObject({ ...ends, releases: 1 });
});

test('failures are summed up, the most frequent first', () => {
  expect(summariseFailures([...'BACAA'].map((reason) => ({ id: '', reason })))).toBe('3× A · B · C');
});
