import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { shelfAddressOf } from '../../../../shared/exchange/shelfAddress';
import { COLLECTION_INDEX_FILE } from '../../../../shared/exchange/shelfIndex';
import type { ShelfUnreadableReason } from '../../../../shared/types/exchange/exchange';
import { listFollowedShelves, unfollowShelf } from '../../../db/queries/exchange/followedShelves';
import { isOpenableLink } from '../../../mainWindow';
import { followShelf } from '../../../services/exchange/shelves/followShelf';
import type { ShelfIo } from '../../../services/exchange/shelves/https';
import { readShelf } from '../../../services/exchange/shelves/readShelf';
import type { Recorder } from '../../kit/selfCheck';
import { fetcherOf, type ShelfFixture, WEB_SHELF } from './shelfFixture';

const INDEX = WEB_SHELF.address + COLLECTION_INDEX_FILE;
const UNSAFE = [
  'http://example.org/shelf/',
  'file:///C:/shelf',
  'https://me:secret@example.org/',
  'ftp://example.org/',
];

export function checkAddresses({ ok }: Recorder): void {
  const parsed = JSON.stringify(shelfAddressOf('https://example.org/me/shelf/collections.json#x'));
  ok(
    '1a. the address of a list means its folder',
    parsed === '{"kind":"https","address":"https://example.org/me/shelf/"}',
    parsed,
  );
  const accepted = [...UNSAFE, 'shelf/here'].filter((typed) => !('problem' in shelfAddressOf(typed)));
  ok('1b. unsafe addresses are refused', accepted.length === 0, accepted);

  const openable = ['https://example.org/page', 'mailto:someone@example.org'];
  const opened = [...openable, ...UNSAFE, 'ms-msdt:/id', 'javascript:alert(1)'].filter(isOpenableLink);
  ok('9. only https and mailto links open outside', opened.join() === openable.join(), opened);
}

export function checkFollowing({ ok }: Recorder, { root, folderShelf: { address } }: ShelfFixture): void {
  const typed = [
    address,
    join(address, COLLECTION_INDEX_FILE),
    join(root, 'not-there'),
    WEB_SHELF.address.slice(0, -1),
  ];
  const [folder, twice, missing, web] = typed.map(followShelf).map((one) => (one.ok ? one.shelf.address : one.problem));
  const listed = listFollowedShelves();
  ok(
    '2a. a folder and an https address are followed',
    folder === address && web === WEB_SHELF.address && listed.length === 2,
    listed,
  );
  ok(
    '2b. a followed folder and a missing one are refused',
    twice === 'You already follow that shelf.' && missing === 'That folder is not there.',
    `twice: ${twice} · missing: ${missing}`,
  );
  unfollowShelf(listed.find(({ kind }) => kind === 'https')?.id ?? '');
  const left = listFollowedShelves().map((shelf) => shelf.address);
  ok(
    '2c. unfollow removed the row and nothing else',
    left.join() === address && existsSync(join(address, COLLECTION_INDEX_FILE)),
    left,
  );
}

const indexAnswers = (body: string | ReadableStream, init?: ResponseInit): ShelfIo =>
  fetcherOf({ [INDEX]: () => new Response(body, init) });

const redirect = (location: string, status = 302): ResponseInit => ({ status, headers: { location } });

const endless = (): ReadableStream => new ReadableStream({ pull: (body) => body.enqueue(Buffer.alloc(100_000, ' ')) });

const UNREADABLE: [string, ShelfIo, ShelfUnreadableReason][] = [
  ['offline', { client: () => Promise.reject(new TypeError('fetch failed')) }, 'offline'],
  ['404', fetcherOf({}), 'not-found'],
  ['500', indexAnswers('', { status: 500 }), 'http-error'],
  ['not json', indexAnswers('<html>'), 'not-json'],
  ['not an index', indexAnswers('{"books":[]}'), 'bad-shape'],
  ['declared too large', indexAnswers('{}', { headers: { 'content-length': '5000000' } }), 'too-large'],
  ['streamed too large', indexAnswers(' '.repeat(1_000_001)), 'too-large'],
  ['without an end', indexAnswers(endless()), 'too-large'],
  ['redirect to http', indexAnswers('', redirect('http://other.example.org/c.json')), 'unsafe-redirect'],
  ['redirect loop', indexAnswers('', redirect(INDEX)), 'unsafe-redirect'],
];

export async function checkReading({ ok }: Recorder, { folderShelf, good }: ShelfFixture): Promise<void> {
  const read = await readShelf(folderShelf);
  const licences = read.ok && read.entries.map(({ mit, licenseAsWritten }) => `${mit}:${licenseAsWritten}`).join();
  ok('3a. a licence that is none of ours leaves its entry readable', licences === 'true:null,false:GPL', read);
  const unreadable = read.ok && read.unreadable.map(({ at }) => at).join();
  ok('3b. each bad entry is listed as unreadable, and spoils no other', unreadable === '3,4,5,6,7', read);

  const wrong: string[] = [];
  for (const [name, io, reason] of UNREADABLE) {
    const answer = await readShelf(WEB_SHELF, io);
    if (answer.ok || answer.reason !== reason) wrong.push(`${name} → ${answer.ok ? 'READ' : answer.reason}`);
  }
  ok('4a. unreadable shelves each say why', wrong.length === 0, wrong.join('; '));

  const elsewhere = 'https://other.example.org/c.json';
  const moved = await readShelf(
    WEB_SHELF,
    fetcherOf({
      [INDEX]: () => new Response('', redirect(elsewhere, 301)),
      [elsewhere]: () => Response.json({ collections: [good] }),
    }),
  );
  ok('4b. an https → https redirect is followed', moved.ok && moved.entries.length === 1, moved);
}
