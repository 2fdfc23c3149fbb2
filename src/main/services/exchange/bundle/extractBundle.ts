import { mkdir, statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { BUNDLE_DB_ENTRY } from '../../../../shared/exchange/bundleFormat';
import { formatBytes } from '../../../../shared/exchange/exchangeWords';
import { isUnsafeEntryPath } from '../../../../shared/exchange/manifest';
import type { BundleEntry, BundleManifest } from '../../../../shared/types/exchange/exchange';
import { type Fingerprint, PIECE_BYTES, writePieces } from '../../../files/filePieces';
import { type BundleReader, readBundle } from './BundleReader';

/** Inflates the header and nothing more. */
export const readBundleManifest = (file: string): Promise<BundleManifest> =>
  readBundle(file, (reader) => reader.readManifest());

function assertSafeEntries(entries: BundleEntry[]): void {
  const unsafe = entries.find(({ path }) => isUnsafeEntryPath(path));
  if (unsafe) throw new Error(`Refusing a bundle entry with an unsafe path: ${JSON.stringify(unsafe.path)}`);
  if (!entries.some(({ path }) => path === BUNDLE_DB_ENTRY)) {
    throw new Error(`Bundle contains no ${BUNDLE_DB_ENTRY} — it is not a series.`);
  }
}

/** A small file may unpack to any size, so the size it declares is held against the disk before a byte is written. */
async function assertRoomFor(entries: BundleEntry[], folder: string): Promise<void> {
  const { bavail, bsize, blocks } = await statfs(folder);
  const neededBytes = entries.reduce((sum, { bytes }) => sum + Math.ceil(bytes / bsize) * bsize, 0);
  // Some network drives tell nothing of their size.
  if (blocks === 0 || neededBytes <= bavail * bsize) return;
  throw new Error(
    `This bundle unpacks to ${formatBytes(neededBytes)}, and the disk has only ${formatBytes(bavail * bsize)} free.`,
  );
}

async function unpackEntry(reader: BundleReader, entry: BundleEntry, destDir: string): Promise<Fingerprint> {
  const target = join(destDir, entry.path);
  try {
    await mkdir(dirname(target), { recursive: true });
    return await writePieces(target, (write) => reader.read(entry.bytes, write));
  } catch (failure) {
    if (!/^(EEXIST|ENOTDIR|EISDIR|ENAMETOOLONG)$/.test(String((failure as NodeJS.ErrnoException).code))) throw failure;
    throw new Error(`Refusing a bundle entry whose path is taken or too long: ${JSON.stringify(entry.path)}`);
  }
}

async function unpackEntries(reader: BundleReader, entries: BundleEntry[], destDir: string): Promise<void> {
  let available = 0;
  for (const entry of entries) {
    const { bytes, sha256 } = await unpackEntry(reader, entry, destDir);
    available += bytes;
    if (bytes < entry.bytes) {
      const declared = entries.reduce((sum, listed) => sum + listed.bytes, 0);
      throw new Error(
        `Bundle is truncated: its manifest declares ${declared} bytes of content but only ${available} are present.`,
      );
    }
    if (sha256 !== entry.sha256) {
      throw new Error(
        `Bundle integrity check failed for ${entry.path}: expected ${entry.sha256.slice(0, 12)}…, got ${sha256.slice(0, 12)}…. The file was damaged or altered in transit.`,
      );
    }
  }
}

/** Writes every entry below `destDir`, proved by its size and checksum. What a failure leaves there, the caller removes. */
export function extractBundle(file: string, destDir: string): Promise<{ manifest: BundleManifest; dir: string }> {
  return readBundle(file, async (reader) => {
    const manifest = await reader.readManifest();
    assertSafeEntries(manifest.entries);
    await mkdir(destDir, { recursive: true });
    await assertRoomFor(manifest.entries, destDir);
    await unpackEntries(reader, manifest.entries, destDir);
    // The checksum at the end of the gzip stream is the only one that covers the manifest. What a bundle holds beyond
    // its entries may have no end, though.
    await reader.read(PIECE_BYTES, () => undefined);
    if (reader.isCut) throw new Error(`Bundle ended early while reading ${file}`);
    return { manifest, dir: destDir };
  });
}
