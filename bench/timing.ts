/** The middle of several runs, in milliseconds: one pause of the machine doesn't count. */
export function medianMs(runs: number, job: (run: number) => unknown): number {
  const times = Array.from({ length: runs }, (_, run) => {
    const began = performance.now();
    job(run);
    return performance.now() - began;
  });
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)] ?? 0;
}

const shown = (ms: number): string => `${ms.toFixed(ms < 10 ? 1 : 0)} ms`.padStart(10);

export function show(what: string, ours: number, bare: number, bareName = 'bare SQL'): void {
  console.log(`${what.padEnd(28)}${shown(ours)}   ${bareName}${shown(bare)}`);
}
