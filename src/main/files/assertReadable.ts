import { closeSync, openSync, readSync } from 'node:fs';
import { PIECE_BYTES } from './filePieces';

/**
 * Fails with what the disk says. SQLite takes a disk that can't be read for a damaged file, and what is done about such a
 * file would lose a whole one. The file has to be closed: SQLite would lose its locks on it.
 */
export function assertReadable(path: string): void {
  const file = openSync(path, 'r');
  try {
    const piece = Buffer.allocUnsafe(PIECE_BYTES);
    while (readSync(file, piece) > 0);
  } finally {
    closeSync(file);
  }
}
