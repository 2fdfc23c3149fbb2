export { listChaptersForDocument, resolveChapterAt } from '../../../../db/queries/sections/chapterSpans';
export { makeChapterFromDocument } from './fromDocument';
export { followChapters, persistChapterSpine } from './persist';
export { rollbackChapterSpine } from './rollback';
