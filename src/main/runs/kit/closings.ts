import { format } from 'node:util';
import { messageOf } from '../../../shared/common/unknownValues';

/** What a run has come to. */
export interface Outcome {
  name: string;
  /** How many assertions were made, how many of them held, and how many failures there are. */
  count: number;
  passed: number;
  failed: number;
  labels: readonly string[];
  /** What the run's job answered, for a last line that tells more than a count. */
  summary: string;
}

/** How a run words its end. Scripts read these lines, so a run keeps the ones it has. */
export interface Closing {
  passed(outcome: Outcome): string;
  failed(outcome: Outcome): string;
  failedOnStderr?: boolean;
  /** An error that escaped. With a label it is one more failure and `failed` follows; without, `line` is the last. */
  escaped: { line(failure: unknown, outcome: Outcome): string; label?: string; onStderr?: boolean };
}

export const stackOf = (failure: unknown): string => (failure instanceof Error && failure.stack) || messageOf(failure);

export const withList = (line: string, labels: readonly string[]): string =>
  [line, ...labels.map((label) => `  - ${label}`)].join('\n');

export const ESCAPES = {
  fatal: { line: (failure) => `  ✗ FATAL — ${messageOf(failure)}`, label: 'fatal' },
  threw: { line: (failure) => `  ✗ threw — ${stackOf(failure)}`, label: 'threw' },
  unexpectedThrow: { line: (failure) => `  ✗ THREW — ${stackOf(failure)}`, label: 'unexpected throw' },
} satisfies Record<string, Closing['escaped']>;

/** What a run says unless it names a closing, and wherever its closing is silent. */
export const COMMON_CLOSING: Closing = {
  passed: ({ name, count }) => `${name}_OK ${count}`,
  failed: ({ name, failed, count, labels }) => `${name}_FAIL ${failed}/${count} — ${labels.join(' | ')}`,
  escaped: ESCAPES.fatal,
};

const summaryLine = ({ name, summary }: Outcome): string => `${name}_OK (${summary})`;

const summary: Partial<Closing> = {
  passed: summaryLine,
  escaped: { line: (failure, { name }) => format(`${name}_FAIL`, failure), onStderr: true },
};

/** The closings that several runs share. One that a single run has stands in that run. */
export const CLOSINGS = {
  failureList: {
    passed: ({ name, count }) => `\n${name}_OK ${count}`,
    failed: ({ name, failed, labels }) => withList(`\n${name}_FAIL ${failed}`, labels),
    escaped: ESCAPES.unexpectedThrow,
  },
  allPassed: {
    passed: ({ name }) => `\n${name}: all assertions passed`,
    failed: ({ name, failed, labels }) => withList(`\n${name}: ${failed} FAILED`, labels),
    escaped: ESCAPES.unexpectedThrow,
  },
  allGreen: {
    passed: ({ name }) => `\n${name} smoke: ALL GREEN`,
    failed: ({ name, failed, labels }) => `\n${name} smoke: ${failed} FAILED — ${labels.join(' · ')}`,
    escaped: ESCAPES.threw,
  },
  failedOfCount: {
    passed: ({ name, count }) => `\n${name}_OK ${count}`,
    failed: ({ name, failed, count, labels }) => `\n${name}_FAIL ${failed} of ${count}: ${labels.join(' | ')}`,
    escaped: { line: (failure) => `  ✗ gate threw: ${stackOf(failure)}`, label: 'gate threw' },
  },
  counts: {
    passed: ({ name, passed }) => `${name} ${passed} 0 — all assertions PASS`,
    failed: ({ name, passed, failed }) => `${name} ${passed} ${failed} — FAILURES ABOVE`,
  },
  passedAndFailed: {
    passed: ({ name, passed }) => `\n${passed} passed, 0 failed\n${name} OK`,
    failed: ({ passed, failed, labels }) => `\n${passed} passed, ${failed} failed\nFAILED: ${labels.join(' | ')}`,
    escaped: { line: (failure, { name }) => format(`${name} smoke threw:`, failure), onStderr: true },
  },
  /** The counts come whenever the run reached its end, also after a failure. */
  tally: {
    passed: ({ name, passed }) => `${name}_OK ${passed} 0`,
    failed: ({ name, passed, failed, labels }) =>
      `${labels.includes('threw') ? '' : `${name}_OK ${passed} ${failed}\n`}${name}_SMOKE_FAILED ${failed}: ${labels.join(' | ')}`,
    escaped: { line: (failure) => `  ✗ THREW: ${failure}`, label: 'threw' },
  },
  /** The job answers the whole of its last line. */
  ownLine: {
    passed: ({ summary }) => summary,
    failed: ({ name, failed, labels }) => `${name} FAILED (${failed}): ${labels.join(' | ')}`,
    escaped: { line: (failure, { name }) => `${name} FAILED (threw): ${stackOf(failure)}` },
  },
  /** For a run that stops at the first thing wrong, by `must`, and answers what it counted. */
  summary,
  /** The same, where a wrong count shows in nothing but the summary and the exit code. */
  summaryEitherWay: { ...summary, failed: summaryLine },
} satisfies Record<string, Partial<Closing>>;
