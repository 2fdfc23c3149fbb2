import { isAbsolute, relative, sep } from 'node:path';

/** Whether `path` is something below `folder`; the folder itself is not. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
