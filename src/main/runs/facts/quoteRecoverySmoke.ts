/*
 * Checks how a misquoted passage is recovered by its words, and when recovery must decline. The
 * verse group works on a text with a repeated refrain and follows a claim through confinement,
 * ambiguity and a changed word. The prose group follows claims that leave something out or reorder
 * it, and the description given when no recovery is possible. The stanza claims are derived from
 * the same arrays that build the text, so the two cannot drift apart. Most refusals are paired
 * with a control that succeeds, which shows that the refusal has the intended cause.
 */
import { classifyClaim, describeMiss } from '../../../shared/facts/quotes/claims';
import { clearEvidenceCache } from '../../../shared/facts/quotes/documentIndex';
import { locateQuote } from '../../../shared/facts/quotes/quoteLocator';
import { recoverQuote, recoverQuoteOutcome, splitElidedQuote } from '../../../shared/facts/quotes/quoteRecovery';
import { skeletonText } from '../../../shared/facts/quotes/wordSkeleton';
import type { CodePointSpan } from '../../../shared/types/facts/citation';
import { CLOSINGS, type Closing } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { cpOf, cpSlice, slicesBack } from './plainCodePoints';

/**
 * Every line has two leading spaces and is wrapped in underscores. The claims made from it have
 * neither, so recovery must see past both and still return them.
 */
const OPENING_STANZA = [
  '  _The morning boats are far from land,_',
  '  _The nets lie empty on the sand,_',
  '  _The bell is out of reach of hand,_',
  '  _And no one comes to understand._',
];
/**
 * Goes into the text twice, with the control stanza in between, so one window can hold both
 * copies.
 */
const REFRAIN = [
  '  _Heave away! the lamp burns low,_',
  '  _The harbour sleeps beneath the snow,_',
  '  _And those who sailed a year ago,_',
  '  _Are singing where the cold tides go._',
];
/**
 * Carries a curly apostrophe and an em dash at a line end, and appears once, which makes it the
 * counterpart to the refrain.
 */
const CONTROL_STANZA = [
  '  _My father built a boat of pine,_',
  '  _He tarred her ropes and called her mine,_',
  '  _And on the sailmaker’s last line—_',
  '  _He hung a lantern for a sign._',
];

const VERSE_DOC = [
  'CHAPTER NINE — THE SINGERS',
  '',
  'They heard it first from the end of the pier, thin and out of tune, as',
  'though the water itself had learned the words and kept forgetting them.',
  'Nobody moved — not the pilot, not the boy who carried the lantern for him,',
  'not even the dog. Then the wind turned and brought the whole of it.',
  '',
  ...OPENING_STANZA,
  '',
  ...REFRAIN,
  '',
  ...CONTROL_STANZA,
  '',
  ...REFRAIN,
  '',
  'When it was over the pilot put his hat back on. He had known every voice',
  'in it, he said later, and had counted them, and there was one too many for',
  'the boats that were lost. He never would say whose it was.',
].join('\n');

/**
 * Trims the indentation but keeps the underscores, so the result can be counted literally in the
 * text. An empty array gives an empty string.
 */
const emphasised = (lines: string[]): string => lines[0]?.trim() ?? '';
const REFRAIN_FIRST_LINE = emphasised(REFRAIN);
const CONTROL_FIRST_LINE = emphasised(CONTROL_STANZA);

/** A stanza as a model quotes it: on one line, without indentation and emphasis. */
const asOneLine = (lines: string[]): string => lines.map((line) => line.trim().replaceAll('_', '')).join(' ');
const CLAIMED_PROSE_DASH =
  'Nobody moved -- not the pilot, not the boy who carried the lantern for him, not even the dog.';
const CLAIMED_OPENING_STANZA = asOneLine(OPENING_STANZA);
/**
 * The dash is replaced together with the space that joining the lines put after it: "last line— He
 * hung" becomes "last line - He hung". Both replacements affect the first match only, which
 * suffices for this stanza.
 */
const CLAIMED_CONTROL_STANZA = asOneLine(CONTROL_STANZA).replace('’', "'").replace('— ', ' - ');
const CLAIMED_REFRAIN = asOneLine(REFRAIN);
/**
 * Changes exactly one word and leaves the typography as in the control claim, so a different
 * result can only come from that word.
 */
const CLAIMED_WORD_SUBSTITUTED = CLAIMED_CONTROL_STANZA.replace('ropes', 'planks');

/**
 * Each line serves particular checks: a speech interrupted by "he shouted", two sentences to be
 * quoted in reverse, a sentence to be misspelt, a speech that occurs twice, and one interrupted by
 * "he walked", which is no verb of saying.
 */
const PROSE84 = [
  '“Take this letter now,” he shouted, “to Mrs. Ada J. Quill, of Marren.”',
  'The ferry left before the fog lifted. Its half-empty deck smelled of tar. Nobody waved it off.',
  'She picked up the lamp and went outside.',
  '“Sit down,” said Tomas, “old friend.” Again: “Sit down,” said Tomas, “old friend.”',
  '“Follow me,” he walked, “and mind the third step on the left.”',
  '',
].join('\n');

/**
 * Counts from 1 and returns a UTF-16 position, starting the search at from. It throws when the
 * text is not there, so that a broken fixture is not mistaken for a failed recovery.
 */
function nthIndexOf(text: string, nth: number, from = 0): number {
  let at = VERSE_DOC.indexOf(text, from);
  for (let count = 1; count < nth && at !== -1; count += 1) at = VERSE_DOC.indexOf(text, at + 1);
  if (at === -1) throw new Error(`verseFixture: occurrence ${nth} of ${JSON.stringify(text)} not found`);
  return at;
}

/**
 * The end is counted from the start that was found, not from the beginning of the text. With 1 and
 * 2 the span runs from the first refrain to the end of the second; with 2 and 1 it holds the
 * second refrain alone.
 */
function spanOf(from: string, to: string, fromNth = 1, toNth = 1): CodePointSpan {
  const start = nthIndexOf(from, fromNth);
  const end = nthIndexOf(to, toNth, start) + to.length;
  // Both ends are found as string positions and only then converted, because windows are measured
  // in code points.
  return { charStart: cpOf(VERSE_DOC, start), charEnd: cpOf(VERSE_DOC, end) };
}

/**
 * Compares literally, without collapsing whitespace, so it suits text taken from a single line.
 */
function occurrences(literal: string): number {
  let count = 0;
  for (let at = VERSE_DOC.indexOf(literal); at !== -1; at = VERSE_DOC.indexOf(literal, at + 1)) count += 1;
  return count;
}

type Check = Recorder['ok'];

/**
 * Each claim is tried in a window made for it. The counts come first, because the verdicts on
 * ambiguity depend on the refrain being there twice and the control stanza once.
 */
function checkVerse(check: Check): void {
  const recover = (claim: string, window?: CodePointSpan) =>
    recoverQuote('doc-verse-fixture', VERSE_DOC, claim, window);
  const outcomeOf = (claim: string, window: CodePointSpan) =>
    recoverQuoteOutcome('doc-verse-fixture', VERSE_DOC, claim, window);

  const proseWindow = spanOf('They heard it first from', 'the whole of it.');
  const openingWindow = spanOf('  _The morning boats are', 'no one comes to understand._');
  const controlWindow = spanOf('  _My father built', 'He hung a lantern for a sign._');
  const refrainStart = '  _Heave away!';
  const refrainEnd = 'tides go._';
  // Reaches from the start of the first refrain to the end of the second, so the window cannot
  // tell the copies apart.
  const doubledWindow = spanOf(refrainStart, refrainEnd, 1, 2);

  const refrains = occurrences(REFRAIN_FIRST_LINE);
  check(`1a. the refrain really is DOUBLED in the fixture (found ${refrains})`, refrains === 2);
  const controls = occurrences(CONTROL_FIRST_LINE);
  check(`1b. the control stanza appears exactly ONCE (found ${controls})`, controls === 1);
  const width = doubledWindow.charEnd - doubledWindow.charStart;
  check(
    `1c. F3's shape: both refrains sit inside ONE ~2,000-codepoint chunk (${width} apart)`,
    width > 0 && width < 2000,
    `${width} codepoints — confinement cannot separate them, which is why this fixture exists`,
  );

  const prose = recover(CLAIMED_PROSE_DASH, proseWindow);
  check("2a. AC-1 a '--' vs em-dash prose quote is RECOVERED", prose !== null);
  if (prose) {
    check(
      "2b. AC-1 what comes back is THE DOCUMENT'S text — an em dash, not the caller's '--'",
      prose.quote.includes('—') && !prose.quote.includes('--'),
      JSON.stringify(prose.quote.slice(0, 60)),
    );
    check(
      '2c. AC-1 the span round-trips: the code points from start to end are the returned text',
      slicesBack(VERSE_DOC, prose),
    );
  }
  // Uses the same claim and window on the plain locator. If that also succeeded, the recovery
  // above would show nothing beyond it.
  check(
    '2d. CONTROL: locateQuote CANNOT place that same quote — the recovery did real work',
    locateQuote('doc-verse-fixture', VERSE_DOC, CLAIMED_PROSE_DASH, proseWindow, { confine: true }) === null,
    'locateQuote found it, so 2a proves nothing new',
  );

  const opening = recover(CLAIMED_OPENING_STANZA, openingWindow);
  check('3a. AC-4 an italicised, hard-wrapped, indented stanza is RECOVERED', opening !== null);
  if (opening) {
    check(
      "3b. AC-4 the recovered text carries the document's EMPHASIS MARKERS, not the model's clean line",
      opening.quote.includes('_'),
      JSON.stringify(opening.quote.slice(0, 50)),
    );
    check(
      '3c. AC-4 and it spans the HARD WRAP — the claim was one line, the book is four',
      opening.quote.includes('\n'),
    );
    check('3d. AC-4 the span round-trips in codepoints', slicesBack(VERSE_DOC, opening));
    // Reduces both texts to their words, so the comparison ignores markers, line breaks and
    // punctuation but fails on a word too many or too few.
    const [recovered, claimed] = [skeletonText(opening.quote), skeletonText(CLAIMED_OPENING_STANZA)];
    check(
      '3e. AC-4 the recovered span covers EXACTLY the claimed words — no more, no fewer',
      recovered === claimed,
      `${recovered.slice(0, 60)} vs ${claimed.slice(0, 60)}`,
    );
  }

  const control = recover(CLAIMED_CONTROL_STANZA, controlWindow);
  check('4a. AC-4 the stanza carrying a curly apostrophe + an em dash is RECOVERED', control !== null);
  if (control) {
    check(
      "4b. AC-4 the returned text is the book's typography (’ and —), not the claim's ASCII",
      control.quote.includes('’') && control.quote.includes('—'),
      JSON.stringify(control.quote.slice(-40)),
    );
    check('4c. AC-4 the span round-trips', slicesBack(VERSE_DOC, control));
    check(
      '4d. AC-1 the recovered span lies WHOLLY inside its window — a recovery may only NARROW',
      control.charStart >= controlWindow.charStart && control.charEnd <= controlWindow.charEnd,
      `${control.charStart}..${control.charEnd} vs window ${controlWindow.charStart}..${controlWindow.charEnd}`,
    );
  }

  // recoverQuote would give null here without a reason; the outcome form also reports how many
  // matches there were and which passages they are.
  const repeated = outcomeOf(CLAIMED_REFRAIN, doubledWindow);
  check(
    '5a. AC-2 a refrain repeated inside ONE chunk is refused as AMBIGUOUS',
    repeated.outcome === 'ambiguous',
    `outcome=${repeated.outcome}`,
  );
  // A match count of 0 would be refused as well, but for lack of the words. Comparing with the
  // separately counted refrains, 2, settles which case it is.
  check(
    `5b. AC-2 and it is refused because there are TWO hits, not none (matchCount=${repeated.matchCount})`,
    repeated.matchCount === refrains,
    `matchCount=${repeated.matchCount} vs ${refrains} real occurrences — a refusal caused by zero hits is the OPPOSITE finding`,
  );
  check(
    '5b2. 30-04 the ambiguous refusal now OFFERS THE SPANS a chooser would show',
    repeated.candidates.length === repeated.matchCount && repeated.candidates.every(({ quote }) => quote !== ''),
    `${repeated.candidates.length} candidates for matchCount=${repeated.matchCount}`,
  );
  check(
    '5c. AC-2 recoverQuote returns null, so the row stays a `chunk` citation',
    recover(CLAIMED_REFRAIN, doubledWindow) === null,
  );
  // The two windows hold one refrain each. Both must recover, at different starts, which shows
  // that the doubling alone caused the refusal above.
  const first = recover(CLAIMED_REFRAIN, spanOf(refrainStart, refrainEnd));
  const second = recover(CLAIMED_REFRAIN, spanOf(refrainStart, refrainEnd, 2));
  check('5d. CONTROL: the FIRST refrain alone in its window RECOVERS', first !== null);
  check('5e. CONTROL: the SECOND refrain alone in its window RECOVERS', second !== null);
  check(
    '5f. CONTROL: and they resolve to DIFFERENT spans — two real occurrences, not one seen twice',
    first !== null && second !== null && first.charStart !== second.charStart,
    first && second ? `${first.charStart} vs ${second.charStart}` : 'one of them did not resolve',
  );

  // The window is the right one and contains the true stanza, so the single changed word is what
  // leaves nothing to match.
  const substituted = outcomeOf(CLAIMED_WORD_SUBSTITUTED, controlWindow);
  check(
    '6a. AC-3 a quote with a substituted word is NOT recovered',
    substituted.outcome === 'no-match' && substituted.hit === null,
    `outcome=${substituted.outcome}`,
  );
  check('6b. AC-3 and it reports ZERO hits — refused for the words, not for the window', substituted.matchCount === 0);
  check(
    '6c. CONTROL: the SAME quote with its true word restored recovers in that same window',
    recover(CLAIMED_CONTROL_STANZA, controlWindow) !== null,
    'the true stanza did not recover either, so 6a says nothing about the substitution',
  );

  check(
    '7a. AC-1 an UNCONFINED call refuses — confinement is in the signature and enforced at runtime',
    recover(CLAIMED_CONTROL_STANZA) === null,
  );
  // The stanza exists elsewhere in the text, so a result here would mean that the search had left
  // its window.
  check(
    '7b. AC-1 a window elsewhere in the document refuses — no fallback to the wider document',
    recover(CLAIMED_CONTROL_STANZA, proseWindow) === null,
    'the control stanza resolved from a PROSE window — the span MOVED',
  );
  check(
    '7c. CONTROL: the same claim in the correct window recovers — 7b refused rather than missed',
    recover(CLAIMED_CONTROL_STANZA, controlWindow) !== null,
  );
}

/**
 * Covers claims that correspond to the text only in pieces. classifyClaim yields a destination, a
 * rung and the hits; describeMiss explains a claim that stays unplaced.
 */
function checkPieces(check: Check): void {
  // The default window covers the whole text, with its end counted in code points and not by
  // string length.
  const whole = { charStart: 0, charEnd: [...PROSE84].length };
  const classify = (claim: string, window: CodePointSpan = whole) =>
    classifyClaim('prose-84-01', PROSE84, claim, window);
  const describe = (claim: string) => describeMiss('prose-84-01', PROSE84, claim, whole);
  const quotesOf = ({ hits }: ReturnType<typeof classify>) => JSON.stringify(hits.map(({ quote }) => quote));
  // A refusal is recognised by its destination, human_review; the rung is reported only as a
  // detail in case the check fails.
  const refuses = (label: string, claim: string) => {
    const { to, rung } = classify(claim);
    check(label, to === 'human_review', `to=${to} rung=${rung}`);
  };

  // The text has the ferry sentence first, so these fragments come in reverse. The claim also
  // writes "the" in lower case, while the expected hit has the capital of the text.
  const reversed = 'Nobody waved it off... the ferry left before the fog lifted';
  const unordered = classify(reversed);
  check(
    '8a. C an out-of-order "..." composite is recovered by the `unordered` rung, one citation per fragment',
    unordered.to === 'recovered' && unordered.rung === 'unordered' && unordered.hits.length === 2,
    `to=${unordered.to} rung=${unordered.rung} hits=${unordered.hits.length}`,
  );
  check(
    "8b. C the citations are THE BOOK'S text, in the book's reading order",
    quotesOf(unordered) === JSON.stringify(['The ferry left before the fog lifted', 'Nobody waved it off']) &&
      unordered.hits.every((hit) => slicesBack(PROSE84, hit)),
    quotesOf(unordered),
  );
  // Keeps the fragments and their order and changes only the marker between them, so the marker
  // must account for the different verdict.
  refuses(
    '8c. C REFUSES a `--` marker — the order rule still guards every `--` split (control: 8a)',
    reversed.replace('...', ' --'),
  );
  // Inserts a middle fragment that the text lacks. The outer two could still be placed, yet the
  // whole claim has to be refused.
  refuses(
    '8d. C REFUSES when one fragment is not in the book — never half a composite (control: 8a)',
    reversed.replace('...', '... seven gulls stole breakfast...'),
  );
  check(
    '8e. Tier 2 itself is unchanged: `splitElidedQuote` still refuses the out-of-order claim',
    splitElidedQuote('prose-84-01', PROSE84, reversed, whole) === null,
  );

  // The claim joins the two halves of the speech and drops "he shouted" without any mark of
  // omission.
  const untagged = 'Take this letter now, to Mrs. Ada J. Quill, of Marren.';
  const spoken = classify(untagged);
  check(
    '9a. B a claim with its speech tag left out is recovered by the `speech-tag` rung, as two citations',
    spoken.to === 'recovered' &&
      spoken.rung === 'speech-tag' &&
      spoken.hits.length === 2 &&
      spoken.hits.every((hit) => slicesBack(PROSE84, hit)),
    `to=${spoken.to} rung=${spoken.rung} hits=${quotesOf(spoken)}`,
  );
  const [before, after] = spoken.hits;
  // Cuts out what stands between the end of the first hit and the start of the second. With fewer
  // than two hits the gap is empty and the check fails.
  const gap = before && after ? cpSlice(PROSE84, before.charEnd, after.charStart) : '';
  check(
    '9b. B and what lies between the two citations is the tag the model left out',
    gap.includes('he shouted'),
    `gap=«${gap}»`,
  );
  const walked = 'Follow me and mind the third step on the left.';
  refuses('9c. B REFUSES a gap with no verb of saying ("he walked") — a tag is a SPEECH tag (control: 9a)', walked);
  const doubled = 'Sit down old friend.';
  refuses('9d. B REFUSES when the halves occur twice in the window — a machine never chooses', doubled);
  // Ends just before "Again:", so the window contains the first of the two identical speeches and
  // the halves are unique within it.
  const firstCopy = {
    charStart: cpOf(PROSE84, PROSE84.indexOf('“Sit down')),
    charEnd: cpOf(PROSE84, PROSE84.indexOf('Again:')),
  };
  const single = classify(doubled, firstCopy);
  check(
    '9e. CONTROL: the same claim in a window holding ONE occurrence recovers',
    single.to === 'recovered' && single.rung === 'speech-tag',
    `to=${single.to} rung=${single.rung}`,
  );
  refuses(
    '9f. B never lets a WORD differ: "Marrenby" for "Marren" stays refused (control: 9a)',
    untagged.replace('Marren', 'Marrenby'),
  );

  const misspelt = describe('She picks up the lamp and went outside.');
  // The exact serialised form is compared, so a second difference, a further key or another key
  // order would fail as well.
  check(
    '10a. D one word differs → `one-word`, naming both spellings (book "picked", quote "picks")',
    JSON.stringify(misspelt) === '{"kind":"one-word","differences":[{"book":"picked","quote":"picks"}]}',
    misspelt,
  );
  const told = describe('The narrator describes the way two strangers quarrelled about politics.');
  check("10b. D a description with few of the book's words → `summary`", told.kind === 'summary', told);
  // The first fragment stands in the text and the second does not, which gives one found and one
  // absent.
  const elided = describe('Nobody waved it off... seven gulls stole breakfast');
  check(
    '10c. D an ellipsis with a fragment not in the book → `elided`, 1 found and 1 absent',
    elided.kind === 'elided' && elided.fragments?.found === 1 && elided.fragments.absent === 1,
    elided,
  );
  const dropped = describe(walked);
  // Uses the claim refused in 9c: every word is in the text and in order, so the description must
  // name the gap, "he walked", and no differing word.
  check(
    "10d. D the book's words with a non-speech gap → `words-dropped`, naming the words left out",
    dropped.kind === 'words-dropped' && dropped.differences.map(({ book }) => book).join(' ') === 'he walked',
    dropped,
  );
}

/** Proves that a misquoted passage is found by its words, and that nothing is found when the words could mean two. */
const closing: Partial<Closing> = {
  ...CLOSINGS.counts,
  escaped: {
    // Applies when an error escapes the checks, such as the one nthIndexOf throws. The error
    // counts as one more check, so the numbers cannot agree: after 10 recorded checks that all
    // passed, the line reads 10 and 11.
    line: (failure, { name, passed, labels }) =>
      `  ✗ FIXTURE FAILURE — ${failure}\n` +
      `${name} ${passed} ${labels.length + 1} — FAILURES ABOVE (the fixture itself could not be read)`,
  },
};

/**
 * The planned 44 are 29 verse checks and 15 on pieces. Several run only after a successful
 * recovery, so an early failure also shows in the count.
 */
const RUN: SelfCheckOptions = {
  name: 'QUOTE_RECOVERY',
  banner: "QUOTE_RECOVERY smoke — recover the BOOK's text, and refuse the repeated refrain (30-03)",
  planned: 44,
  closing,
};

export const runQuoteRecoverySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, ({ ok }) => {
    // Both groups index their texts under fixed document ids, so the cache is emptied before
    // either of them runs.
    clearEvidenceCache();
    checkVerse(ok);
    checkPieces(ok);
  });
