import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { COLLECTION_INDEX_FILE } from '../../../../../shared/exchange/shelfIndex';
import { getRawDatabase } from '../../../../db/database';
import { readSeriesReadFacts } from '../../../../db/queries/exchange/seriesTexts';
import { sha256 } from '../../../../files/sha256';
import { readShelf, type ShelfPlace } from '../../../../services/exchange/shelves/readShelf';
import { shelfHistoryFor } from '../../../../services/ingestion/readHistory';
import type { Recorder } from '../../../kit/selfCheck';
import { A, B, C } from './fixture';

/** A saved collection tells who read a text, and a shelf that lists it tells the next reader. */

const WEB_SHELF = 'https://shelf.example/reads/';
const DEAD_SHELF = 'https://dead.example/reads/';

const entry = (name: string, models: string[], contentHash: string, license = 'MIT') => ({
  file: `${name.replace(/\W+/g, '-')}.kelmocollection`,
  name,
  license,
  models,
  texts: [{ title: 'Halloway', contentHash }],
  bytes: 1234,
  sha256: 'a'.repeat(64),
  savedAt: '2026-10-01T00:00:00Z',
});

const listOf = (...collections: ReturnType<typeof entry>[]): string => JSON.stringify({ collections });

function writeShelf(address: string, list: string): ShelfPlace {
  mkdirSync(address);
  writeFileSync(join(address, COLLECTION_INDEX_FILE), list);
  return { kind: 'folder', address };
}

function readerServing(list: string) {
  const client: typeof fetch = async (target) => {
    if (String(target).startsWith(DEAD_SHELF)) throw new Error('getaddrinfo ENOTFOUND dead.example');
    return new Response(list, { headers: { 'content-type': 'application/json' } });
  };
  return (shelf: ShelfPlace) => readShelf(shelf, { client });
}

function checkReadFacts({ ok }: Recorder, copy: string): { models: string[]; hash: string } {
  getRawDatabase().prepare('VACUUM INTO ?').run(copy);
  const { models, texts } = readSeriesReadFacts(copy);
  const hash = texts.find(({ title }) => title === 'Halloway one')?.contentHash ?? '';
  ok(
    '10a  Save As names every model that read it, the new ones included',
    [A, B, C].every((model) => models.includes(model)),
    models.join(', '),
  );
  ok('10b  and the text by its fingerprint', /^[0-9a-f]{64}$/.test(hash), hash || 'none');
  return { models, hash };
}

export async function checkShelves(recorder: Recorder, folder: string): Promise<void> {
  const { ok } = recorder;
  const copy = join(folder, 'series.db');
  const { models, hash } = checkReadFacts(recorder, copy);
  const shelfA = writeShelf(
    join(folder, 'shelf-a'),
    listOf(entry('Halloway, read again', models, hash), entry('Another book', ['model-z'], 'b'.repeat(64))),
  );
  const shelfB = writeShelf(
    join(folder, 'shelf-b'),
    listOf(entry('Halloway, commercial read', ['model-q'], hash, 'Commercial')),
  );
  const reader = readerServing(listOf(entry('Halloway on the web', ['model-w'], hash)));
  const shelves: ShelfPlace[] = [
    ...[shelfA, shelfB],
    { kind: 'https', address: WEB_SHELF },
    { kind: 'https', address: DEAD_SHELF },
    { kind: 'folder', address: join(folder, 'not-there') },
  ];
  const snapshot = (): string =>
    [join(shelfA.address, COLLECTION_INDEX_FILE), join(shelfB.address, COLLECTION_INDEX_FILE), copy]
      .map((file) => sha256(readFileSync(file)))
      .join();

  const before = snapshot();
  const { lines, repeats, unread, checked } = await shelfHistoryFor(hash, shelves, [C], reader);
  const names = lines.map(({ collection }) => collection).sort();
  ok(
    '10c  every shelf entry holding this text is a line (folder and https), and only those',
    names.join('|') === 'Halloway on the web|Halloway, commercial read|Halloway, read again',
    names,
  );
  ok(
    '10d  ★ the loop: the model that read it again is named from the shelf, as a repeat',
    repeats.length === 1 && repeats[0]?.collection === 'Halloway, read again' && repeats[0].models.includes(C),
    repeats.map(({ collection }) => collection),
  );
  ok(
    '10e  a Commercial entry says Commercial',
    lines.find(({ collection }) => collection === 'Halloway, commercial read')?.license === 'Commercial',
  );
  ok(
    '10f  each shelf that could not be read is named with its reason (never silence)',
    unread.length === 2 && unread.every(({ reason }) => reason.length > 10) && checked === 5,
    unread,
  );
  ok('10g  reading the shelves wrote nothing (the shelves’ lists and the series, by sha256)', snapshot() === before);

  const none = await shelfHistoryFor(hash, [], [C], reader);
  ok(
    '10h  with no shelves followed, nothing is said about shelves',
    none.lines.length + none.unread.length + none.checked === 0,
  );
  const stranger = await shelfHistoryFor('c'.repeat(64), [shelfA], [C], reader);
  ok(
    '10i  a text no shelf holds has no lines (the fingerprint, not the title, decides)',
    stranger.lines.length + stranger.unread.length === 0,
  );
}
