/** Records what a headless run asserts and tells its outcome the way every run does. */
export interface Recorder {
  /** One assertion. The detail is printed when it fails. */
  ok(label: string, holds: boolean, detail?: unknown): void;
  /** Prints the closing line and answers the exit code. */
  finish(): 0 | 1;
  readonly count: number;
  readonly failures: readonly string[];
}

/** `name` begins the closing line: `CHAR_SMOKE` ends as "CHAR_SMOKE_OK 12". */
export function startRecorder(name: string, banner?: string): Recorder {
  const failures: string[] = [];
  let count = 0;
  if (banner) console.log(banner);
  return {
    ok(label, holds, detail) {
      count += 1;
      if (!holds) failures.push(label);
      const why =
        holds || detail === undefined ? '' : ` — ${typeof detail === 'string' ? detail : JSON.stringify(detail)}`;
      console.log(`  ${holds ? '✓' : '✗'} ${label}${why}`);
    },
    finish() {
      if (failures.length === 0) console.log(`${name}_OK ${count}`);
      else console.log(`${name}_FAIL ${failures.length}/${count} — ${failures.join(' | ')}`);
      return failures.length === 0 ? 0 : 1;
    },
    get count() {
      return count;
    },
    failures,
  };
}
