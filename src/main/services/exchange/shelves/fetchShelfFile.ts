import { randomUUID } from 'node:crypto';
import { mkdir, realpath, rm, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { createSerialQueue } from '../../../../shared/common/serialQueue';
import { COLLECTION_INDEX_FILE, HEX64, unsafeShelfFile } from '../../../../shared/exchange/shelfIndex';
import { SHELF_UNREADABLE, type ShelfEntry, type ShelfFetchResult } from '../../../../shared/types/exchange/exchange';
import { readPieces, writePieces } from '../../../files/filePieces';
import { isInside } from '../../../files/isInside';
import { failureMessage } from '../../app/failureMessage';
import { getChecked, type ShelfIo, streamCapped } from './https';
import type { ShelfPlace } from './readShelf';

type ListedFile = Pick<ShelfEntry, 'file' | 'bytes' | 'sha256' | 'licenseListed'>;
type Write = (piece: Uint8Array) => Promise<void>;

/** Ends a fetch with the sentence that the author is told. */
class Refusal extends Error {}

const OUTSIDE = 'Refused: the file reaches outside the shelf.';

const wrongSize = (size: number, { bytes }: ListedFile): Refusal =>
  new Refusal(
    `Refused: the file is ${size.toLocaleString()} bytes, and the shelf’s list says ${bytes.toLocaleString()}.`,
  );

export const shelfTempDir = (tempRoot: string): string => join(tempRoot, 'taleweft-shelf');

async function copyFromFolder(folder: string, entry: ListedFile, write: Write): Promise<void> {
  const [shelf, source] = await Promise.all([realpath(folder), realpath(join(folder, entry.file))]).catch(() => {
    throw new Refusal('The file the shelf lists is not in the folder.');
  });
  if (!isInside(shelf, source)) throw new Refusal(OUTSIDE);
  const stats = await stat(source);
  if (!stats.isFile()) throw new Refusal('The file the shelf lists is not a file.');
  if (stats.size !== entry.bytes) throw wrongSize(stats.size, entry);
  for await (const piece of readPieces(source)) await write(piece);
}

async function download(address: string, entry: ListedFile, write: Write, io: ShelfIo): Promise<void> {
  const { client = fetch, timeoutMs = 600_000 } = io;
  const [shelf, source] = [new URL(address), new URL(entry.file, address)];
  if (source.origin !== shelf.origin || !source.pathname.startsWith(shelf.pathname)) throw new Refusal(OUTSIDE);
  const answer = await getChecked(source.href, client, AbortSignal.timeout(timeoutMs));
  if (!answer.ok) {
    const sentence = SHELF_UNREADABLE[answer.reason].replace(COLLECTION_INDEX_FILE, 'file');
    throw new Refusal(answer.detail ? `${sentence} (${answer.detail})` : sentence);
  }
  const length = await streamCapped(answer.res, entry.bytes, write).catch((failure) => {
    // All that the client says of a connection that broke is "terminated".
    throw failure instanceof TypeError ? new Error('the connection broke off. Try again.') : failure;
  });
  if (length === 'too-large') {
    throw new Refusal(
      `Refused: the file is larger than the ${entry.bytes.toLocaleString()} bytes the shelf’s list says.`,
    );
  }
}

async function copyProved({ kind, address }: ShelfPlace, entry: ListedFile, copy: string, io: ShelfIo): Promise<void> {
  const { bytes, sha256 } = await writePieces(copy, (write) =>
    kind === 'folder' ? copyFromFolder(address, entry, write) : download(address, entry, write, io),
  );
  if (bytes !== entry.bytes) throw wrongSize(bytes, entry);
  if (sha256 !== entry.sha256.toLowerCase()) {
    throw new Refusal(
      'Refused: the file does not match the checksum in the shelf’s list, so it may have been changed or damaged.',
    );
  }
}

/** What can't be removed now goes with the next fetch. */
const removeQuietly = (path: string): Promise<void> =>
  rm(path, { recursive: true, force: true }).catch(() => undefined);

/** Each fetch begins by emptying the folder that the one before it writes into. */
const inTurn = createSerialQueue();

/** Copies a listed file into the temporary folder, where it stays only when it is the one that the list describes. */
export async function fetchShelfFile(
  shelf: ShelfPlace,
  entry: ListedFile,
  tempRoot: string,
  io: ShelfIo = {},
): Promise<ShelfFetchResult> {
  const unsafe = unsafeShelfFile(entry.file);
  if (unsafe) return { ok: false, problem: `Refused: ${unsafe}.` };
  if (!HEX64.test(entry.sha256) || !Number.isInteger(entry.bytes) || entry.bytes < 1) {
    return { ok: false, problem: 'Refused: the shelf’s list gives no usable size and checksum for this file.' };
  }
  const folder = shelfTempDir(tempRoot);
  const copy = join(folder, randomUUID() + entry.file.slice(entry.file.lastIndexOf('.')).toLowerCase());
  return inTurn<ShelfFetchResult>(async () => {
    try {
      // The folder itself, not what it holds: anybody could have put a link of that name there.
      await removeQuietly(folder);
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await copyProved(shelf, entry, copy, io);
      return { ok: true, file: copy, licenseListed: entry.licenseListed };
    } catch (failure) {
      await removeQuietly(copy);
      if (failure instanceof Refusal) return { ok: false, problem: failure.message };
      return { ok: false, problem: `The file could not be fetched: ${failureMessage(failure)}` };
    }
  });
}

/** Deletes a fetched copy, and no other file. */
export async function discardFetched(file: string, tempRoot: string): Promise<void> {
  if (isInside(shelfTempDir(tempRoot), file)) await removeQuietly(resolve(file));
}
