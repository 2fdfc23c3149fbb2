import { capitalise } from '../common/capitalise';
import type { CollectionLicense, HeldTexts } from '../types/exchange/exchange';
import { BUNDLE_COUNTED, COUNT_TABLES } from './bundleFormat';

export const LICENSE_MEANING: Record<CollectionLicense, string> = {
  MIT: 'Anyone may use, copy and share it, as the MIT license says.',
  Commercial: 'Ask the owner before using it.',
};
export const LICENSE_NOT_ENFORCED = 'Taleweft records this license and shows it; it does not enforce it.';
export const COLLECTION_HOLDS_TEXT = 'A collection holds the full text of every manuscript in the series.';
export const NOT_MIT_NOTICE =
  'Taleweft cannot offer an MIT license for this collection, so treat it as a likely commercial product, covered by copyright and its owner’s terms of use. You need to own a copy of the book to use it. Keeping to that is your responsibility; Taleweft does not check it.';
export const INSTALL_WITH_NEW_NAME = 'Install with new name';
export const SHELF_PROMISE =
  'Taleweft reads a shelf only when you open it, and never changes it. Before a collection is installed, its size and checksum are checked against the shelf’s list; a file that does not match is refused.';

function wordsFor(table: string): { one: string; many: string } {
  const name = table.replace(/_profiles$/, 's').replaceAll('_', ' ');
  return BUNDLE_COUNTED.find((counted) => counted.table === table) ?? { one: name, many: name };
}

/** "2 saves in History". */
export const bundleCountLabel = (table: string, count: number): string =>
  `${count.toLocaleString()} ${wordsFor(table)[count === 1 ? 'one' : 'many']}`;

export function bundleCountHeading(table: string): string {
  const { many } = wordsFor(table);
  return capitalise(many);
}

/** The tables that we count, in our order; then those that another version counted, in its own. */
export function orderedBundleCounts(counts: Record<string, number>): [table: string, count: number][] {
  const place = (table: string): number =>
    COUNT_TABLES.includes(table) ? COUNT_TABLES.indexOf(table) : COUNT_TABLES.length;
  return Object.entries(counts).sort(([one], [other]) => place(one) - place(other));
}

export const shelfLicenseLabel = (listed: string | null | undefined): string =>
  listed?.trim() ? listed : 'none listed';

/** What to tell the author when a shelf's list and the file itself name different licences; null when they agree. */
export function licenseDisagreement(listed: string | null | undefined, own: string | null | undefined): string | null {
  const [onShelf, inFile] = [listed?.trim() ?? '', own?.trim() ?? ''];
  if (onShelf === inFile) return null;
  const shelf = onShelf ? `The shelf lists this as ${onShelf}` : 'The shelf lists no license for this file';
  const file = inFile ? `the file itself says ${inFile}` : 'the file itself names no license';
  return `${shelf}, but ${file}. The file's own license is the one that installs.`;
}

/** The names of the series that already hold any of the texts. */
export function seriesHolding(texts: { contentHash: string }[], have: Pick<HeldTexts, 'byHash'>): string[] {
  // A stranger's file may give "constructor" for a hash.
  const holders = new Map(Object.entries(have.byHash));
  return [...new Set(texts.flatMap(({ contentHash }) => holders.get(contentHash.toLowerCase()) ?? []))];
}

export const alreadyHaveLine = (seriesNames: string[]): string =>
  `You already have this book: ${seriesNames.map((name) => `“${name}”`).join(', ')}. Installing it again makes another series, which needs a new name.`;

/** The size of a file that travels. */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / (1024 * 1024)).toFixed(1)} MB`;
}
