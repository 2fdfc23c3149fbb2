import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { PIECE_BYTES } from './filePieces';

/** Compares two files that nobody writes to meanwhile. */
export function haveSameBytes(one: string, other: string): boolean {
  if (statSync(one).size !== statSync(other).size) return false;
  const handles: number[] = [];
  try {
    const [here, there] = [one, other].map((path) => {
      const handle = openSync(path, 'r');
      handles.push(handle);
      const buffer = Buffer.allocUnsafe(PIECE_BYTES);
      return () => buffer.subarray(0, readSync(handle, buffer));
    }) as [() => Buffer, () => Buffer];
    for (;;) {
      const piece = here();
      if (!piece.equals(there())) return false;
      if (piece.length === 0) return true;
    }
  } finally {
    for (const handle of handles) closeSync(handle);
  }
}
