import { dirname, join, resolve, sep } from 'node:path';

/** The folder with the pictures of a series, which goes with the series when it is deleted. */
export function mediaRootFor(dbPath: string): string {
  if (dbPath === '' || dbPath === ':memory:') {
    throw new Error(
      `No media root for an in-memory database (dbPath=${JSON.stringify(dbPath)}). Pass an explicit root — headless callers must inject one.`,
    );
  }
  return join(dirname(dbPath), 'media');
}

/** The full path of a picture. A name that would lead out of the folder is refused, on every system in the same way. */
export function resolveMediaPath(root: string, fileName: string): string {
  const quotedName = JSON.stringify(fileName);
  if (fileName === '' || /[/\\\0]/.test(fileName)) {
    throw new Error(`Refusing a media name containing a path separator: ${quotedName}`);
  }
  if (/^(~|[a-z]:)/i.test(fileName)) throw new Error(`Refusing an absolute media name: ${quotedName}`);
  const path = resolve(root, fileName);
  if (!path.startsWith(resolve(root) + sep)) throw new Error(`Refusing a media path outside its root: ${path}`);
  return path;
}
