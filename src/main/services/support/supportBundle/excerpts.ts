import { beginningOf } from '../../../../shared/common/codePoints';

/** The parts of a text that are kept when there is no room for all of it. */

export const MAX_PROBLEM_LINES = 6;
export const PROBLEM_LINE_MAX = 160;
const HEAD_SHARE = 0.55;

const PROBLEM = /\b(?:error|failed|failure|cannot|unable|exception|throw|fail|could not)\b|\brefus|✗/i;

export const bytesOf = (text: string): number => Buffer.byteLength(text);

export const firstBytes = (text: string, bytes: number): string =>
  new TextDecoder().decode(Buffer.from(text).subarray(0, Math.max(0, bytes)), { stream: true });

/** The last lines that tell of something going wrong. */
export function extractProblemLines(text: string, max = MAX_PROBLEM_LINES): string[] {
  const problems = text.split('\n').filter((line) => PROBLEM.test(line));
  return problems
    .slice(Math.max(0, problems.length - max))
    .map((line) => line.trim())
    .map((line) => (line.length > PROBLEM_LINE_MAX ? `${beginningOf(line, PROBLEM_LINE_MAX)}…` : line));
}

function linesWithin(lines: string[], budget: number): string[] {
  let room = budget;
  const end = lines.findIndex((line) => {
    room -= bytesOf(line) + 1;
    return room < 0;
  });
  return end < 0 ? lines : lines.slice(0, end);
}

const joinLines = (lines: string[]): string => lines.map((line) => `${line}\n`).join('');

/** Keeps how a log began and how it ended, and says what is missing between. */
export function elideMiddle(text: string, keepBytes: number): { text: string; carried: number } {
  const bytes = bytesOf(text);
  if (bytes <= keepBytes) return { text, carried: bytes };
  const lines = text.split('\n');
  const headBudget = Math.floor(keepBytes * HEAD_SHARE);
  const head = linesWithin(lines, headBudget);
  const tail = linesWithin(lines.slice(head.length).reverse(), keepBytes - headBudget).reverse();
  const dropped = `${bytes - bytesOf(joinLines([...head, ...tail]))} bytes / ${lines.length - head.length - tail.length} lines`;
  const elided = `${joinLines(head)}\n[… ${dropped} elided to fit the support bundle — the full log is on her machine …]\n\n${joinLines(tail)}`;
  return { text: elided, carried: bytesOf(elided) };
}
