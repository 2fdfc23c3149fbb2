import { isComparableTime } from '../../../db/queries/sections/detectedChapters';
import { printLines, repairSeries } from '../../kit/realSeries';

/** An undo of what a reading has written since a time. */
export interface Rollback<Result> {
  /** What its lines begin with. */
  name: string;
  sinceVariable: string;
  dryRunVariable: string;
  rollBack(since: string, options: { dryRun: boolean }): Result;
  targetLines(result: Result): string[];
  outcomeLines(result: Result): string[];
  isSound(result: Result): boolean;
}

export async function rollBackSince<Result>(dbPath: string, rollback: Rollback<Result>): Promise<0 | 1> {
  const { name, sinceVariable, dryRunVariable } = rollback;
  const say = (...lines: string[]) =>
    printLines(lines.map((line) => (line.startsWith(' ') ? line : `${name} ${line}`)));
  const [since, dryRun] = [process.env[sinceVariable], process.env[dryRunVariable] === '1'];
  if (!since) {
    say(`ABORT — set ${sinceVariable}=<ISO timestamp> (no default: this deletes data)`);
    return 1;
  }
  return repairSeries(dbPath, { isDryRun: dryRun }, () => {
    // It would match no row, and the run would look as if there had been nothing to undo.
    if (!isComparableTime(since)) {
      say(`ABORT — "${since}" is not a time. Write it like 2026-07-17 12:00:00.`);
      return 1;
    }
    const result = rollback.rollBack(since, { dryRun });
    say(...rollback.targetLines(result));
    if (dryRun) say(`DRY RUN — nothing written. Unset ${dryRunVariable} to apply.`);
    else say(...rollback.outcomeLines(result));
    return dryRun || rollback.isSound(result) ? 0 : 1;
  });
}
