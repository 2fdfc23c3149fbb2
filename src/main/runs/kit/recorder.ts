/** Records what a headless run asserts and tells its outcome. */
export interface Recorder {
  /** One assertion. The detail is printed when it fails. */
  ok(label: string, holds: boolean, detail?: unknown): void;
  /** Runs assertions. An error that escapes them ends them and is one more failure. */
  guard(assertions: () => void | Promise<void>, sort?: Escape): Promise<void>;
  /** Prints the closing line "NAME_OK 12" or "NAME_FAIL 2/12 — first | second", and answers the exit code. */
  finish(): 0 | 1;
  /** As `finish`, after an empty line and with each failed label on a line of its own. */
  finishWithList(): 0 | 1;
  readonly count: number;
  readonly failures: readonly string[];
}

/** How a run calls an error that escaped, and the label under which the closing line counts it. */
const ESCAPES = { FATAL: 'fatal', THREW: 'unexpected throw', threw: 'threw' };
type Escape = keyof typeof ESCAPES;

interface RecorderOptions {
  banner?: string;
  /** Passing assertions show their detail as well. */
  allDetails?: boolean;
  /** Each label has a number of its own before its first full stop: a failure under one used twice can't be found. */
  numbered?: boolean;
}

const asText = (detail: unknown): string => (typeof detail === 'string' ? detail : JSON.stringify(detail));

export function startRecorder(name: string, options: string | RecorderOptions = {}): Recorder {
  const { banner, allDetails = false, numbered = false } = typeof options === 'string' ? { banner: options } : options;
  const failures: string[] = [];
  const numbers = new Set<string | undefined>();
  let count = 0;

  function fail(label: string, line: string): void {
    failures.push(label);
    console.log(`  ✗ ${line}`);
  }

  if (banner) console.log(banner);
  return {
    ok(label, holds, detail) {
      const number = label.split('.')[0]?.trim();
      if (numbered && numbers.has(number)) {
        fail(
          `duplicate label ${number}`,
          `DUPLICATE ASSERTION LABEL "${number}" — a red under this name is unattributable`,
        );
      }
      numbers.add(number);
      count += 1;
      const explained = detail === undefined || detail === '' ? label : `${label} — ${asText(detail)}`;
      if (holds) console.log(`  ✓ ${allDetails ? explained : label}`);
      else fail(label, explained);
    },
    async guard(assertions, sort = 'THREW') {
      try {
        await assertions();
      } catch (failure) {
        const text =
          failure instanceof Error ? ((sort === 'FATAL' ? null : failure.stack) ?? failure.message) : failure;
        fail(ESCAPES[sort], `${sort} — ${text}`);
      }
    },
    finish() {
      if (failures.length === 0) console.log(`${name}_OK ${count}`);
      else console.log(`${name}_FAIL ${failures.length}/${count} — ${failures.join(' | ')}`);
      return failures.length === 0 ? 0 : 1;
    },
    finishWithList() {
      console.log(failures.length === 0 ? `\n${name}_OK ${count}` : `\n${name}_FAIL ${failures.length}`);
      for (const label of failures) console.log(`  - ${label}`);
      return failures.length === 0 ? 0 : 1;
    },
    get count() {
      return count;
    },
    failures,
  };
}
