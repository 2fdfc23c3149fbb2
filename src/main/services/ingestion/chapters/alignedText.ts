import type { Steps } from '../../../../shared/common/steps';
import { hasParagraphInEachLine } from '../../../../shared/sections/paragraphLines';
import { readHeading } from '../../../../shared/sections/readHeading';
import type { StoredDocument } from '../../../../shared/types/ingestion/document';
import { detectChapters } from '../../sections/detection/chapterDetection';
import { areApart } from '../../sections/detection/textBody';
import { listKnown } from './listKnown';
import { readLines, type WrittenLine } from './readLines';
import { findOwners, listStretches } from './stretches';

/** A text beside all that the application knows: which of its lines tell which chapter, and what its headings say by themselves. */
export function* alignText({ id, content }: Pick<StoredDocument, 'id' | 'content'>) {
  const read = yield* readLines(content);
  yield;
  const byHeadings = detectChapters(content);
  yield;
  const known = yield* listKnown(id);
  const told = yield* findOwners(read, known);
  const { allLines, lines } = read;
  const places = new Map(allLines.map(({ start }, at) => [start, at]));
  // Out of a word processor, a text may have no empty line at all.
  const hasNoSpace = hasParagraphInEachLine(content);
  // Above the first heading, a text may go on with a known chapter, whatever its first line looks like.
  const [opening] = byHeadings.chapters;
  const first = lines.findIndex(({ start }) => start === opening?.charStart);
  const isKnown = (title: string): boolean => !!told.owners[first]?.headings.includes(title);
  const goesOn =
    told.owners[first] && readHeading(opening?.headingText ?? '') === null && !lines[first]?.titles.some(isKnown);
  return {
    ...read,
    ...told,
    known,
    stretches: listStretches(told),
    byHeadings,
    headings: new Map(byHeadings.chapters.slice(goesOn ? 1 : 0).map((chapter) => [chapter.charStart, chapter])),
    /** Whether nothing stands right above it or beneath it. */
    isAlone({ start }: WrittenLine): boolean {
      const [above, line, beneath] = [-1, 0, 1].map((step) => allLines[(places.get(start) ?? 0) + step]);
      return hasNoSpace || (areApart(above, line) && areApart(line, beneath));
    },
  };
}
export type AlignedText = ReturnType<typeof alignText> extends Steps<infer Aligned> ? Aligned : never;
