import { rollbackChapterSpine } from '../../../services/ingestion/chapters/chapterSpine';
import { when } from '../../kit/realSeries';
import { rollBackSince } from './rollbackSince';

const survivorsText = (survivors: Record<string, number>): string =>
  Object.entries(survivors)
    .map(([source, count]) => `${source}:${count}`)
    .sort()
    .join(' ') || '(none)';

const titlesOf = (records: { title: string | null }[]): string =>
  records.map(({ title }) => `"${title}"`).join(', ') || '(none)';

/** Removes the chapters that were detected since a time, and the books that this leaves empty. */
export const runChaptersRollback = (dbPath: string): Promise<0 | 1> =>
  rollBackSince(dbPath, {
    name: 'CHAPTERS_ROLLBACK',
    sinceVariable: 'KELMO_CHAPTERS_ROLLBACK_SINCE',
    dryRunVariable: 'KELMO_CHAPTERS_ROLLBACK_DRYRUN',
    rollBack: rollbackChapterSpine,
    targetLines: ({ since, chaptersTargeted, booksTargeted, chaptersKept, booksKept, ...result }) => [
      `targeting ${chaptersTargeted.length} detected chapter(s) created >= ${since}`,
      ...chaptersTargeted.map(({ number, title }) => `  - ch${number} "${title}"`),
      `would then remove ${booksTargeted.length} book(s) left empty: ${titlesOf(booksTargeted)}`,
      ...when(chaptersKept.length, `keeps the chapter(s) that hold your work: ${titlesOf(chaptersKept)}`),
      ...when(booksKept.length, `keeps the book(s) that other records belong to: ${titlesOf(booksKept)}`),
      `must SURVIVE: ${survivorsText(result.survivorsBefore)}`,
      ...result.booksTitleRestored.map(({ from, to }) => `will restore adopted book title: "${from}" -> "${to}"`),
    ],
    outcomeLines: ({ survivorsBefore, survivorsAfter, survivorsHeld, ...result }) => [
      `deleted ${result.chaptersDeleted} chapter(s), removed ${result.booksRemoved} book(s)`,
      `detected chapters remaining (pre-cutoff, untouched): ${result.detectedRemaining - result.chaptersKept.length}`,
      `survivors ${survivorsText(survivorsBefore)} -> ${survivorsText(survivorsAfter)} (MUST be unchanged): ${survivorsHeld ? 'OK' : 'VIOLATED'}`,
      `orphaned chapters (MUST be 0 — the books FK): ${result.orphanChapters}`,
    ],
    isSound: ({ survivorsHeld, orphanChapters }) => survivorsHeld && orphanChapters === 0,
  });
