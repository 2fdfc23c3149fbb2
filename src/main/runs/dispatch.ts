import { constants } from 'node:os';
import { type HeadlessRun, loadEntry } from './headlessRun';
import { HEADLESS_RUNS } from './runTable';

const isSelected = ({ variable, when, alsoNeeds = variable }: HeadlessRun): boolean =>
  (when === 'is set' || process.env[variable] === '1') && Boolean(process.env[variable] && process.env[alsoNeeds]);

/** Whether this process is for a headless run rather than for the window. */
export const isHeadlessRunSelected = (): boolean => Object.values(HEADLESS_RUNS).flat().some(isSelected);

/** The system would end the process at once, and what a run has copied of a book would stay in the temporary folder. */
function endOnSignals(): void {
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // A run that can be stopped in good order hears the signal itself.
    process.on(signal, () => process.listenerCount(signal) === 1 && process.exit(128 + constants.signals[signal]));
  }
}

/** Hands the process to the first selected run of the group and ends it with that run's code. */
export async function dispatchHeadlessRun(group: keyof typeof HEADLESS_RUNS): Promise<void> {
  const selected = HEADLESS_RUNS[group].find(isSelected);
  if (!selected) return;
  // A run that waits for something that never comes leaves Node.js nothing to do, and it would end with 0.
  process.exitCode = 1;
  process.once('beforeExit', () => console.error(`${selected.variable} stopped: it never came to its end.`));
  endOnSignals();
  let code = 1;
  try {
    const run = await loadEntry(selected);
    code = await run(process.env[selected.variable] as string);
  } catch (failure) {
    console.error(
      `${selected.variable} stopped: ${failure instanceof Error ? (failure.stack ?? failure.message) : failure}`,
    );
  }
  // The result line is the last one written, and a pipe takes it only when it is ready.
  await Promise.all([process.stdout, process.stderr].map((out) => new Promise((done) => out.write('', done))));
  process.exit(code);
}
