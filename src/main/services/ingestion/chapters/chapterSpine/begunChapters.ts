import { getSection } from '../../../../db/queries/sections/sections';
import { writtenHereIn } from '../../../sections/writtenHere';
import { holdsAll } from '../sharedSentences';
import { isWithinText } from './compareWithText';
import type { Handover } from './handover';
import { isNoteFor } from './plannedChapters';
import { type FoundChapter, isBegunAs, isNamesake, type WrittenChapter } from './readChapters';

type Document = Parameters<typeof isWithinText>[3];

/** A chapter that gets its words from a text, and what she had noted there instead, where the text doesn't say that as well. */
interface Begun {
  id: string;
  note: string;
}

/**
 * Finds what she has only begun or noted here: it gets its words from the novel, as a planned chapter does. `own` is what she
 * has written in place of the chapter. Of a text that she had from here, the book knows most chapters, and what she has cut
 * there since is not to come back.
 */
export function openBegun(
  bookId: string,
  document: Document,
  written: readonly WrittenChapter[],
  { found, pairs }: Pick<Handover, 'found' | 'pairs'>,
) {
  const hers = written.filter(({ inBook }) => inBook);
  const isNovelNew = pairs.size === 0 && hers.length * 3 <= found.length * 2;
  const isWrittenHere = writtenHereIn(bookId);

  function findNamesake(chapter: FoundChapter): WrittenChapter | undefined {
    const namesakes = hers.filter((each) => isNamesake(chapter, each));
    return namesakes.find((each) => isBegunAs(chapter, each)) ?? namesakes[0];
  }

  return (chapter: FoundChapter, own = findNamesake(chapter)): Begun | undefined => {
    const row = own && getSection(own.id);
    // A scene that a model wrote has a text of its own.
    if (!row || row.origin === 'promoted') return undefined;
    // Where a text has told more, she has cut the chapter to a few words, or written a variant of it.
    const { charStart, charEnd } = pairs.get(chapter)?.row ?? row;
    const toldBefore = (charEnd ?? 0) - (charStart ?? 0);
    const isNote = isNoteFor(chapter, Math.max(row.body.trim().length, toldBefore));
    const isOnlyOne = hers.every((other) => other === own || !holdsAll(chapter.sentences, other.sentences));
    const isBegun = isNovelNew && row.charStart === null && isOnlyOne;
    if (!isNote && !isBegun) return undefined;
    if (isWithinText(row, isWrittenHere(row), chapter, document)) return { id: row.id, note: '' };
    return isNote ? { id: row.id, note: row.body.trim() } : undefined;
  };
}
