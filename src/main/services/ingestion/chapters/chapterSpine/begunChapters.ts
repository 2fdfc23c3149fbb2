import { familiesIn, type OutlineRow } from '../../../../db/queries/sections/spine';
import { holdsAll } from '../sharedSentences';
import type { Handover } from './handover';
import type { FoundChapter, WrittenChapter } from './readChapters';

/**
 * Tells what she may only have begun here: that gets its words from the novel, as a planned chapter does. Of a text that she had
 * from here, the book knows most chapters, and what she has cut there since is not to come back.
 */
export function openBegun(
  written: readonly WrittenChapter[],
  outline: readonly OutlineRow[],
  { found, pairs }: Pick<Handover, 'found' | 'pairs'>,
) {
  const hers = written.filter(({ inBook }) => inBook);
  const isNovelNew = pairs.size === 0 && hers.length * 3 <= found.length * 2;
  const { rootOf } = familiesIn(outline);
  return (id: string, chapter: FoundChapter): boolean =>
    isNovelNew &&
    outline.every((row) => row.id === id || rootOf(row.id) !== rootOf(id)) &&
    hers.every((other) => other.id === id || !holdsAll(chapter.sentences, other.sentences));
}
