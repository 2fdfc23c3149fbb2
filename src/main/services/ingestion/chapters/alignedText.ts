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
  const text = yield* readLines(content);
  yield;
  const headingSpine = detectChapters(content);
  yield;
  const knownChapters = yield* listKnown(id);
  const ownership = yield* findOwners(text, knownChapters);
  const { allLines, lines } = text;
  const indexByStart = new Map(allLines.map(({ start }, at) => [start, at]));
  // Out of a word processor, a text may have no empty line at all.
  const hasNoSpace = hasParagraphInEachLine(content);
  // A text may begin in the midst of a known chapter. Its first line is then no heading, however much it looks like one.
  const [firstChapter] = headingSpine.chapters;
  const headingAt = lines.findIndex(({ start }) => start === firstChapter?.charStart);
  const isTitleOfOwner = (title: string): boolean => !!ownership.lineOwners[headingAt]?.headings.includes(title);
  const beginsMidChapter =
    ownership.lineOwners[headingAt] &&
    readHeading(firstChapter?.headingText ?? '') === null &&
    !lines[headingAt]?.titles.some(isTitleOfOwner);
  return {
    ...text,
    ...ownership,
    knownChapters,
    stretches: listStretches(ownership),
    headingSpine,
    headingsByStart: new Map(
      headingSpine.chapters.slice(beginsMidChapter ? 1 : 0).map((chapter) => [chapter.charStart, chapter]),
    ),
    /** Whether nothing stands right above it or beneath it. */
    isAlone({ start }: WrittenLine): boolean {
      const [above, line, beneath] = [-1, 0, 1].map((step) => allLines[(indexByStart.get(start) ?? 0) + step]);
      return hasNoSpace || (areApart(above, line) && areApart(line, beneath));
    },
  };
}
export type AlignedText = ReturnType<typeof alignText> extends Steps<infer Aligned> ? Aligned : never;
