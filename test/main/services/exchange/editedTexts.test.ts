/*
 * Checks that chapters still point at the right words after a series is exported to a readable
 * file, edited on disk and imported as a second series. Each test builds its chapters, takes a
 * snapshot with shown(), exports, edits and imports, then compares a new snapshot with the first.
 * shown() is given no series and reads the open database, so the switch to the imported series has
 * to come before the second snapshot.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { getDatabase, getRawDatabase, schema } from '../../../../src/main/db/database';
import { listDocuments } from '../../../../src/main/db/queries/facts/documents';
import { listBooks } from '../../../../src/main/db/queries/sections/books';
import { createAuthoredSection, updateSectionBody } from '../../../../src/main/db/queries/sections/sections';
import { bookOf } from '../../../../src/main/runs/ingestion/chapters/chapterSpineSmoke/fixtures';
import { followText, runChapterSpineDetection } from '../../../../src/main/services/ingestion/chapterSpineRun';
import { makeChapterFromDocument } from '../../../../src/main/services/ingestion/chapters/chapterSpine';
import { ingestSourceText } from '../../../../src/main/services/ingestion/intake/intake';
import { renderArrangement } from '../../../../src/main/services/sections/manuscript';
import { sliceByCodepoint } from '../../../../src/shared/common/codePoints';
import { DEFAULT_MANUSCRIPT_OPTIONS } from '../../../../src/shared/types/sections/manuscript';
import { ask, openHandlerContext } from '../../ipc-handlers/handlerContext';

const NOW = 99;

/** Each chapter's title, with the first line and the end of its text. */
function shown() {
  // A chapter holds only a document id and two offsets, so its words have to be cut from that
  // document's content.
  const texts = new Map(listDocuments().map(({ id, content }) => [id, content]));
  const rows = getDatabase().select().from(schema.chapters).orderBy(schema.chapters.title).all();
  return rows.map(({ title, documentId, charStart, charEnd }) => {
    // Offsets count code points. The wave emoji is one code point but two string units, so a plain
    // slice would be off by one after each emoji.
    const text = sliceByCodepoint(texts.get(documentId ?? '') ?? '', charStart ?? 0, charEnd ?? 0).trim();
    // The last eight characters are exactly "The end." when a chapter's end offset is right. The
    // replaced word lies in neither sample of the scene, so its snapshot can stay equal although
    // its text grows.
    return [title, text.split('\n')[0]?.slice(0, 10), text.slice(-8)];
  });
}

test('chapters keep their words when a name in the text is replaced in a readable file, and only then', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id } = await ask(NOW, 'series:create', { name: 'Salt' });
  const headings = ['I. Salt', 'II. Tar', 'III. Rope', 'IV. Sail'];
  // All four numerals begin with I, so a heading that follows a blank line gets "The end." put
  // before it. The last chapter gets its own when the text is ingested.
  const novel = bookOf('🌊', ...headings.flatMap((heading) => [heading, 30])).replaceAll('\n\nI', '\n\nThe end.\n\nI');
  ingestSourceText('salt.md', `${novel}\n\nThe end.`, 'markdown');
  await runChapterSpineDetection();
  // The words of this chapter stay in the document without a chapter. The import and the later
  // detection must not bring it back.
  getRawDatabase().exec("DELETE FROM chapters WHERE title = 'Tar'");
  const scene = ingestSourceText('scene.md', 'Rain fell, and no matter was closed. The end.', 'markdown').documentId;
  makeChapterFromDocument({ documentId: scene, title: 'Scene', bookTitle: '' });
  const before = shown();
  const file = join(folder, 'salt.md');
  await ask(NOW, 'series:exportReadable', id, file);
  const exported = readFileSync(file, 'utf8');

  // Each replacement makes the text nine characters longer (6 to 15), so offsets copied unchanged
  // would miss.
  writeFileSync(file, exported.replaceAll('matter', 'affair of state'));
  const edited = await ask(NOW, 'series:importReadable', file, 'Edited');
  await ask(NOW, 'series:switch', edited.series.id);
  expect([edited.unplaced, shown()]).toEqual([[], before]);
  expect(await runChapterSpineDetection()).toMatchObject({ chaptersCreated: 0 });

  // This starts again from the untouched export, so the lost numeral is the only change. The
  // document is then named as unplaced.
  writeFileSync(file, exported.replaceAll('III. Rope', 'Rope'));
  expect(await ask(NOW, 'series:importReadable', file, 'Joined')).toMatchObject({ unplaced: ['salt.md'] });
});

test('so do a chapter that a later draft has cut, and one that was written here and came back with an export', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id } = await ask(NOW, 'series:create', { name: 'Salt' });
  const novel = (...headings: string[]) => bookOf('', ...headings.flatMap((heading) => [heading, 30]));
  // Both drafts and the rendered text come in under one title, and each is followed as soon as it
  // is ingested.
  const read = async (text: string) => followText(ingestSourceText('salt.md', text, 'markdown').documentId);
  await read(novel('I. Salt', 'II. Tar', 'III. Rope', 'IV. Sail'));
  await read(novel('I. Salt', 'II. Rope', 'III. Sail'));
  const [book] = listBooks();
  const typed = createAuthoredSection(book?.id ?? '', 'Gulls').id;
  updateSectionBody(typed, 'No matter was closed, and the gulls came back to the quay. The end.');
  // The capitals mark the text that came back: a chapter starting with "# GULLS" reads from the
  // export and not from the section typed here.
  await read(renderArrangement(book?.id ?? '', null, DEFAULT_MANUSCRIPT_OPTIONS).text.replace('Gulls', 'GULLS'));
  const before = shown();
  // The numerals tell the drafts apart. Rope has moved from III to II with the second draft, while
  // Tar, which that draft lacks, still reads "II. Tar" from the first.
  expect(before.map(([title, start]) => [title, start])).toEqual([
    ['Gulls', '# GULLS'],
    ['Rope', 'II. Rope'],
    ['Sail', 'III. Sail'],
    ['Salt', 'I. Salt'],
    ['Tar', 'II. Tar'],
  ]);
  const file = join(folder, 'salt.md');
  await ask(NOW, 'series:exportReadable', id, file);
  writeFileSync(file, readFileSync(file, 'utf8').replaceAll('matter', 'affair of state'));
  const edited = await ask(NOW, 'series:importReadable', file, 'Edited');
  await ask(NOW, 'series:switch', edited.series.id);
  expect([edited.unplaced, shown()]).toEqual([[], before]);
});
