import { isDeepStrictEqual } from 'node:util';
import { type Closing, COMMON_CLOSING, type Outcome } from './closings';

export interface Recorder {
  /** One assertion. The detail is printed when it fails. */
  ok(label: string, holds: boolean, detail?: unknown): void;
}

export interface SelfCheckOptions {
  /** The word that the last line begins with. */
  name: string;
  banner?: string;
  /** One of `CLOSINGS`, lines of the run's own, or a mix. */
  closing?: Partial<Closing>;
  /** What an assertion prints: a line, a line that has the detail even when it holds, or nothing. */
  lines?: 'plain' | 'detailed' | 'none';
  /** Each label has a number of its own before its first full stop: a failure under one used twice can't be found. */
  numbered?: boolean;
  /** So many assertions have to hold: one that was never reached has failed. */
  planned?: number;
}

/** Makes a run's assertions; a text that it answers is the closing's `summary`. */
type Job = (recorder: Recorder) => unknown;

/** Runs a self-check from its banner to its last line, whatever `job` throws, and answers the exit code. */
export async function selfCheck(options: SelfCheckOptions, job: Job): Promise<0 | 1> {
  const closing = { ...COMMON_CLOSING, ...options.closing };
  const { ok, labels, outcome } = startRecording(options);
  let summary = '';
  if (options.banner) console.log(options.banner);
  try {
    const answer = await job({ ok });
    if (typeof answer === 'string') summary = answer;
  } catch (failure) {
    const { line, label, onStderr } = closing.escaped;
    console[onStderr ? 'error' : 'log'](line(failure, outcome(summary)));
    if (label === undefined) return 1;
    labels.push(label);
  }
  const end = outcome(summary);
  if (end.failed === 0 && labels.length === 0) {
    console.log(closing.passed(end));
    return 0;
  }
  console[closing.failedOnStderr ? 'error' : 'log'](closing.failed(end));
  return 1;
}

/** Ends a run at the first thing that isn't as it should be. */
export function must(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(otherwise);
}

/** An assertion that something is exactly what was worked out by hand; a failure shows what it is instead. */
export const sameIn =
  ({ ok }: Recorder) =>
  (label: string, found: unknown, expected: unknown): void =>
    ok(label, isDeepStrictEqual(found, expected), found);

const asText = (detail: unknown): string => (typeof detail === 'string' ? detail : JSON.stringify(detail));

/** A detail of the form `chats=3 kept=["a","b"]`. */
export const pairs = (values: object): string =>
  Object.entries(values)
    .map(([name, value]) => `${name}=${typeof value === 'object' ? JSON.stringify(value) : value}`)
    .join(' ');

function startRecording({ name, lines = 'plain', numbered = false, planned }: SelfCheckOptions) {
  const labels: string[] = [];
  const numbers = new Set<string | undefined>();
  let count = 0;
  let passed = 0;

  function print(line: string): void {
    if (lines !== 'none') console.log(line);
  }

  const ok: Recorder['ok'] = (label, holds, detail) => {
    const number = label.split('.')[0]?.trim();
    if (numbered && numbers.has(number)) {
      labels.push(`duplicate label ${number}`);
      print(`  ✗ DUPLICATE ASSERTION LABEL "${number}" — a red under this name is unattributable`);
    }
    numbers.add(number);
    count += 1;
    if (holds) passed += 1;
    else labels.push(label);
    const explained = detail === undefined || detail === '' ? label : `${label} — ${asText(detail)}`;
    print(holds ? `  ✓ ${lines === 'detailed' ? explained : label}` : `  ✗ ${explained}`);
  };

  function outcome(summary: string): Outcome {
    return { name, count, passed, failed: planned === undefined ? labels.length : planned - passed, labels, summary };
  }

  return { ok, labels, outcome };
}
