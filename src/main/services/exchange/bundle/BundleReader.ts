/*
 * Reads a gzip file piece by piece on demand. The constructor starts a pipeline from the file into
 * a gunzip, and read pulls inflated pieces out of it, keeping what it didn't hand on for the next
 * call. All reads share that one position, so the manifest has to be read first and the contents
 * after it in their order. readBundle ties the reader's life to a job and closes it at the end.
 */
import { statSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { createGunzip, type Gunzip } from 'node:zlib';
import type { BundleManifest } from '../../../../shared/types/exchange/exchange';
import { readPieces } from '../../../files/filePieces';
import { manifestBytesOf, notABundle, PREFIX_BYTES, parseHeader } from './header';

const INFLATED_PIECE_BYTES = 256 * 1024;
const GZIP_MAGIC = Buffer.of(31, 139);

/** Inflates a bundle as far as it is asked to and no further, whatever the file holds. It has to be closed. */
export class BundleReader {
  /** Whether the file has ended in the middle of its gzip stream. */
  isCut = false;
  private readonly gunzip: Gunzip;
  private readonly inflated: AsyncIterator<Buffer>;
  private readonly fed: Promise<unknown>;
  private unread: Buffer = Buffer.alloc(0);

  constructor(private readonly file: string) {
    if (!statSync(file, { throwIfNoEntry: false })?.isFile()) throw new Error(`No such bundle: ${file}`);
    this.gunzip = createGunzip({ chunkSize: INFLATED_PIECE_BYTES });
    this.inflated = this.gunzip[Symbol.asyncIterator]();
    // Whoever reads meets the failure.
    this.fed = pipeline(this.compressed(), this.gunzip).catch(() => undefined);
  }

  async readManifest(): Promise<BundleManifest> {
    const pieces: Buffer[] = [];
    await this.read(PREFIX_BYTES, (piece) => void pieces.push(piece));
    // The length is only known once the prefix is here, hence two reads. A prefix that came up
    // short makes manifestBytesOf throw.
    await this.read(manifestBytesOf(Buffer.concat(pieces), this.file), (piece) => void pieces.push(piece));
    return parseHeader(Buffer.concat(pieces), this.file).manifest;
  }

  /** Hands on the next `bytes` bytes; fewer where the bundle ends. */
  async read(bytes: number, take: (piece: Buffer) => void | Promise<void>): Promise<void> {
    let remainingBytes = bytes;
    while (remainingBytes > 0 && (this.unread.length > 0 || (await this.inflateMore()))) {
      // Asked for 10 bytes with 1,000 at hand, it hands on 10 and leaves 990 in unread. Both are
      // views of the same memory, not copies.
      const piece = this.unread.subarray(0, remainingBytes);
      this.unread = this.unread.subarray(piece.length);
      remainingBytes -= piece.length;
      // Awaited, so a slow taker holds back the next piece.
      await take(piece);
    }
  }

  async close(): Promise<void> {
    // Ends the pipeline even if the file was read only in part. Its failure is already caught in
    // the constructor, so waiting for it can't throw.
    this.gunzip.destroy();
    await this.fed;
  }

  private async *compressed(): AsyncGenerator<Buffer> {
    let isFirst = true;
    for await (const piece of readPieces(this.file)) {
      // Tested on the raw bytes before the gunzip gets them, so a file of another kind is named as
      // such instead of failing with a zlib error.
      if (isFirst && !piece.subarray(0, GZIP_MAGIC.length).equals(GZIP_MAGIC)) throw notABundle(this.file);
      isFirst = false;
      yield piece;
    }
  }

  private async inflateMore(): Promise<boolean> {
    try {
      const { done, value } = await this.inflated.next();
      if (!done) this.unread = value;
      return !done;
    } catch (failure) {
      const { code } = failure as NodeJS.ErrnoException;
      if (code === 'Z_DATA_ERROR') {
        throw new Error(`Bundle integrity check failed for ${this.file}. The file was damaged or altered in transit.`);
      }
      // zlib reports an early end of its input with this code. It is treated as the end of the
      // data, so read comes back short and the caller has to look at isCut.
      if (code !== 'Z_BUF_ERROR') throw failure;
      this.isCut = true;
      return false;
    }
  }
}

export async function readBundle<T>(file: string, job: (reader: BundleReader) => Promise<T>): Promise<T> {
  const reader = new BundleReader(file);
  try {
    return await job(reader);
  } finally {
    await reader.close();
  }
}
