/*
 * Runs detectChapters over three small books and a piece of plain prose and checks what comes
 * back. Nothing here is stored, so the checks need no empty series. The books are built so that a
 * right count of chapters may still hide a wrong spine, which is why offsets and the tally of
 * rejected candidates are checked as well. Offsets are in code points throughout.
 */
import { codePointCount, sliceByCodepoint } from '../../../../../shared/common/codePoints';
import { detectChapters } from '../../../../services/sections/detection/chapterDetection';
import {
  CASEBOOK,
  CASEBOOK_TITLE,
  type Check,
  FIRST_CONTENTS_ENTRY,
  HEISTS,
  SIGNATURES,
  SPACED_CONTENTS,
} from './fixtures';

function checkCasebook(check: Check): void {
  const { chapters, bookTitle, rejected, confidence } = detectChapters(CASEBOOK);
  const [first, , third] = chapters;
  check(chapters.length === 3, `AC-1 want 3 chapters, got ${chapters.length}`);
  check(first?.title === 'A STORM OVER THE HARBOUR', `AC-1 ch1 title: ${first?.title}`);
  check(third?.title === 'A LETTER IN THE GRATE', `AC-1 ch3 title: ${third?.title}`);
  check(bookTitle === CASEBOOK_TITLE, `AC-1 bookTitle: ${bookTitle}`);
  // The first story contains II. and III. on lines of their own as its inner parts. Those are the
  // two, while the real second and third headings carry titles.
  check(rejected['bare-numeral'] === 2, `AC-1 Trap A: want 2 bare-numeral, got ${rejected['bare-numeral']}`);
  const headings = chapters.flatMap(({ title, headingText }) => [title, headingText]).join('\n');
  for (const signature of SIGNATURES) {
    check(!headings.includes(signature), `AC-1 Trap B: signature ${signature} leaked into the spine`);
  }
  check(!headings.includes('LICENCE'), 'AC-1: a licence line was detected as a chapter');
  check(confidence === 'high', `AC-1 confidence: ${confidence}`);
}

function checkDenseContents(check: Check): void {
  const { chapters, rejected } = detectChapters(HEISTS);
  const [first, , third] = chapters;
  check(chapters.length === 3, `AC-2 Trap C: want 3 chapters, got ${chapters.length}`);
  check(first?.title === 'The Arrest at Saint-Véran', `AC-2 ch1 title: ${first?.title}`);
  check(third?.title === 'The Escape by the River', `AC-2 ch3 title: ${third?.title}`);
  // A contents entry has the same title as its chapter, so the title check alone cannot tell them
  // apart. The text before chapter 1 must hold the first entry whole, which fails if the chapter
  // starts in the contents.
  check(
    sliceByCodepoint(HEISTS, 0, first?.charStart ?? 0).includes(FIRST_CONTENTS_ENTRY),
    'AC-2 Trap D: chapter 1 resolved to the TABLE OF CONTENTS, not the body',
  );
  check(rejected['not-standalone'] === 3, `AC-2 Trap D: want 3 not-standalone, got ${rejected['not-standalone']}`);
}

function checkSpacedContents(check: Check): void {
  const { chapters, rejected } = detectChapters(SPACED_CONTENTS);
  const { charStart = 0, charEnd = 0 } = chapters[0] ?? {};
  const tooShort = rejected['below-min-span'];
  check(chapters.length === 3, `min-span: want 3 chapters, got ${chapters.length}`);
  check(
    sliceByCodepoint(SPACED_CONTENTS, 0, charStart).includes('III. The Third Tale'),
    'min-span: chapter 1 resolved INTO the table of contents — the count was right and the spine was wrong',
  );
  // Forty sentences of 80 code points give a chapter more than 3200, while the contents entry for
  // the first tale spans 19 up to the next entry.
  check(charEnd - charStart > 2000, 'min-span: chapter 1 has a TOC-sized span — it is a listing, not a chapter');
  check(tooShort === 3, `min-span: want 3 below-min-span rejections, got ${tooShort}`);
}

function checkSpans(check: Check, key: string, text: string): void {
  const { chapters } = detectChapters(text);
  for (const { number, headingText, charStart, charEnd } of chapters) {
    const opening = sliceByCodepoint(text, charStart, charStart + codePointCount(headingText));
    // number counts from 1, so as an index it points at the following chapter: chapter 1 looks at
    // chapters[1]. The last one finds undefined and skips the tiling check.
    const next = chapters[number];
    check(charEnd > charStart, `AC-3 ${key} ch${number}: empty span`);
    check(opening === headingText, `AC-3 ${key} ch${number}: slice !== headingText (${JSON.stringify(opening)})`);
    if (next) check(charEnd === next.charStart, `AC-3 ${key} ch${number}: spine does not tile`);
  }
}

function checkPlainProse(check: Check): void {
  const { chapters, confidence, reason, ruleFired } = detectChapters('The tide went out.\n\nNobody followed it.');
  check(chapters.length === 0, `AC-4: want 0 chapters, got ${chapters.length}`);
  check(confidence === 'none', `AC-4: want confidence none, got ${confidence}`);
  check(Boolean(reason), 'AC-4: an empty spine must carry a reason');
  check(ruleFired === 'none', `AC-4: ruleFired should be none, got ${ruleFired}`);
}

export function checkDetection(check: Check): void {
  checkCasebook(check);
  checkDenseContents(check);
  checkSpacedContents(check);
  checkSpans(check, 'casebook', CASEBOOK);
  checkSpans(check, 'heists', HEISTS);
  checkPlainProse(check);
}
