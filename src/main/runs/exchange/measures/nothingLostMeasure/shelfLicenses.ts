/*
 * Builds a folder shelf whose index names other licenses than the files do, then compares what the
 * shelf list and the install preview would say. Planting writes the collection files first and the
 * altered index last. The shelf is then read back, and each book is fetched and previewed through
 * the exchange services. `BOOKS` ties the steps together, as its names are used both for planting
 * and for finding the entries again.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { licenseDisagreement, shelfLicenseLabel } from '../../../../../shared/exchange/exchangeWords';
import { COLLECTION_INDEX_FILE } from '../../../../../shared/exchange/shelfIndex';
import type { ShelfEntry } from '../../../../../shared/types/exchange/exchange';
import { sha256 } from '../../../../files/sha256';
import { previewBundle } from '../../../../services/exchange/bundle/importBundle';
import { writeCollection } from '../../../../services/exchange/collections';
import { fetchShelfFile } from '../../../../services/exchange/shelves/fetchShelfFile';
import { readShelf, type ShelfPlace } from '../../../../services/exchange/shelves/readShelf';
import { withTemporaryRegistry } from '../../../kit/series';
import { plantSeries } from '../../fixtures';
import { APP_VERSION, type Stage } from './stage';

/**
 * Covers both directions of disagreement and a listing without a license. Names are built from the
 * two values, such as `book-commercial-listed-mit` and `book-commercial-listed-null`, so a new
 * pair must differ from the others to keep its name unique.
 */
const BOOKS = [
  { fileLicense: 'Commercial', listedLicense: 'MIT' },
  { fileLicense: 'MIT', listedLicense: 'Commercial' },
  { fileLicense: 'Commercial', listedLicense: null },
].map((book) => ({ name: `book-${book.fileLicense}-listed-${book.listedLicense}`.toLowerCase(), ...book }));

const TEXT = 'The tide came in twice that night.';
/**
 * The hash is worked out from the same constant as the content, so the two agree when the text is
 * edited. The text goes straight into a quoted SQL literal, so it must not contain an apostrophe.
 */
const MANUSCRIPT = `INSERT INTO documents (id, title, content, content_hash, source_path)
  VALUES ('d1', 'The Book.txt', '${TEXT}', '${sha256(TEXT)}', 'book.txt')`;

async function plantShelf(folder: string): Promise<ShelfPlace> {
  const [address, tempDir] = [join(folder, 'shelf'), join(folder, 'tmp')];
  for (const path of [address, tempDir]) mkdirSync(path, { recursive: true });
  const collections: object[] = [];
  for (const { name, fileLicense, listedLicense } of BOOKS) {
    const planted = await plantSeries(folder, name, name, MANUSCRIPT);
    const destFile = join(address, `${name}.kelmocollection`);
    const collection = { name, license: fileLicense, appVersion: APP_VERSION, destFile, tempDir };
    const { indexEntry } = await writeCollection({ ...planted, ...collection });
    // Alters the index entry alone; the file just written keeps `fileLicense`. A null becomes
    // undefined, which `JSON.stringify` leaves out, so the third book's entry has no `license`
    // field at all.
    collections.push({ ...indexEntry, license: listedLicense ?? undefined });
  }
  writeFileSync(join(address, COLLECTION_INDEX_FILE), JSON.stringify({ collections }));
  return { kind: 'folder', address };
}

/**
 * A refused fetch is reported in place of the license, so the remaining books still get their
 * rows. The temporary registry stands in for the user data folder during the preview.
 */
async function previewOf(shelf: ShelfPlace, entry: ShelfEntry, tempRoot: string) {
  const fetched = await fetchShelfFile(shelf, entry, tempRoot);
  if (!fetched.ok) return { license: `fetch refused: ${fetched.problem}`, mismatch: null };
  const { manifest } = await withTemporaryRegistry((userData) => previewBundle(fetched.file, userData));
  const own = manifest.collection?.license;
  // The comparison gets the raw value, possibly undefined; `(none)` is for display and must not
  // reach it as if it were a license.
  return { license: own ?? '(none)', mismatch: licenseDisagreement(fetched.licenseListed, own) };
}

export const compareShelfLicenses: Stage = async ({ folder, say }) => {
  say('\n═══ E — A SHELF THAT NAMES A DIFFERENT LICENSE FROM ITS FILE ═══');
  const shelf = await plantShelf(folder);
  const read = await readShelf(shelf);
  // Without a readable shelf there is nothing to compare, so the reason becomes the stage's answer
  // instead of an exception.
  if (!read.ok) {
    say(`readShelf failed: ${read.reason}`);
    return { readFailed: read.reason };
  }
  const rows: object[] = [];
  for (const { name, listedLicense, fileLicense } of BOOKS) {
    const entry = read.entries.find((listed) => listed.name === name);
    // A book that the shelf doesn't list is named in the transcript but gets no row, so `rows` can
    // be shorter than `BOOKS`.
    if (!entry) {
      say(`${name}: not listed by readShelf`);
      continue;
    }
    const { license, mismatch } = await previewOf(shelf, entry, join(folder, 'fetched'));
    // The left side comes from the index entry and the right side from the file's manifest. For
    // the first book, that sets a listed MIT against a Commercial in the file.
    const shelfShows = `License: ${shelfLicenseLabel(entry.licenseListed)}`;
    const previewShows = `License: ${license}`;
    const { mit, licenseAsWritten } = entry;
    rows.push({ name, listedLicense, fileLicense, shelfShows, previewShows, mit, licenseAsWritten });
    const licenses = `listed ${String(listedLicense).padEnd(10)} file ${fileLicense.padEnd(10)}`;
    const shown = `shelf list shows "${shelfShows}" · Install preview shows "${previewShows}"`;
    say(`${licenses} → ${shown} · a mismatch is said: ${mismatch ? `"${mismatch}"` : 'NOWHERE'}`);
  }
  return { rows };
};
