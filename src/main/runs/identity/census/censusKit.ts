import { CONTEST_CLASSES, type ContestClass } from '../../../../shared/types/identity/identity';
import type { NameGroups } from '../../../services/identity/aliasCensus';

/** What the alias census and the time census share: how they are told what to read, their lines and their checks. */

const piecesOf = (text: string, separator: string): string[] =>
  text
    .split(separator)
    .map((piece) => piece.trim())
    .filter(Boolean);

export const parsePaths = (text = ''): string[] => piecesOf(text, ';');

/** "Ada=Ada|Ada Voss;Tom=Tom|Tommy". A label that comes again keeps its place and takes the later names. */
export function parseGroups(text = ''): NameGroups {
  const groups = new Map<string, string[]>();
  for (const piece of piecesOf(text, ';')) {
    const [label = '', ...rest] = piece.split('=');
    const names = piecesOf(rest.join('='), '|');
    if (label.trim() !== '' && names.length > 0) groups.set(label.trim(), names);
  }
  return groups;
}

export const say = (indent: number, text: string): void => console.log(' '.repeat(indent) + text);

/** "character=2 location=1". */
export const tally = (counts: Iterable<readonly [string, unknown]>): string =>
  [...counts].map(([name, count]) => `${name}=${count}`).join(' ');

export const orNone = (text: string): string => text || '(none)';

/** The classes that occur, in their order; empty when none does. */
export const classTally = (counts: Record<ContestClass, number>): string =>
  tally(CONTEST_CLASSES.filter((klass) => counts[klass] > 0).map((klass) => [klass, counts[klass]]));
