/*
 * Writes and reads the start of a bundle's inflated stream: the magic, the manifest's length as a
 * little-endian 32-bit number, then the manifest as JSON. manifestBytesOf needs the prefix alone,
 * which tells a reader how much to fetch before parseHeader can take the whole.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { BUNDLE_MAGIC } from '../../../../shared/exchange/bundleFormat';
import { readManifest } from '../../../../shared/exchange/manifest';
import type { BundleManifest } from '../../../../shared/types/exchange/exchange';

/** The magic, and the length of the manifest. */
export const PREFIX_BYTES = 8;

/** Room for some 400,000 files. Writer and reader share it: what can be exported can be imported. */
const MANIFEST_MAX_BYTES = 64 * 1024 * 1024;

export function encodeHeader(manifest: BundleManifest): Buffer {
  const json = Buffer.from(JSON.stringify(manifest));
  if (json.length > MANIFEST_MAX_BYTES) throw new Error('This series has more files than a bundle can list.');
  const prefix = Buffer.alloc(PREFIX_BYTES, BUNDLE_MAGIC);
  // Overwrites the repeated magic that alloc filled in behind the first one. The four bytes fit
  // only if the magic takes up no more than the other four.
  prefix.writeUInt32LE(json.length, BUNDLE_MAGIC.length);
  return Buffer.concat([prefix, json]);
}

export const notABundle = (file: string): Error => new Error(`Not a Taleweft bundle (bad magic): ${file}`);

const unreadable = (file: string): Error => new Error(`Bundle header is truncated or unreadable: ${file}`);

/** The length of the manifest, from the first bytes of the inflated stream. */
export function manifestBytesOf(start: Buffer, file: string): number {
  if (start.length < PREFIX_BYTES || start.toString('latin1', 0, BUNDLE_MAGIC.length) !== BUNDLE_MAGIC) {
    throw notABundle(file);
  }
  const length = start.readUInt32LE(BUNDLE_MAGIC.length);
  // The number comes from the file, so it is checked before a reader collects that many bytes.
  if (length === 0 || length > MANIFEST_MAX_BYTES) throw unreadable(file);
  return length;
}

export function parseHeader(start: Buffer, file: string): { manifest: BundleManifest; payloadOffset: number } {
  // A manifest of 500 bytes puts the payload at 508, counted in the inflated stream and not in the
  // file.
  const payloadOffset = PREFIX_BYTES + manifestBytesOf(start, file);
  // Tells a header that was cut short from one whose JSON is broken.
  if (start.length < payloadOffset) throw unreadable(file);
  let header: unknown;
  try {
    header = JSON.parse(start.toString('utf8', PREFIX_BYTES, payloadOffset));
  } catch (failure) {
    throw new Error(`Bundle header is not readable JSON: ${file} (${messageOf(failure)})`);
  }
  return { manifest: readManifest(header, file), payloadOffset };
}
