import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { COLLECTION_INDEX_FILE } from '../../../../shared/exchange/shelfIndex';
import type { ShelfIndexEntry } from '../../../../shared/types/exchange/exchange';
import { sha256 } from '../../../files/sha256';
import { writeCollection } from '../../../services/exchange/collections';
import type { ShelfIo } from '../../../services/exchange/shelves/https';
import type { ShelfPlace } from '../../../services/exchange/shelves/readShelf';
import { type PlantedSeries, plantSeries } from '../fixtures';

const BOOK_TEXT = 'The tide came in twice that night, and nobody had seen it.';
export const BOOK_HASH = sha256(BOOK_TEXT);

export const BOOK_ROWS = `
  INSERT INTO documents (id, title, content, content_hash, source_path)
    VALUES ('d1', 'The Book.txt', '${BOOK_TEXT}', '${BOOK_HASH}', 'book.txt');
  INSERT INTO ingestion_runs (id, document_id, kind, provider, models_used, started_at, chunks_submitted)
    VALUES ('r1', 'd1', 'ingest', 'ollama', '["qwen2.5:latest"]', '2026-09-01T10:00:00Z', 4);`;

export const WEB_SHELF: ShelfPlace = { kind: 'https', address: 'https://shelf.example.org/books/' };

/** The network, as far as a table of addresses knows it. */
export const fetcherOf = (routes: Record<string, () => Response>): ShelfIo => ({
  client: async (url) => routes[url]?.() ?? new Response('nope', { status: 404 }),
});

export const writeIndex = ({ address }: ShelfPlace, collections: object[]): void =>
  writeFileSync(join(address, COLLECTION_INDEX_FILE), `\uFEFF${JSON.stringify({ collections })}`);

export interface ShelfFixture {
  /** Also the user data of the machine that follows the shelves. */
  root: string;
  book: PlantedSeries;
  folderShelf: ShelfPlace;
  collectionFile: string;
  good: ShelfIndexEntry;
}

/** A folder with one collection, listed once as it is and six times with one thing changed. */
export async function plantShelf(root: string): Promise<ShelfFixture> {
  const book = await plantSeries(root, 'The Book', 'the-book', BOOK_ROWS);
  const folderShelf: ShelfPlace = { kind: 'folder', address: join(root, 'shelf') };
  const destFile = join(folderShelf.address, 'the-book.kelmocollection');
  const { indexEntry: good } = await writeCollection({ ...book, destFile, name: 'The Book, read', license: 'MIT' });
  const changes = [
    {},
    { name: 'The Book, GPL', license: 'GPL' },
    { name: 'Up and out', file: '../the-book.kelmocollection' },
    { name: 'Encoded', file: '%2e%2e/the-book.kelmocollection' },
    { name: 'Backslash', file: 'sub\\the-book.kelmocollection' },
    { name: 'A program', file: 'setup.exe' },
    { name: 'No checksum', sha256: '' },
  ];
  writeIndex(
    folderShelf,
    changes.map((change) => ({ ...good, ...change })),
  );
  return { root, book, folderShelf, collectionFile: destFile, good };
}
