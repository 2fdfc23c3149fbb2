import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import { stripComments } from './gateSource';

/** The program's own source as text, for self-checks that are started in the root of a checkout. */

export const hasSourceTree = (): boolean => existsSync('src');

/** Every source file by its path under `src`, with slashes. */
export function listAllSourceFiles(): string[] {
  if (!hasSourceTree()) throw new Error(`no src/ at ${resolve('src')} — this gate must run from the repo root`);
  return readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file))
    .map((file) => file.replaceAll(sep, '/'))
    .sort();
}

/** The same without the self-checks, which quote what they look for. */
export const listSourceFiles = (): string[] => listAllSourceFiles().filter((file) => !/Smoke(\.ts$|\/)/.test(file));

const asWritten = (file: string): string => readFileSync(join('src', file), 'utf8');

/** A file with its comments blanked: a comment neither satisfies nor breaks a search. */
export const readSource = (file: string): string => stripComments(asWritten(file));

/** Whether a phrase is written in these files and blanked by `readSource`: proves that a search sees no comments. */
export const standsOnlyInComments = (files: readonly string[], phrase: string): boolean =>
  files.some((file) => asWritten(file).includes(phrase)) && !files.some((file) => readSource(file).includes(phrase));

/**
 * The module of that name wherever it lies, so that moving it breaks no check; one that has become a folder is the
 * text of all its files. Where two have the name, say its folder as well: 'services/tasks'.
 */
export function findModule(name: string): { files: string[]; text: string } {
  const placeOf = (file: string): string | null => {
    const path = `/${file.replace(/\.tsx?$/, '')}/`;
    return path.includes(`/${name}/`) ? path.slice(0, path.indexOf(`/${name}/`)) : null;
  };
  const files = listSourceFiles().filter((file) => placeOf(file) !== null);
  const places = new Set(files.map(placeOf));
  if (places.size !== 1) throw new Error(`${places.size} modules under src are called "${name}", and not one.`);
  return { files, text: files.map(readSource).join('\n') };
}
