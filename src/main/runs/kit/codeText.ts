import { posix } from 'node:path';

/** What searches of the source need in order to tell code from texts. They rely on the formatter's layout. */

const QUOTED = /'(?:\\.|[^'\\\n])*'|"(?:\\.|[^"\\\n])*"|`(?:\\.|[^`\\])*`/;
/** A slash begins a pattern where no value stands before it. */
const PATTERN = /\/(?<=(?:[(,=:!&|?[>]|return)\s*\/)(?:\\.|\[(?:\\.|[^\]\\\n])*\]|[^/\\[\n])+\//;
const TEXTS = new RegExp(`${QUOTED.source}|${PATTERN.source}`, 'g');

/** Blanks quoted texts and patterns, so that a name in a label counts for nothing. Positions stay as they are. */
export const blankTexts = (code: string): string => code.replace(TEXTS, (text) => text.replace(/[^\n]/g, ' '));

/** The position after the call that begins at `start`, in code whose texts are blanked. */
export function endOfCall(code: string, start: number): number {
  let depth = 0;
  for (let at = start; at < code.length; at += 1) {
    if (code[at] === '(') depth += 1;
    if (code[at] === ')' && --depth === 0) return at + 1;
  }
  return code.length;
}

/** The path, without extension, that a relative import in `file` leads to. */
export const importedPath = (file: string, specifier: string): string => posix.join(posix.dirname(file), specifier);

/** Whether `file` is the module at `path`, or lies in the folder that the module has become. */
export const belongsTo = (file: string, path: string): boolean => file === `${path}.ts` || file.startsWith(`${path}/`);
