import { existsSync, mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { groupBy } from '../../../../shared/common/groupBy';
import { messageOf } from '../../../../shared/common/unknownValues';
import { writeWhole } from '../../../files/writeWhole';

/** What a run prints, and the files it leaves in the working folder. */

export const printLines = (lines: string[]): void => console.log(lines.join('\n'));

/** Lines that are printed only in some cases. */
export const when = (holds: unknown, ...lines: string[]): string[] => (holds ? lines : []);

export const traceOf = (failure: unknown): string => (failure instanceof Error && failure.stack) || String(failure);

/** What a tried write answers in a few words. That it throws is a finding too. */
export async function answerOf(act: () => string | Promise<string>): Promise<string> {
  try {
    return await act();
  } catch (failure) {
    return `THREW: ${messageOf(failure)}`;
  }
}

export function refuse(name: string, reason: string, ...advice: string[]): 1 {
  printLines([`${name} FAILED: ${reason}`, ...advice]);
  return 1;
}

/** A missing file and whatever the job throws end the run under its name. */
export async function overFile(name: string, dbPath: string, job: () => Promise<number>): Promise<number> {
  if (!existsSync(dbPath)) return refuse(name, `no database at ${dbPath}`);
  try {
    return await job();
  } catch (failure) {
    return refuse(name, traceOf(failure));
  }
}

/** The beginning of a text, as a specimen in a report. */
export const specimenOf = (text: string, length = 90): string => JSON.stringify(text.slice(0, length));

/** How often each value occurs, in the order in which they are first met. */
export const tally = (values: Iterable<string>): [value: string, count: number][] =>
  Array.from(
    groupBy(values, (value) => value),
    ([value, same]) => [value, same.length],
  );

export const mostFirst = (counts: [string, number][]) => counts.toSorted(([, one], [, other]) => other - one);

export const timeStamp = (): string => new Date().toISOString().replace(/[:.]/g, '-');

/** Makes the folder of a plan's reports, or the one that was chosen in its place. */
export function makeReportFolder(plan: string, chosen?: string): string {
  const folder = resolve(chosen || join('.charter-run', plan));
  mkdirSync(folder, { recursive: true });
  return folder;
}

export const writeJson = (path: string, value: unknown): void => writeWhole(path, JSON.stringify(value, null, 2));

/** A row of a Markdown table; no text in a cell can end it. */
export const tableRow = (cells: (string | number)[]): string =>
  `| ${cells.map((cell) => String(cell).replaceAll('|', '/').replace(/\s+/g, ' ')).join(' | ')} |`;

/** A setting as part of a file's name. */
export const fileTagOf = (setting: string): string => setting.replace(/[^A-Za-z0-9-]/g, '_');

export interface Transcript {
  /** Prints a line and keeps it. */
  say(line: string): void;
  writeTo(path: string): void;
}

export function startTranscript(): Transcript {
  const lines: string[] = [];
  return {
    say(line) {
      console.log(line);
      lines.push(line);
    },
    writeTo: (path) => writeWhole(path, `${lines.join('\n')}\n`),
  };
}
