import { asList, asRecord, asText, isOneOf, isRecord, textOrNull } from '../common/unknownValues';
import {
  COLLECTION_LICENSES,
  type CollectionLicense,
  type ListedText,
  type ShelfEntry,
  type UnreadableShelfEntry,
} from '../types/exchange/exchange';
import { COLLECTION_EXTENSION } from './bundleFormat';

/** The list that a shelf keeps of its collections. Anybody may have written it. */

export const COLLECTION_INDEX_FILE = 'collections.json';
const SHELF_FILE_EXTENSIONS = [COLLECTION_EXTENSION];
const SHELF_FILE_MAX_BYTES = 2 * 1024 ** 3;
export const SHELF_INDEX_MAX_BYTES = 1_000_000;
export const SHELF_MAX_REDIRECTS = 5;
export const HEX64 = /^[0-9a-f]{64}$/i;

const MAX_FILE_NAME = 500;
const MAX_SHORT_TEXT = 500;
const MAX_MODELS = 50;
const MAX_TEXTS = 500;

export const isCollectionLicense = (license: unknown): license is CollectionLicense =>
  isOneOf(COLLECTION_LICENSES, license);

/** Whoever wrote it could otherwise turn the direction of the line, and with it the warning that follows the licence. */
export const readLicense = (license: unknown): string | null =>
  textOrNull(license)?.replace(/[\u202a-\u202e\u2066-\u2069]/g, '') ?? null;

const shortText = (value: unknown): value is string => typeof value === 'string' && value.length <= MAX_SHORT_TEXT;

const isHash = (value: unknown): value is string => typeof value === 'string' && HEX64.test(value);

const isListedText = (value: unknown): value is ListedText =>
  isRecord(value) && shortText(value.title) && isHash(value.contentHash);

function percentDecoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

/** Why a listed file name may not be fetched; null when it may. */
export function unsafeShelfFile(file: unknown): string | null {
  if (typeof file !== 'string' || file === '') return 'it names no file';
  if (file.length > MAX_FILE_NAME) return 'its file name is too long';
  if (/[\\:?#]|^\//.test(file)) return 'its file is not a plain path inside the shelf';
  for (const segment of file.split('/').map(percentDecoded)) {
    if (segment === null) return 'its file name is not readable';
    if (/^\.{0,2}$|[/\\]/.test(segment)) return 'its file reaches outside the shelf';
  }
  if (SHELF_FILE_EXTENSIONS.some((extension) => file.toLowerCase().endsWith(extension))) return null;
  return `its file is not a Taleweft collection (${SHELF_FILE_EXTENSIONS.join(' or ')})`;
}

function readEntry(entry: unknown, at: number): ShelfEntry | UnreadableShelfEntry {
  const { name, file, bytes, sha256, license, savedAt, ...lists } = asRecord(entry);
  if (!shortText(name) || name.trim() === '') return { at, name: null, reason: 'it has no name' };
  const refused = (reason: string): UnreadableShelfEntry => ({ at, name, reason });

  const unsafe = unsafeShelfFile(file);
  if (unsafe) return refused(unsafe);
  if (typeof bytes !== 'number' || !Number.isInteger(bytes) || bytes < 1 || bytes > SHELF_FILE_MAX_BYTES) {
    return refused('its size is missing or impossible');
  }
  if (!isHash(sha256)) return refused('its checksum (sha256) is missing or malformed');
  const [models, texts] = [asList(lists.models), asList(lists.texts)];
  if (models.length > MAX_MODELS || !models.every(shortText)) return refused('its list of models is not readable');
  if (texts.length > MAX_TEXTS || !texts.every(isListedText)) return refused('its list of texts is not readable');

  const licenseListed = readLicense(license)?.slice(0, 60) ?? null;
  return {
    file: asText(file),
    name,
    mit: license === 'MIT',
    licenseAsWritten: isCollectionLicense(license) ? null : licenseListed,
    licenseListed,
    models,
    texts: texts.map(({ title, contentHash }) => ({ title, contentHash: contentHash.toLowerCase() })),
    bytes,
    sha256: sha256.toLowerCase(),
    savedAt: asText(savedAt).slice(0, 40),
  };
}

/** One bad entry never spoils the others. */
export function checkShelfIndex(
  data: unknown,
): { ok: true; entries: ShelfEntry[]; unreadable: UnreadableShelfEntry[] } | { ok: false; problem: string } {
  if (!isRecord(data)) return { ok: false, problem: 'it is not an object' };
  if (!Array.isArray(data.collections)) return { ok: false, problem: 'it has no "collections" list' };
  const results = data.collections.map((listed, index) => readEntry(listed, index + 1));
  return {
    ok: true,
    entries: results.filter((entry) => 'file' in entry),
    unreadable: results.filter((entry) => 'reason' in entry),
  };
}
