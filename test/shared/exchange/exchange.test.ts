import { expect, test } from 'vitest';
import {
  bundleCountHeading,
  bundleCountLabel,
  formatBytes,
  orderedBundleCounts,
  seriesHolding,
} from '../../../src/shared/exchange/exchangeWords';
import { shelfAddressOf } from '../../../src/shared/exchange/shelfAddress';
import { checkShelfIndex } from '../../../src/shared/exchange/shelfIndex';
import { fmtMs } from '../../../src/shared/writing/fmtMs';

test('counts of tables that we know come first, the others get words from their names', () => {
  const ordered = orderedBundleCounts({ scene_profiles: 2, record_saves: 1, lexicon_terms: 3, chapters: 30, roles: 0 });
  expect(ordered.map(([table]) => bundleCountHeading(table)).join()).toBe(
    'Chapters and variants,Roles,Saves in History,Scenes,Lexicon terms',
  );
  expect(ordered.map((pair) => bundleCountLabel(...pair)).join()).toBe(
    '30 chapters and variants,0 roles,1 save in History,2 scenes,3 lexicon terms',
  );
});

test('sizes and durations change their unit at the edges', () => {
  expect([1023, 1536, 1.5 * 1024 ** 2].map(formatBytes)).toEqual(['1023 B', '2 KB', '1.5 MB']);
  expect([null, 59_999, 90_000, 119_700].map(fmtMs)).toEqual(['n/a', '60.0s', '1m 30s', '2m 0s']);
});

test('a series that holds several of the texts is named once', () => {
  const texts = ['AB', 'cd', 'constructor'].map((contentHash) => ({ contentHash }));
  expect(seriesHolding(texts, { byHash: { ab: ['Mine'], cd: ['Yours', 'Mine'] } })).toEqual(['Mine', 'Yours']);
});

test.each([
  [' HTTPS://Example.org/a?b=c ', 'https://example.org/a/'],
  ['https://example.org/my-collections.json', 'https://example.org/my-collections.json/'],
  ['C:\\Shelf\\Collections.JSON', 'C:\\Shelf'],
  ['C:\\collections.json', 'C:\\'],
  ['/collections.json', '/'],
])('the shelf at %j', (typed, address) => {
  expect(shelfAddressOf(typed)).toMatchObject({ address });
});

const HASH = 'A'.repeat(64);
const named = (length: number): string => '.kelmocollection'.padStart(length, 'x');

test.each<[string, object, string | undefined]>([
  ['the longest of everything', { file: named(500), models: Array(50).fill('m') }, undefined],
  ['no name', { name: 7 }, 'it has no name'],
  ['a longer file name', { file: named(501) }, 'its file name is too long'],
  ['another host', { file: '//example.org/a.kelmocollection' }, 'its file is not a plain path inside the shelf'],
  ['half an escape', { file: '%e0.kelmocollection' }, 'its file name is not readable'],
  ['an escaped slash', { file: 'a%2Fb.kelmocollection' }, 'its file reaches outside the shelf'],
  ['a terabyte', { bytes: 1024 ** 4 }, 'its size is missing or impossible'],
  ['more models', { models: Array(51).fill('m') }, 'its list of models is not readable'],
  ['a text without a hash', { texts: [{ title: 'One' }] }, 'its list of texts is not readable'],
])('a listed collection with %s', (_, change, reason) => {
  const listed = { name: 'A', file: named(20), bytes: 1, sha256: HASH, ...change };
  expect(checkShelfIndex({ collections: [listed] })).toMatchObject(
    reason ? { entries: [], unreadable: [{ at: 1, reason }] } : { entries: [{ sha256: HASH.toLowerCase() }] },
  );
});

test('a licence on a shelf cannot turn round the words after it', () => {
  const listed = { name: 'A', file: named(20), bytes: 1, sha256: HASH, license: 'GPL\u202e\u2067 3' };
  expect(checkShelfIndex({ collections: [listed] })).toMatchObject({ entries: [{ licenseListed: 'GPL 3' }] });
});
