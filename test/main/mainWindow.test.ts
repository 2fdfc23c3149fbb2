import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, expect, test } from 'vitest';
import { isOpenableLink, isOwnPage } from '../../src/main/mainWindow';

const own = pathToFileURL(join(import.meta.dirname, '../../src/renderer/index.html')).href;

afterEach(() => {
  delete process.env.KELMO_PAGE_ADDRESS;
});

test.each([
  [own, true],
  [`${own}?from=search#/chapter/7`, true],
  [own.replace('index', 'INDEX').replace('renderer', 'render%65r'), true],
  [own.replace('index', 'other'), false],
  [own.replace('file://', 'file://elsewhere'), false],
  [own.replace('file:', 'https:'), false],
  [`${own}%`, false],
  ['no address', false],
])('the page is at %s: %s', (address, isOwn) => expect(isOwnPage(address)).toBe(isOwn));

test('a served page is every address of its server', () => {
  process.env.KELMO_PAGE_ADDRESS = 'http://localhost:5173/';
  expect(['http://localhost:5173/any', 'http://localhost:5174/', own].map(isOwnPage)).toEqual([true, false, false]);
});

test.each([
  ['https://example.org/a?b=c&d', true],
  ['mailto:someone@example.org?subject=Hello', true],
  ['http://example.org/', false],
  ['https://someone@example.org/', false],
  ['https://:secret@example.org/', false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['no address', false],
])('%s may be opened outside: %s', (address, isOpenable) => expect(isOpenableLink(address)).toBe(isOpenable));
