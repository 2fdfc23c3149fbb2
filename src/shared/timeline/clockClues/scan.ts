import {
  codePointAt,
  type IndexedText,
  indexCodePoints,
  sliceByCodepoint,
  stringPositionOf,
} from '../../common/codePoints';
import { byCodeUnits } from '../../common/collator';
import type { ClockClue, DateClue, DurationClue, RateClue } from '../../types/timeline/storyClock';
import { normalizeRateUnit } from '../travelRates';

/** Index a text in which you look at more than one clue. */
export type Prose = string | IndexedText;

export const indexed = (text: Prose): IndexedText => (typeof text === 'string' ? indexCodePoints(text) : text);

const numbered = (words: string, first: number, step = 1) =>
  words.split(' ').map((word, at) => [word, first + at * step] as const);

const NUMBER_WORDS = new Map([
  ...numbered('one two three four five six seven eight nine ten', 1),
  ...numbered('eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen', 11),
  ...numbered('twenty thirty forty fifty sixty seventy eighty ninety hundred', 20, 10),
]);

const MONTHS = 'January February March April May June July August September October November December'.split(' ');

// The digits are bounded, or a table of figures would take quadratic time.
const NUMBER = String.raw`\b(\d(?:[\d,]{0,30}\d)?|${[...NUMBER_WORDS.keys()].join('|')})[\s-]+`;
const DAY = String.raw`(\d{1,2})(?:st|nd|rd|th)?\s+`;
const MONTH = String.raw`(${MONTHS.join('|')})\b`;

const DATE_RE = new RegExp(String.raw`\b(?:the\s+)?${DAY}of\s+${MONTH}`, 'gi');
const DAY_MONTH_RE = new RegExp(`(?<![A-Za-z0-9])${DAY}${MONTH}`, 'g');
const RATE_RE = new RegExp(String.raw`${NUMBER}(knots?|(?:miles|leagues) (?:an|per) hour)\b`, 'gi');
const DURATION_RE = new RegExp(String.raw`${NUMBER}(day|hour)s?\b`, 'gi');

const HEADING_LEAD = /[\s_"'“‘]/;
const HEADING_END = /^(?:[._,]|[^\S\n]*(?:\n|$)|\s+\d{1,2}(?::\d\d)?\s*[ap]\.\s?m\.)/i;
const HEADING_END_WINDOW = 16;

function parseMagnitude(number: string): number | null {
  const word = number.trim().toLowerCase();
  const digits = word.replaceAll(',', '');
  return /^\d+$/.test(digits) ? Number(digits) : (NUMBER_WORDS.get(word) ?? null);
}

/** Whether a date stands as the heading of an entry in a diary or a log. */
export function isEntryHeading(text: Prose, start: number, end: number): boolean {
  const prose = indexed(text);
  const position = stringPositionOf(prose, start);
  for (let at = position - 1; at >= 0 && prose.text[at] !== '\n'; at -= 1) {
    if (!HEADING_LEAD.test(prose.text.charAt(at))) return false;
  }
  return (
    /\d/.test(prose.text.charAt(position)) && HEADING_END.test(sliceByCodepoint(prose, end, end + HEADING_END_WINDOW))
  );
}

/** Every phrase of a form, with its number and the word after that. */
const phrasesOf = (prose: IndexedText, form: RegExp) =>
  Array.from(prose.text.matchAll(form), ({ 0: text, 1: number = '', 2: word = '', index }) => ({
    span: { text, charStart: codePointAt(prose, index), charEnd: codePointAt(prose, index + text.length) },
    magnitude: parseMagnitude(number),
    word: word.toLowerCase(),
  }));

const dateClues = (prose: IndexedText, form: RegExp): DateClue[] =>
  phrasesOf(prose, form).flatMap(({ span, magnitude: day, word }) => {
    const month = MONTHS.findIndex((name) => name.toLowerCase() === word) + 1;
    return day && day <= 31 ? { kind: 'date', ...span, value: { month, day, year: null } } : [];
  });

export const scanRateClues = (text: Prose): RateClue[] =>
  phrasesOf(indexed(text), RATE_RE).flatMap(({ span, magnitude, word }) => {
    const unit = normalizeRateUnit(word);
    return magnitude !== null && unit ? { kind: 'rate', ...span, value: { magnitude, unit } } : [];
  });

const durationClues = (prose: IndexedText): DurationClue[] =>
  phrasesOf(prose, DURATION_RE).flatMap(({ span, magnitude, word }) =>
    magnitude === null
      ? []
      : { kind: 'duration', ...span, value: { magnitude, unit: word === 'day' ? 'days' : 'hours' } },
  );

export function scanClues(text: Prose): ClockClue[] {
  const prose = indexed(text);
  const headings = dateClues(prose, DAY_MONTH_RE).filter((clue) => isEntryHeading(prose, clue.charStart, clue.charEnd));
  return [...dateClues(prose, DATE_RE), ...headings, ...scanRateClues(prose), ...durationClues(prose)].sort(
    (one, other) => one.charStart - other.charStart || one.charEnd - other.charEnd || byCodeUnits(one.kind, other.kind),
  );
}
