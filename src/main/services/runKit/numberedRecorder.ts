import { type Recorder, startRecorder } from './recorder';

/** Takes each number, a label's text before its first full stop, once: a failure under one used twice can't be found. */
export function startNumberedRecorder(name: string): Pick<Recorder, 'ok' | 'finishWithList'> {
  const recorder = startRecorder(name);
  const numbers = new Set<string>();
  const repeated: string[] = [];
  return {
    ok(label, holds, detail) {
      const number = (label.split('.')[0] as string).trim();
      if (numbers.has(number)) {
        console.log(`  ✗ DUPLICATE ASSERTION LABEL "${number}" — a red under this name is unattributable`);
        repeated.push(`duplicate label ${number}`);
      }
      numbers.add(number);
      recorder.ok(label, holds, detail);
    },
    finishWithList() {
      if (repeated.length === 0) return recorder.finishWithList();
      const failures = [...repeated, ...recorder.failures];
      console.log(`\n${name}_FAIL ${failures.length}`);
      for (const failure of failures) console.log(`  - ${failure}`);
      return 1;
    },
  };
}
