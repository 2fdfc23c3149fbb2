import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

/** Files of any size, never whole in memory. */

export const PIECE_BYTES = 1024 * 1024;

/** A file from its start to the end that it had when it was opened. */
export async function* readPieces(path: string): AsyncGenerator<Buffer> {
  const file = await open(path);
  try {
    let bytesLeft = (await file.stat()).size;
    while (bytesLeft > 0) {
      const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(Math.min(bytesLeft, PIECE_BYTES)));
      if (bytesRead === 0) return;
      bytesLeft -= bytesRead;
      yield buffer.subarray(0, bytesRead);
    }
  } finally {
    await file.close();
  }
}

export interface Fingerprint {
  bytes: number;
  sha256: string;
}

/** Counts and hashes the pieces that it is shown; it can be read once. */
export function startFingerprint(): { add(piece: Uint8Array): void; read(): Fingerprint } {
  const hash = createHash('sha256');
  let bytes = 0;
  return {
    add(piece) {
      hash.update(piece);
      bytes += piece.length;
    },
    read: () => ({ bytes, sha256: hash.digest('hex') }),
  };
}

export async function fingerprintOf(path: string): Promise<Fingerprint> {
  const fingerprint = startFingerprint();
  for await (const piece of readPieces(path)) fingerprint.add(piece);
  return fingerprint.read();
}

export const sha256File = async (path: string): Promise<string> => (await fingerprintOf(path)).sha256;

/** Makes a file that isn't there yet of the pieces that `fill` writes, on the disk, and answers what it came to. */
export async function writePieces(
  path: string,
  fill: (write: (piece: Uint8Array) => Promise<void>) => Promise<void>,
): Promise<Fingerprint> {
  const fingerprint = startFingerprint();
  const file = await open(path, 'wx');
  try {
    await fill((piece) => {
      fingerprint.add(piece);
      return file.writeFile(piece);
    });
    await file.sync();
  } finally {
    await file.close();
  }
  return fingerprint.read();
}
