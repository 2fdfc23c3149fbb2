/**
 * The headless runs: one row a run, in the order in which their variables are tested. A normal start loads none of
 * their modules.
 */
export interface HeadlessRun {
  variable: `KELMO_${string}`;
  /** How the variable selects the run: it is exactly "1", or it holds any text. */
  when: 'is 1' | 'is set';
  /** Where in start-up it is tested: A and B before the registry is opened, C to E with the open series. */
  group: 'A' | 'B' | 'C' | 'D' | 'E';
  /** Self-checks assert on data of their own, and `npm test` runs them; the others read or repair an author's series. */
  selfCheck: boolean;
  /** Loads the run's module and runs it; the answer is the exit code. */
  run(): Promise<number> | number;
}

export const HEADLESS_RUNS: HeadlessRun[] = [];

const selects = ({ variable, when }: HeadlessRun): boolean =>
  when === 'is 1' ? process.env[variable] === '1' : Boolean(process.env[variable]);

/** Hands the process to the first selected run of the group and ends it with that run's code. */
export async function dispatchHeadlessRun(group: HeadlessRun['group']): Promise<void> {
  const selected = HEADLESS_RUNS.find((run) => run.group === group && selects(run));
  if (!selected) return;
  let code = 1;
  try {
    code = await selected.run();
  } catch (failure) {
    console.error(
      `${selected.variable} stopped: ${failure instanceof Error ? (failure.stack ?? failure.message) : failure}`,
    );
  }
  // The result line is the last one written, and a pipe takes it only when it is ready.
  await Promise.all([process.stdout, process.stderr].map((out) => new Promise((done) => out.write('', done))));
  process.exit(code);
}
