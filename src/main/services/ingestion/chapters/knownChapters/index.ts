import type { Steps } from '../../../../../shared/common/steps';
import type { ChapterSpine } from '../../../../../shared/types/ingestion/chapterSpine';
import type { StoredDocument } from '../../../../../shared/types/ingestion/document';
import { detectChapters } from '../../../sections/detection/chapterDetection';
import { findOpenings } from './findOpenings';
import { joinChapters } from './joinChapters';
import { leaveOut } from './leaveOut';
import { listKnown } from './listKnown';
import { readLines } from './readLines';

/**
 * An export heads what was written here by its title alone, or by nothing, and neither opens a chapter among numbered
 * ones. So these chapters are known by their own words, and the headings of the others are looked for in what is left.
 */

/** The chapters of a text: those that headings open, and those that were written here. */
export function* findChapters({ id, content }: StoredDocument): Steps<ChapterSpine> {
  const read = readLines(content);
  yield;
  let known = yield* listKnown(id, read);
  const openingsOf = (isHeaded: boolean) =>
    findOpenings(
      known.filter((chapter) => chapter.isHeaded === isHeaded),
      known,
      read,
    );
  const written = yield* openingsOf(false);
  const { content: rest, placeOf } = leaveOut(written, read);
  const spine = detectChapters(rest);
  yield;
  if (written.length === 0) {
    if (spine.confidence !== 'low') return spine;
    // A book that was revised in parts may have a number twice, until the next whole draft.
    known = yield* listKnown(id, read, true);
  }
  const detected = spine.chapters.map((chapter) => ({
    ...chapter,
    charStart: placeOf(chapter.charStart),
    charEnd: placeOf(chapter.charEnd),
  }));
  // Without the others, these may be too few or too short to be found, or their numbers have a gap.
  const missed = (yield* openingsOf(true)).filter(
    ({ charStart }) => !detected.some((chapter) => chapter.charStart === charStart),
  );
  // A novel without headings, and a chapter or two that were written here.
  const isUnknown =
    detected.length === 0 && leaveOut([...written, ...missed], read).content.length * 2 > content.length;
  if (isUnknown) return detectChapters(content);
  return joinChapters({ ...spine, bodyEnd: placeOf(spine.bodyEnd), chapters: detected }, written, missed);
}
