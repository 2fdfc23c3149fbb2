/*
 * Sets up three series, two of which hold the same text, and checks what the stored documents and
 * the model report tell of its earlier readings. readSalt writes into whichever series was created
 * last, so the order of the calls in openThreeSeries decides which runs belong where. Dated model
 * listings recorded there are what both tests measure the used models against.
 */
import { writeFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { finishRun, openRun, recordModelUsed } from '../../../src/main/db/queries/ingestion/ingestionRuns';
import { recordListing } from '../../../src/main/services/ai/modelRoster';
import { ingestSourceText } from '../../../src/main/services/ingestion/intake/intake';
import { storedTextSource } from '../../../src/main/services/ingestion/storedTexts';
import { ask, openHandlerContext } from './handlerContext';

const [OLDER, NEWER] = ['claude-sonnet-4-5', 'claude-sonnet-4-6'];

/** Stores the one text that all series of a test share, as read by each of those. */
function readSalt(...readers: [provider: string, model: string][]): string {
  // The double space is deliberate: the text must come back unchanged, yet count as three words.
  const { documentId } = ingestSourceText('Salt', 'one two  three');
  for (const [provider, model] of readers) {
    // The id is provider and model joined, so a pair repeated within one call would give the same
    // id twice. Here and There both use the first pair, each in its own series.
    const run = openRun({ id: provider + model, kind: 'ingest', provider, documentId });
    recordModelUsed(run, model);
    finishRun(run, 'done');
  }
  return documentId;
}

/** "There" and the open "Here" hold the same text; the file of "Broken" is no database. */
async function openThreeSeries(): Promise<{ here: string; there: string }> {
  // Registered before anything else, so the context is closed even if a later step of the setup
  // fails.
  onTestFinished((await openHandlerContext()).close);
  expect(await ask(0, 'documents:stored')).toEqual([]);
  const broken = await ask(0, 'series:create', { name: 'Broken' });
  await ask(1, 'series:create', { name: 'There' });
  const there = readSalt(['anthropic', OLDER], ['pasted', NEWER], ['ollama', 'gone:7b'], ['google', 'never-listed']);
  await ask(2, 'series:create', { name: 'Here' });
  const here = readSalt(['anthropic', OLDER]);
  // Overwritten only after the other two series were created, when Broken is no longer the open
  // one. It should then show up as unread instead of making the questions fail.
  writeFileSync(broken.dbPath, 'not a database, and long enough to be taken for the header of one');

  recordListing('anthropic', [{ id: OLDER, created: '2025-09-01' }], '2026-01-01');
  // The later listing adds NEWER, while gone:7b is absent from the second ollama listing and so
  // counts as gone from 2026-01-02. Nothing is listed for google, whose model stays unchecked.
  recordListing('anthropic', [{ id: OLDER }, { id: NEWER, created: '2026-02-01' }], '2026-03-01');
  recordListing('ollama', [{ id: 'gone:7b' }], '2026-01-01');
  recordListing('ollama', [{ id: 'other:7b' }], '2026-01-02');
  return { here, there };
}

test('a stored text tells who read it in any series, and is handed on only while its fingerprint holds', async () => {
  const { here, there } = await openThreeSeries();
  ingestSourceText('Unread', 'four');
  const [unread, salt] = await ask(3, 'documents:stored');
  expect(unread).toMatchObject({ title: 'Unread', words: 1, history: { lines: [] }, news: [] });
  expect(salt).toMatchObject({ documentId: here, words: 3, history: { unread: [{ series: 'Broken' }] } });
  expect(salt?.history.lines.map(({ series }) => series)).toEqual(['Here', 'There', 'There', 'There', 'There']);
  // Joining turns a missing value into an empty place: OLDER has a newer model but no date of
  // disappearance, so its line ends in a comma.
  expect(salt?.news.map((news) => Object.values(news).join()).sort()).toEqual([
    `${OLDER},key,${NEWER},`,
    `${NEWER},pasted,,`,
    'gone:7b,local,,2026-01-02',
    'never-listed,key,,',
  ]);

  expect(storedTextSource(here)).toEqual({ ok: true, text: 'one two  three', label: 'Salt' });
  expect(storedTextSource(there)).toMatchObject({ why: expect.stringContaining('not in the series that is open') });
  // Changes the content behind the application's back and leaves the recorded fingerprint as it
  // was, so the same id that worked above is now refused.
  getRawDatabase().exec("UPDATE documents SET content = 'altered'");
  expect(storedTextSource(here)).toMatchObject({ why: expect.stringContaining('“Salt” no longer matches') });
});

test('the model report names the books of each model, and what is new since the last look', async () => {
  await openThreeSeries();
  // The tuple type keeps a call without an argument apart from one with null: the first measures
  // against the look that was stored, the second against none, so nothing is new.
  async function statuses(...since: [] | [null]): Promise<string[]> {
    const { groups } = await ask(3, 'models:report', ...since);
    return groups.flatMap(({ rows }) => rows.map(({ model, status }) => `${model} ${status}`));
  }
  const { groups, unread } = await ask(3, 'models:report');
  expect(unread).toMatchObject([{ series: 'Broken' }]);
  expect(groups.map(({ checkedAt }) => checkedAt)).toEqual(['2026-03-01', null, '2026-01-02']);
  const books = groups.flatMap(({ rows }) => rows.flatMap((row) => row.books));
  // One sentence covers both series in which OLDER read the text. The pasted reading by NEWER gets
  // no sentence.
  expect(books.map(({ sentence, series }) => `${sentence} / ${series.sort()}`)).toEqual([
    `Salt was read by ${OLDER}; newer: ${NEWER} / Here,There`,
    'Salt was read by never-listed / There',
    'Salt was read by gone:7b, which is no longer on this computer / There',
  ]);

  // This date falls between the two anthropic listings: OLDER was listed before it and NEWER only
  // on 2026-03-01, so NEWER alone is new.
  await ask(3, 'models:reportSeen', '2026-02-01');
  const others = [`${OLDER} listed`, 'never-listed not-checked', 'other:7b listed', 'gone:7b retired'];
  expect(await statuses()).toEqual([`${NEWER} new`, ...others]);
  expect(await statuses(null)).toEqual([`${NEWER} listed`, ...others]);
});
