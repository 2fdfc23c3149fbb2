import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

/** The program's own source as text, for self-checks that are started in the root of a checkout. */

/** Every source file but the self-checks, which quote what they look for; by its path under `src`, with slashes. */
export const listSourceFiles = (): string[] =>
  readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.endsWith('Smoke.ts'))
    .map((file) => file.replaceAll(sep, '/'))
    .sort();

export const readSource = (file: string): string => readFileSync(join('src', file), 'utf8');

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
