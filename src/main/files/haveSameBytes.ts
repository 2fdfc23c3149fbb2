import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { PIECE_BYTES } from './filePieces';

/** Compares two files that nobody writes to meanwhile. */
export function haveSameBytes(firstPath: string, secondPath: string): boolean {
  if (statSync(firstPath).size !== statSync(secondPath).size) return false;
  const handles: number[] = [];
  try {
    const [readFirst, readSecond] = [firstPath, secondPath].map((path) => {
      const handle = openSync(path, 'r');
      handles.push(handle);
      const buffer = Buffer.allocUnsafe(PIECE_BYTES);
      return () => buffer.subarray(0, readSync(handle, buffer));
    }) as [() => Buffer, () => Buffer];
    for (;;) {
      const piece = readFirst();
      if (!piece.equals(readSecond())) return false;
      if (piece.length === 0) return true;
    }
  } finally {
    for (const handle of handles) closeSync(handle);
  }
}
