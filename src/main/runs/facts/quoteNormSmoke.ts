/*
 * Runs the quote locator over three short texts to pin down which differences it forgives and when
 * it must refuse. Curly quotes, dashes, ellipses, soft hyphens and line breaks may differ;
 * letters, accents and case may not. A second group covers phrases that occur twice, where a
 * window of text decides whether a place is unique. Most refusals stand beside a control that
 * differs in one respect and succeeds, so that a null is not mistaken for a plain miss. Expected
 * positions are counted in code points, the unit of the spans.
 */
import { clearEvidenceCache } from '../../../shared/facts/quotes/documentIndex';
import { locateQuote } from '../../../shared/facts/quotes/quoteLocator';
import type { CodePointSpan, QuoteSpan } from '../../../shared/types/facts/citation';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { cpOf, slicesBack } from './plainCodePoints';

/**
 * Written as an escape because the character is invisible in most editors and could be lost
 * unnoticed.
 */
const SHY_LITERAL = '\u00ad';

/**
 * The lines are joined by real line breaks, so a claim that runs from "could" to "say" also
 * crosses a hard wrap. The words second harbour stand in both chapters, but with quotation marks
 * only in the first.
 */
const TYPOGRAPHY = [
  'CHAPTER ONE',
  '',
  'Ines Corvo called the wreck her “second harbour”. Nobody on the quay could',
  'say whether she meant it — the tide was out, and so was her temper.',
  'The gulls had the place to themselves until the ferry came.',
  'They asked the whole street for Ines Corvo… and nobody had seen her.',
  'By evening even the children had stopped looking.',
  '',
  'CHAPTER TWO',
  '',
  '«Personne ne trouve Irène», dit-il, and he shut the harbourmaster’s ledger.',
  'A short résumé of the voyage lay beside it, the words second harbour struck out.',
  `A gentle${SHY_LITERAL}man in grey stood on the stairs, a paper ★ pinned to his coat.`,
].join('\n');

/**
 * The rocket is one code point but two UTF-16 units, so from there on the two ways of counting
 * differ by one.
 */
const ASTRAL = 'They let off a 🚀 at dawn and cheered the “bold venture” — nobody on the pier looked back… twice.';

/**
 * Two kinds of doubling are built in: "said the pilot" occurs twice in chapter one and not in
 * chapter two, while "the pilot came out" occurs once in each. "The harbour bell" occurs once,
 * across a line break.
 */
const REPEATING = [
  'CHAPTER ONE',
  '',
  '“Not with this wind,” said the pilot. The lamp swung over the table.',
  'Towards six the pilot came out with a rope and looked at the sky.',
  '“Not with this wind,” said the pilot, and he went in again.',
  '',
  'CHAPTER TWO',
  '',
  'At noon the pilot came out without his coat. The harbour',
  'bell had not rung since the spring, and he seemed to listen for it.',
].join('\n');

/** The two chapters of a fixture, each as its span. */
function chaptersOf(text: string): { one: CodePointSpan; two: CodePointSpan } {
  // The start of chapter two also serves as the end of chapter one. The end of a span is
  // exclusive, so the heading belongs to the second chapter alone.
  const second = cpOf(text, text.indexOf('CHAPTER TWO'));
  return { one: { charStart: 0, charEnd: second }, two: { charStart: second, charEnd: [...text].length } };
}

/**
 * Collapses whitespace on both sides first, so that a phrase broken over two lines is still
 * counted.
 */
function countOccurrences(text: string, literal: string): number {
  const plain = text.replace(/\s+/g, ' ');
  const sought = literal.replace(/\s+/g, ' ');
  let count = 0;
  // Moves on by one character, not by the length of the phrase, so overlapping occurrences count
  // separately.
  for (let at = plain.indexOf(sought); at !== -1; at = plain.indexOf(sought, at + 1)) count += 1;
  return count;
}

/**
 * Covers what happens when a phrase fits in more than one place. The first check counts the
 * phrases independently of the locator, since the rest mean nothing unless the text is doubled as
 * intended.
 */
function checkRepeats(check: Recorder['ok']): void {
  const chapters = chaptersOf(REPEATING);
  const speechTag = 'said the pilot';
  const entrance = 'the pilot came out';
  const opening = 'The harbour bell had not rung since';
  const locate = (quote: string, window?: CodePointSpan, rules?: { confine?: boolean; refuseAmbiguous?: boolean }) =>
    locateQuote('doc-ambiguity', REPEATING, quote, window, rules);
  const refusing = { refuseAmbiguous: true };

  const counts = [speechTag, entrance, opening].map((literal) => countOccurrences(REPEATING, literal)).join(' / ');
  check('9a0. CONTROL ★ the fixture really is doubled the two ways §9 needs', counts === '2 / 2 / 1', counts);
  check(
    '9a. AC-1 ★★ refuseAmbiguous REFUSES a claim occurring twice INSIDE the window (the coin flip)',
    locate(speechTag, chapters.one, refusing) === null,
    'it placed one of the two — this is the defect 30-06 exists to close',
  );
  check(
    '9b. CONTROL ★★ the SAME call with the flag off still places it — 9a refuses, it does not miss',
    locate(speechTag, chapters.one) !== null,
    "the default moved, which would mean 30-03's pinned boundary shifted under every other caller",
  );
  // Chapter two does not contain the phrase, so a hit could come only from the wider text, and
  // there it occurs twice.
  check(
    '9c. AC-2 ★★ …and REFUSES the document-wide fallback when the book holds several occurrences',
    locate(speechTag, chapters.two, refusing) === null,
    'it fell back to occurrence #1 in a chapter the window explicitly excluded',
  );

  // indexOf finds the first occurrence, the one in chapter one, which is also the one that the
  // window should select.
  const entranceStart = cpOf(REPEATING, REPEATING.indexOf(entrance));
  const entered = locate(entrance, chapters.one, refusing);
  check(
    '9d. AC-3 ★★ a claim doubled in the BOOK but unique in its WINDOW still resolves — the window disambiguates',
    entered?.charStart === entranceStart,
    entered
      ? `charStart=${entered.charStart}, expected ${entranceStart}`
      : 'REFUSED — this would refuse 476 rows instead of 21, and 12,365 correct citations would become queue rows',
  );
  check(
    "9d2. AC-3 and its span still slices back to the document's own text",
    entered !== null && slicesBack(REPEATING, entered),
  );
  // Without a window both copies count and the claim is refused, so the success in 9d must come
  // from the window.
  check(
    '9d3. CONTROL ★ that same claim IS doubled document-wide — 9d proves disambiguation, not uniqueness',
    locate(entrance, undefined, refusing) === null,
    'unwindowed it resolved, so 9d never exercised the window preference',
  );

  const flagged = locate(opening, chapters.two, refusing);
  // Comparing the serialised results covers the whole span, its text as well as both ends.
  check(
    '9e. AC-3 ★ a claim occurring ONCE resolves identically with the flag ON and OFF — same span, same text',
    flagged !== null && JSON.stringify(flagged) === JSON.stringify(locate(opening, chapters.two)),
    'the flag moved a single-occurrence span, which it must never do',
  );
  check(
    '9f. AC-1 confine:true ALSO counts under the flag — a refrain repeated inside one chunk is refused',
    locate(speechTag, chapters.one, { confine: true, refuseAmbiguous: true }) === null,
  );
  // Confinement by itself does not demand uniqueness; it takes the flag from 9f to turn the same
  // call into a refusal.
  check(
    '9g. CONTROL ★★ confine:true WITHOUT the flag still takes the first contained hit — the sweep is unmoved',
    locate(speechTag, chapters.one, { confine: true }) !== null,
    'the sweep now refuses what it was ruled to place',
  );
}

/** Proves that the quote locator forgives typography, and nothing else, and never moves a span. */
function checkTypography(check: Recorder['ok']): void {
  const chapters = chaptersOf(TYPOGRAPHY);
  const locate = (quote: string, window?: CodePointSpan, confine = false): QuoteSpan | null =>
    locateQuote('doc-fixture', TYPOGRAPHY, quote, window, { confine });

  // One claim combines three differences: straight quotation marks, a hyphen for the em dash, and
  // spaces where the text has line breaks.
  const typed = locate(
    'the wreck her "second harbour". Nobody on the quay could say whether she meant it - the tide was',
  );
  check('1. AC-1 an ASCII-rendered quote resolves against curly quotes + an em dash + a hard wrap', typed !== null);
  // The follow-up checks need a span, so they are recorded only after a hit. A miss therefore also
  // lowers the number of checks below the planned one.
  if (typed) {
    check(
      '1b. AC-1 the code-point slice from charStart to charEnd equals the stored quote (17-02, unbroken by the fold)',
      slicesBack(TYPOGRAPHY, typed),
    );
    check(
      "1c. AC-1 the stored quote is THE DOCUMENT'S typography, never the model's rendering",
      typed.quote.includes('“second harbour”') && typed.quote.includes('—'),
      JSON.stringify(typed.quote.slice(0, 60)),
    );
  }

  // Two differences at once: straight marks for guillemets, which is forgiven, and e for è, which
  // is not. The next check restores the accent alone and must succeed.
  check(
    '2. guillemets fold to quotes — but NOT the accented e, so this must MISS',
    locate('"Personne ne trouve Irene"') === null,
    'matched, which would mean diacritics are being folded',
  );
  const french = locate('"Personne ne trouve Irène", dit-il');
  check('2b. the same quote WITH the accent intact resolves through the guillemets', french !== null);
  if (french) {
    check(
      '2c. its span slices back exactly, guillemets and all',
      slicesBack(TYPOGRAPHY, french) && french.quote.startsWith('«'),
    );
  }

  const dotted = locate('They asked the whole street for Ines Corvo...');
  check("3. AC-1 '...' matches the document's single '…' character", dotted !== null);
  if (dotted) check('3b. and its span still slices back exactly', slicesBack(TYPOGRAPHY, dotted));
  // The single … is matched as three dots, and this claim stops after two of them. A span cannot
  // end inside a code point, so it has to take in the whole character.
  const cutShort = locate('They asked the whole street for Ines Corvo..');
  check('3c. a needle ending MID-expansion still brackets the whole source codepoint', cutShort !== null);
  if (cutShort) {
    check(
      '3d. mid-expansion span ends after the full … and slices back exactly',
      slicesBack(TYPOGRAPHY, cutShort) && cutShort.quote.endsWith('…'),
      cutShort.quote.slice(-12),
    );
  }

  check(
    '4. AC-2 CONTROL: "resume" does NOT match "résumé" — the fold is typography, never letters',
    locate('A short resume of the voyage') === null,
    'MATCHED — a citation now points at a different word',
  );
  check('4b. AC-2 CONTROL: case is not folded either', locate('A short RÉSUMÉ of the voyage') === null);
  check(
    '4c. AC-2 a real word-level difference simply does not resolve',
    locate('A short quarrel about the anchor') === null,
  );

  const phrase = '“second harbour”';
  const phraseStart = cpOf(TYPOGRAPHY, TYPOGRAPHY.indexOf(phrase));
  // The marked phrase lies in chapter one, outside this window. Chapter two has the same words
  // without marks, and those must not be accepted in its place.
  const moved = locate(phrase, chapters.two, true);
  check(
    '5. AC-3 confine:true REFUSES a hit outside the window (no fallback to the wider document)',
    moved === null,
    `resolved to ${moved?.charStart} — a span that MOVED`,
  );
  // The window is only a preference here, so the search goes on to the rest of the text and may
  // return a span before the window.
  const wider = locate(phrase, chapters.two);
  check(
    '5b. AC-3 the SAME search with confine:false still finds it — proving 5 refused rather than missed',
    wider?.charStart === phraseStart && phraseStart < chapters.two.charStart,
    wider ? `charStart=${wider.charStart}, expected ${phraseStart}` : 'no hit at all',
  );
  const within = locate(phrase, chapters.one, true);
  check('5c. AC-3 confine:true ACCEPTS a hit wholly inside its window', within !== null);
  if (within) {
    check(
      '5d. AC-3 the accepted span lies wholly within the window — it NARROWED',
      within.charStart >= 0 && within.charEnd <= chapters.one.charEnd,
    );
  }
  // Confinement without a window leaves nothing to be confined to, so the answer must be null even
  // though the phrase exists.
  check(
    '5e. AC-3 confine:true with NO window refuses rather than searching the whole document',
    locate(phrase, undefined, true) === null,
  );

  // The claim starts after the rocket, so an offset counted in UTF-16 units would cut the text one
  // place too late.
  const astral = locateQuote('doc-astral', ASTRAL, '"bold venture" - nobody on the pier looked back...');
  check(
    '6. the fold works on the astral index path, where the text has more 16-bit units than code points',
    astral !== null,
  );
  if (astral) {
    check(
      '6b. astral span slices back exactly in CODEPOINTS (a UTF-16 index would be off by one here)',
      slicesBack(ASTRAL, astral),
      `${astral.charStart}..${astral.charEnd} => ${JSON.stringify(astral.quote)}`,
    );
    // Spreading the string gives the rocket's index in code points, 15, the same unit as
    // charStart.
    check(
      '6c. and the span really does sit AFTER the astral character (offsets were not silently UTF-16)',
      astral.charStart > [...ASTRAL].indexOf('🚀'),
    );
  }

  const hyphenated = locate('A gentleman in grey');
  check(`7. a SOFT HYPHEN is dropped — "gentle${SHY_LITERAL}man" matches "gentleman"`, hyphenated !== null);
  if (hyphenated) {
    check(
      '7b. and the stored quote is the document text, soft hyphen included',
      hyphenated.quote.includes(SHY_LITERAL),
    );
  }

  check('8. AC-6 an empty quote locates nothing (19-05: no quote offered is not a citation)', locate('') === null);
  check('8b. AC-6 a whitespace-only quote likewise', locate('   \n\t ') === null);
}

/**
 * The planned number is the sum of 25 typography checks and 10 repeat checks, reached only when
 * every guarded follow-up runs. Change it whenever a check is added or removed.
 */
const RUN: SelfCheckOptions = {
  name: 'QUOTE_NORM',
  banner: 'QUOTE_NORM smoke — the matcher learns typography, and refuses to move a span (19-10)',
  planned: 35,
  closing: CLOSINGS.counts,
};

export const runQuoteNormSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, ({ ok }) => {
    // Starts with an empty cache, so that an index kept from earlier work in this process cannot
    // take part in the results.
    clearEvidenceCache();
    checkTypography(ok);
    checkRepeats(ok);
  });
