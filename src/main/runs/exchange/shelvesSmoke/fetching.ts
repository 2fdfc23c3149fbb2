/*
 * Checks fetching from a shelf, both from a folder and over a stubbed web fetcher, and then how
 * the listed licence is compared with the file's own. Good files must arrive whole, and broken or
 * misplaced ones must be refused without leaving a file in the temporary folder. Both checks start
 * from the same shelf fixture and fetch into the same place under its root.
 */
import { cpSync, existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { licenseDisagreement, shelfLicenseLabel } from '../../../../shared/exchange/exchangeWords';
import type { ShelfEntry, ShelfFetchResult } from '../../../../shared/types/exchange/exchange';
import { sha256File } from '../../../files/filePieces';
import { previewBundle } from '../../../services/exchange/bundle/importBundle';
import { writeCollection } from '../../../services/exchange/collections';
import { discardFetched, fetchShelfFile, shelfTempDir } from '../../../services/exchange/shelves/fetchShelfFile';
import { readShelf, type ShelfPlace } from '../../../services/exchange/shelves/readShelf';
import type { Recorder } from '../../kit/selfCheck';
import { fetcherOf, type ShelfFixture, WEB_SHELF, writeIndex } from './shelfFixture';

/**
 * Reads the licence from inside the file, not from the shelf's index; it is undefined when the
 * manifest describes no collection.
 */
const ownLicenseOf = async (file: string, root: string): Promise<string | undefined> =>
  (await previewBundle(file, root)).manifest.collection?.license;

export async function checkFetching({ ok }: Recorder, shelf: ShelfFixture): Promise<void> {
  const { root, folderShelf, collectionFile, good } = shelf;
  const temp = join(root, 'temp');
  const entry = { ...good, licenseListed: good.license };
  const bytes = readFileSync(collectionFile);
  // Starts from a correct entry and overrides single fields, so each refusal below has one cause.
  const fromFolder = (change: Partial<ShelfEntry>) => fetchShelfFile(folderShelf, { ...entry, ...change }, temp);
  // The entry keeps the true size and checksum whatever body is served, which is how a longer or
  // shorter download comes to disagree with it.
  const fromWeb = (body: Buffer) =>
    fetchShelfFile(
      WEB_SHELF,
      entry,
      temp,
      fetcherOf({ [WEB_SHELF.address + good.file]: () => new Response(new Uint8Array(body)) }),
    );
  // Success alone is not enough: the bytes must match the known checksum and the file must open in
  // a preview. Testing `ok` first also narrows the type so that `file` can be read.
  const isWhole = async (fetched: ShelfFetchResult): Promise<boolean> =>
    fetched.ok &&
    (await sha256File(fetched.file)) === good.sha256 &&
    (await ownLicenseOf(fetched.file, root)) === 'MIT';
  const fetchedFiles = (): string[] => readdirSync(shelfTempDir(temp));

  const copied = await fromFolder({});
  ok('5f. folder file fetched, checked, previews as MIT', await isWhole(copied), copied);
  const downloaded = await fromWeb(bytes);
  ok('5g. https file fetched and checked', await isWhole(downloaded), downloaded);
  // The second path is the original collection, which was not fetched into the temporary folder.
  // It is passed on purpose, to show that discarding leaves it in place.
  for (const file of [downloaded.ok ? downloaded.file : '', collectionFile]) await discardFetched(file, temp);
  ok('5h. only a fetched copy is discarded', fetchedFiles().length === 0 && existsSync(collectionFile), fetchedFiles());

  cpSync(collectionFile, join(root, 'outside', good.file));
  // The link inside the shelf leads to an identical copy elsewhere, so size and checksum would
  // match and only the location can be the reason to refuse. The 'junction' type has meaning on
  // Windows only; other systems make an ordinary symbolic link.
  symlinkSync(join(root, 'outside'), join(folderShelf.address, 'link'), 'junction');
  // Each case holds a function, so a fetch starts only when the loop reaches it and a file left
  // behind can be tied to its own case. The last item is a word the problem text must contain.
  const refusals: [label: string, fetching: () => Promise<ShelfFetchResult>, words: string][] = [
    ['5a. size mismatch', () => fromFolder({ bytes: good.bytes + 1 }), 'bytes'],
    ['5b. checksum mismatch', () => fromFolder({ sha256: '0'.repeat(64) }), 'checksum'],
    ['5c. longer body', () => fromWeb(Buffer.concat([bytes, Buffer.from('more')])), 'larger'],
    ['5i. shorter body', () => fromWeb(bytes.subarray(4)), 'bytes'],
    ['5d. traversal', () => fromFolder({ file: `../outside/${good.file}` }), 'outside'],
    ['5e. junction', () => fromFolder({ file: `link/${good.file}` }), 'outside'],
  ];
  for (const [label, fetching, words] of refusals) {
    const fetched = await fetching();
    const isRefused = !fetched.ok && fetched.problem.includes(words);
    ok(`${label} is refused and leaves no file`, isRefused && fetchedFiles().length === 0, [fetched, fetchedFiles()]);
  }
}

export async function checkLicenses(
  { ok }: Recorder,
  { root, book, collectionFile, good }: ShelfFixture,
): Promise<void> {
  const shelf: ShelfPlace = { kind: 'folder', address: join(root, 'shelf-licenses') };
  const destFile = join(shelf.address, 'commercial.kelmocollection');
  // Writing the collection also gives its index entry, whose size and checksum fit the file; the
  // entries listed below alter only the licence.
  const sold = (await writeCollection({ ...book, destFile, name: 'The Book, sold', license: 'Commercial' })).indexEntry;
  cpSync(collectionFile, join(shelf.address, good.file));
  // Four entries over two files: the sold one listed as MIT, the MIT one listed as Commercial, the
  // sold one with no licence, and the MIT one listed correctly.
  writeIndex(shelf, [
    { ...sold, license: 'MIT' },
    { ...good, license: 'Commercial' },
    { ...sold, license: undefined },
    good,
  ]);

  const read = await readShelf(shelf);
  // A shelf that can't be read gives no entries, and then both checks fail, since there is no
  // fourth answer and no labels.
  const entries = read.ok ? read.entries : [];
  const said: (string | null)[] = [];
  for (const entry of entries) {
    const fetched = await fetchShelfFile(shelf, entry, join(root, 'temp'));
    // One answer per entry, in shelf order: a sentence for a disagreement, null for agreement. A
    // failed fetch puts its problem text here, which matches none of the expected answers.
    said.push(
      fetched.ok ? licenseDisagreement(fetched.licenseListed, await ownLicenseOf(fetched.file, root)) : fetched.problem,
    );
  }
  const expected = [
    'The shelf lists this as MIT, but the file itself says Commercial.',
    'The shelf lists this as Commercial, but the file itself says MIT.',
    'The shelf lists no license for this file, but the file itself says Commercial.',
  ];
  // Only the start of each sentence is compared, so more words may follow it. The fourth answer
  // must be exactly null.
  ok(
    '10a. 3 disagreements said, 1 agreement silent',
    expected.every((sentence, at) => said[at]?.startsWith(sentence)) && said[3] === null,
    said,
  );
  const labels = entries.map(({ licenseListed }) => shelfLicenseLabel(licenseListed));
  ok('10b. the shelf view reads the listed licences', labels.join() === 'MIT,Commercial,none listed,MIT', labels);
}
