/*
 * Exercises the writing lane's rules as plain functions, with no model behind them: whether a
 * brief fits the window, how an answer's structure is read, and what may change on a retry. Inputs
 * are literals and results are compared by value. `matches` yields the verdict together with its
 * detail, which is why it is spread into `ok`.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { readStructuredBody } from '../../../services/ai/ollama/ollamaClient';
import {
  refusalMessage,
  retryPlan,
  type WritingFailureKind,
  writingContextDemand,
  writingFit,
} from '../../../services/writing/runs/writingLane';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { matches } from '../../kit/verdicts';

export function checkFit({ ok }: Recorder): void {
  // A brief of 400,000 characters is set against a window of 32,768 tokens, a gap wide enough that
  // small changes in the estimate do not turn the verdict.
  const demand = writingContextDemand({ systemChars: 800, briefChars: 400_000, instructionChars: 8, unit: 'scene' });
  const verdict = writingFit({ demand, window: 32768, castDepth: 'last', instructionChars: 8 });
  const said = refusalMessage(verdict);
  ok('3. a brief far past the window does not fit, and says so', !verdict.fits);
  // The first remedy is a larger window of 131072, four times the one given. The value is compared
  // as a string.
  ok(
    '3b. 🔴 the refusal carries at least one remedy — never an empty way forward',
    ...matches(verdict.remedies[0], { kind: 'window', to: '131072' }),
  );
  ok(
    '3c. the refusal message names the floor and the window rather than shrugging',
    said.includes(`${verdict.floor} tokens`) && said.includes('32768'),
    said,
  );
}

export function checkStructuredBodies({ ok }: Recorder): void {
  const prefixed = 'record_extraction\n{"items":[{"n":1}]}';
  // Each row holds a label, the texts to read and the one result that all of them must give. In
  // the third row '42' is valid JSON but no object, so parsing without error is not enough. In the
  // last row the cut takes off `]}`, which leaves `{"n":1}` complete inside an open outer object,
  // and that inner piece must not be returned as the answer.
  const cases: [label: string, texts: string[], read: object | null][] = [
    [
      '4i. ★★ a tool-name prefix before the JSON is READ — the 57-06 defect, exactly as it arrived',
      [prefixed],
      { items: [{ n: 1 }] },
    ],
    [
      '4i. a fenced body is READ, and trailing text after the close does not defeat it',
      ['```json\n{"a":[1,2]}\n```\nthat is my answer.'],
      { a: [1, 2] },
    ],
    [
      '4i. 🔴 prose with no structure still returns null — the fix must not swallow everything',
      ['I am afraid I cannot answer that question.', '', '42'],
      null,
    ],
    [
      '4i. 🔴 and an unterminated object is null, not a half-read one — a cut-off answer stays a failure',
      [prefixed.slice(0, -2)],
      null,
    ],
  ];
  for (const [label, texts, wanted] of cases) {
    const read = texts.map(readStructuredBody);
    ok(
      label,
      read.every((one) => same(one, wanted)),
      read,
    );
  }
}

export function checkRetries({ ok }: Recorder): void {
  // Fixes the third argument at 2400 for all cases. Truncated runs end there whether they asked
  // for 1200 or 600 words, so the new size is not a doubling of the old one.
  const after = (kind: WritingFailureKind, targetWords: number, cpuOnly = false) =>
    retryPlan(kind, { targetWords, cpuOnly }, 2400);
  ok(
    '4j. ★★ a truncated run retries with a LARGER ask — the parameter that moves is named',
    ...matches(after('output-truncated', 1200), { changes: 'targetWords', targetWords: 2400, cpuOnly: false }),
  );
  ok(
    '4j. ★★ a dead daemon retries on the CPU — the PROCESSOR moves, never the size',
    ...matches(after('transport', 1200), { changes: 'processor', targetWords: 1200, cpuOnly: true }),
  );
  // Each case has used up its one move: a transport failure cannot switch to the CPU twice, and
  // 400 words is not reduced further after no answer. Null stands for no retry.
  const [alreadyOnCpu, atFloor] = [after('transport', 1200, true), after('no-answer', 400)];
  ok(
    '4j. 🔴🔴 when NOTHING can change there is NO retry — the ruling, made mechanical',
    alreadyOnCpu === null && atFloor === null,
    pairs({ alreadyOnCpu, atFloor }),
  );
  const onCpu = [after('no-answer', 900, true), after('output-truncated', 600, true)];
  // The mapping gives a number only if the plan stays on the CPU, so a lost flag shows up as a
  // mismatch. After no answer 900 is halved to 450, and after truncation 600 rises to 2400.
  ok(
    '4j. every offered retry differs from the attempt it follows — no repeat can be expressed',
    same(
      onCpu.map((plan) => plan?.cpuOnly && plan.targetWords),
      [450, 2400],
    ),
    onCpu,
  );
}
