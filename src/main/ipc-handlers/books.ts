import * as arrangements from '../db/queries/sections/arrangements';
import { createBook, getBook, listBooks, updateBook } from '../db/queries/sections/books';
import { countNamingSection } from '../db/queries/sections/chapterNumbers';
import { createChapter, getChapter, listChapters, updateChapter } from '../db/queries/sections/chapters';
import * as sections from '../db/queries/sections/sections';
import { getTypedChapter, listTypedChapters } from '../db/queries/sections/typedChapters';
import { currentSeries } from '../db/queries/series/series';
import { keepTyped } from '../services/app/unsavedTyping';
import { createNextChapter, ensureBook } from '../services/sections/chapterFactory';
import { listChapterRoster } from '../services/sections/chapterRoster';
import { previewArrangement, renderArrangement } from '../services/sections/manuscript';
import { saveQuestionFor, writeManuscript } from '../services/sections/manuscriptFile';
import { previewBrief } from '../services/writing/brief';
import { assembleBriefFile, briefSaveQuestion, writeBriefFile } from '../services/writing/brief/briefFile';
import { cancelPlanning } from '../services/writing/room/chapterPlanning';
import { getHandlerContext, handle } from './frame';

const openSeriesName = (): string => currentSeries()?.name ?? '';

export function registerBookChannels(): void {
  handle('book:list', () => listBooks());
  handle('book:get', (id) => getBook(id));
  handle('book:create', (book) => createBook(book));
  handle('book:ensure', () => ensureBook(openSeriesName()));
  handle('book:update', (id, changes) => updateBook(id, changes));

  handle('chapter:list', (bookId) => listChapters(bookId));
  handle('chapter:get', (id) => getChapter(id));
  handle('chapter:create', (chapter) => createChapter(chapter));
  handle('chapter:update', (id, changes) => updateChapter(id, changes));
  // With a gap left open, the next chapter's number would no longer be its place in the book.
  handle('chapter:delete', (id) => void sections.deleteSection(id));
  handle('chapter:cancelPlanning', (id) => cancelPlanning(id));
  handle('chapter:createNext', (chapter) => createNextChapter(chapter, openSeriesName()));

  handle('section:list', (bookId) => sections.listSectionsForBook(bookId));
  handle('section:get', (id) => sections.getSection(id));
  handle('section:create', (bookId, title) => sections.createAuthoredSection(bookId, title));
  handle('section:setBody', (id, text) => sections.updateSectionBody(id, text));
  handle('section:rename', (id, title) => sections.renameSection(id, title));
  handle('section:setIntent', (id, intent) => sections.setSectionIntent(id, intent));
  handle('section:reorder', (bookId, orderedIds) => sections.reorderSections(bookId, orderedIds));
  handle('section:delete', (id) => sections.deleteSection(id));
  handle('section:lineage', (bookId) => sections.listSectionLineage(bookId));
  handle('section:countNaming', (id) => countNamingSection(id));
  handle('section:spawnVariant', (sourceId, reason, title) => sections.spawnVariant(sourceId, reason, title));
  handle('section:place', (id) => sections.placeSectionInBook(id));
  handle('section:append', (id) => sections.appendToRelativeInBook(id));
  handle('section:getTyped', (id) => getTypedChapter(id));
  handle('section:listTyped', listTypedChapters);
  handle('section:keepTyped', (id, typed) => keepTyped(id, typed));

  handle('arrangement:list', (bookId) => arrangements.listArrangements(bookId));
  handle('arrangement:ensureDefault', (bookId) => arrangements.ensureDefaultArrangement(bookId));
  handle('arrangement:create', (bookId, name) => arrangements.createArrangement(bookId, name));
  handle('arrangement:rename', (id, name) => arrangements.renameArrangement(id, name));
  handle('arrangement:setNotes', (id, notes) => arrangements.setArrangementNotes(id, notes));
  handle('arrangement:setOrder', (id, orderedIds) => arrangements.setArrangementOrder(id, orderedIds));
  handle('arrangement:makeWorking', (id, options) => arrangements.makeArrangementWorking(id, options));
  handle('arrangement:delete', (id) => arrangements.deleteArrangement(id));
  handle('roster:list', (bookId, arrangementId) => listChapterRoster(bookId, arrangementId ?? null));

  handle('manuscript:preview', (bookId, arrangementId, options) => previewArrangement(bookId, arrangementId, options));

  // The text is made before anything waits, so it is that of the series open at the request.
  handle('manuscript:export', async (bookId, arrangementId, options, destination) => {
    const manuscript = renderArrangement(bookId, arrangementId, options);
    const question = saveQuestionFor(manuscript.report, options.format);
    const destFile = destination ?? (await getHandlerContext().window.chooseSaveFile(question));
    return destFile ? writeManuscript(destFile, manuscript) : { cancelled: true };
  });

  handle('brief:preview', (chapterId, arrangementId, options) => previewBrief(chapterId, arrangementId, options));
  handle('brief:export', async (chapterId, arrangementId, options, destination, instruction = '') => {
    const brief = assembleBriefFile(chapterId, arrangementId, options, instruction);
    const question = briefSaveQuestion(brief.report, options.format);
    const destFile = destination ?? (await getHandlerContext().window.chooseSaveFile(question));
    return destFile ? writeBriefFile(destFile, brief) : { cancelled: true };
  });
}
