import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

async function filesUnder(folder: string): Promise<string[]> {
  const paths: string[][] = [];
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isFile()) paths.push([join(folder, entry.name)]);
    else if (entry.isDirectory()) paths.push(await filesUnder(join(folder, entry.name)));
  }
  return paths.flat();
}

/** Every file below `dir`, relative to `base` with forward slashes, by code units. Links are not followed. */
export async function listFiles(base: string, dir: string): Promise<string[]> {
  if (!existsSync(dir)) return [];
  return (await filesUnder(dir)).map((path) => relative(base, path).replaceAll(sep, '/')).sort();
}
