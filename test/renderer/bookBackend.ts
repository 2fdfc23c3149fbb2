import type { DesktopWindow } from '../../desktop/types';
import { createBook, listBooks } from '../../src/main/db/queries/sections/books';
import * as sections from '../../src/main/db/queries/sections/sections';
import { registerIpcHandlers } from '../../src/main/ipc-handlers';
import { answer } from '../../src/main/ipc-handlers/frame';
import { GraphClient } from '../../src/main/services/graph/GraphClient';
import { createNextChapter, ensureBook } from '../../src/main/services/sections/chapterFactory';
import { BOOK_CHANNELS } from '../../src/shared/types/ipc/books';
import { openEmptySeries } from '../main/emptySeries';
import type { Answers } from './kit';
import { emptyShelf, type Shelf, seriesNamed, standIn } from './standIn';

const unheard: Partial<DesktopWindow> = { send: () => undefined, onDocument: () => () => undefined };
registerIpcHandlers({ window: unheard as DesktopWindow, graphClient: new GraphClient(), userDataFolder: '' });

/** Asks the program about the series that is open, whichever an earlier test file has shown. */
export const askProgram = (channel: string, ...args: unknown[]) => answer({ channel, args, mark: -1 });

export const programAnswers = (channels: string[]) =>
  Object.fromEntries(channels.map((channel) => [channel, askProgram.bind(null, channel)])) as Answers;

const bookAnswers = programAnswers(Object.keys(BOOK_CHANNELS));

/** A page on an open series whose one book has these chapters, by title and text. */
export function backendWith(chapters: Record<string, string>, more: Answers = {}, look: Partial<Shelf['look']> = {}) {
  openEmptySeries();
  const book = createBook({ number: 1, title: 'The Salt Road' });
  for (const [title, text] of Object.entries(chapters)) {
    const { id } = sections.createAuthoredSection(book.id, title);
    if (text !== '') sections.updateSectionBody(id, text);
  }
  const open = seriesNamed('The Salt Road');
  const shelf = emptyShelf();
  Object.assign(shelf, { series: [open], open, books: listBooks(), look: { ...shelf.look, ...look } });
  return {
    bookId: book.id,
    answers: standIn(shelf, {
      ...bookAnswers,
      'book:ensure': () => ensureBook(open.name),
      'chapter:createNext': (chapter) => createNextChapter(chapter, open.name),
      'editor:setUnsavedTyping': () => undefined,
      ...more,
    }),
  };
}
