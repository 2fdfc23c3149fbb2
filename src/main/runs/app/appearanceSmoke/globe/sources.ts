import { findModule } from '../../../kit/sourceText';

/** The page and its panels as text. A module that has become a folder is all of its files. */

export const textOf = (module: string): string => findModule(module).text;

export const has = (text: string, ...parts: string[]): boolean => parts.every((part) => text.includes(part));

/** From the declaration to the line that closes it. Empty when there is no such function. */
export const bodyOf = (text: string, name: string): string =>
  new RegExp(`^( *)(?:export )?(?:async )?function ${name}\\([\\s\\S]*?^\\1\\}$`, 'm').exec(text)?.[0] ?? '';

/** A component where it is mounted, up to the end of its props. Empty when it isn't mounted. */
export const elementOf = (text: string, name: string): string =>
  new RegExp(`<${name}\\b[\\s\\S]*?/>`).exec(text)?.[0] ?? '';

export const standsBefore = (text: string, first: string, second: string): boolean =>
  text.includes(first) && text.indexOf(first) < text.indexOf(second);
