import { toSafeInteger } from '../common/storedValues';
import { asList, asRecord, asText, isRecord, textOrNull } from '../common/unknownValues';
import type { BundleEntry, BundleManifest, CollectionSettings } from '../types/exchange/exchange';
import { BUNDLE_DB_ENTRY, BUNDLE_FORMAT_VERSION } from './bundleFormat';
import { readLicense } from './shelfIndex';

/** Reads what a bundle says of itself. It may be a stranger's: what only describes it is taken as far as it makes sense. */

const textsOf = (list: unknown): string[] => asList(list).filter((item) => typeof item === 'string');

export function readCollectionSettings(value: unknown): CollectionSettings {
  const settings = asRecord(value);
  const recordsOf = (list: unknown) => asList(list).filter(isRecord);
  return {
    name: asText(settings.name),
    license: readLicense(settings.license) ?? '',
    models: textsOf(settings.models),
    reads: recordsOf(settings.reads).map((reading) => ({
      provider: asText(reading.provider),
      models: textsOf(reading.models),
      startedAt: asText(reading.startedAt),
      contentHash: textOrNull(reading.contentHash),
    })),
    texts: recordsOf(settings.texts).map((text) => ({
      title: asText(text.title),
      contentHash: asText(text.contentHash),
      bytes: toSafeInteger(text.bytes),
    })),
    savedAt: asText(settings.savedAt),
    savedBy: asText(settings.savedBy),
  };
}

const isSize = (bytes: unknown): bytes is number => Number.isSafeInteger(bytes) && Number(bytes) >= 0;

function readEntry(entry: unknown, file: string): BundleEntry {
  const { path, bytes, sha256 } = asRecord(entry);
  if (typeof path !== 'string' || !isSize(bytes) || typeof sha256 !== 'string') {
    throw new Error(`Bundle lists a file without its path, size or checksum: ${file}`);
  }
  return { path, bytes, sha256 };
}

/** `file` only names the bundle in what is thrown. */
export function readManifest(header: unknown, file: string): BundleManifest {
  const { formatVersion, entries, ...described } = asRecord(header);
  if (formatVersion !== BUNDLE_FORMAT_VERSION) {
    throw new Error(
      `This bundle was written in format version ${JSON.stringify(formatVersion) ?? 'unknown'}; this build reads version ${BUNDLE_FORMAT_VERSION}. Update Taleweft and try again.`,
    );
  }
  if (asList(entries).length === 0) throw new Error(`Bundle lists no files: ${file}`);
  const series = asRecord(described.series);
  const counts = Object.entries(asRecord(described.counts)).filter((pair): pair is [string, number] => isSize(pair[1]));
  return {
    formatVersion,
    appVersion: asText(described.appVersion),
    exportedAt: asText(described.exportedAt),
    series: {
      name: asText(series.name).trim() ? asText(series.name) : 'Imported series',
      slug: asText(series.slug),
      description: asText(series.description),
    },
    entries: asList(entries).map((entry) => readEntry(entry, file)),
    tables: textsOf(described.tables),
    counts: Object.fromEntries(counts),
    ...(isRecord(described.collection) && { collection: readCollectionSettings(described.collection) }),
  };
}

/** Whether unpacking an entry could touch anything but a file of its own in the new series' folder. */
export function isUnsafeEntryPath(path: string): boolean {
  const segments = path.split('/');
  if (/\\|^[a-z]:/i.test(path) || path.includes('\0')) return true;
  if (segments.some((segment) => segment === '' || segment === '..')) return true;
  // SQLite plays back a journal that it finds beside a database, and deletes a file that the journal names.
  const first = segments.find((segment) => segment !== '.');
  return first === undefined || first.toLowerCase().startsWith(`${BUNDLE_DB_ENTRY}-`);
}
