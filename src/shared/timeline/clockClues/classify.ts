import { sliceByCodepoint } from '../../common/codePoints';
import type { ClockClue, DateClass, DateClue, DateValue } from '../../types/timeline/storyClock';
import { indexed, isEntryHeading, type Prose } from './scan';

/** In code points, on either side of a date. */
const FRAMING_WINDOW = 60;

const NOT_OWN_CLASSES = new Set<DateClass>(['deadline', 'scheduled', 'counterfactual', 'lookBack', 'historical']);

const isOwnDateClass = (cls: DateClass): boolean => !NOT_OWN_CLASSES.has(cls);

/** What may stand between a phrase and the date that it frames. */
const SAME_CLAUSE = '[^.;]*';
const CLOSE_BY = '[^.;]{0,30}';

/** Matches nothing but the phrase, which is what a report quotes. */
const leadingTo = (phrases: string, gap: string): string => String.raw`\b(?:${phrases})\b(?=${gap}$)`;

const MOVES = '(?:left|sailed|started|appear|arrive|reach|be)';
const PLANS =
  'would|will|was to|is to|were to|are to|was due to|is due to|due to|was announced to|was advertised to|scheduled to';
const PLANNED_MOVES = 'leave|sail|start|depart|arrive|set out|be at';
const TIMETABLE = 'leaves on|sails on|departs on|to leave on|to sail on';
const FIXED_DATES = 'fatal date|the date fixed|appointed day|the day fixed|the last day|due in';
const MEMORIES = 'since|ago|had been|had left|had started|had arrived|had set out|was arrested|recalled|remembered';
const LIMITS =
  'by|until|till|before|not later than|at latest|at the latest|on or before|due|must|shall|should|ought to';
const NOW =
  'it was now|now the|now,|(?:reached|arrived) [^.;]{0,40} on|on the (?:morning|evening|night|afternoon) of|later, on|today|this day|that day|at last, on';

interface FramingRule {
  cls: DateClass;
  side: 'before' | 'after';
  /** The words that decided are its group, or else all that it matches. */
  pattern: RegExp;
}

const rule = (cls: DateClass, side: FramingRule['side'], ...forms: string[]): FramingRule => ({
  cls,
  side,
  pattern: new RegExp(forms.join('|')),
});

/** The first that holds decides. */
const FRAMING_RULES = [
  rule('counterfactual', 'before', leadingTo(`would have ${MOVES}`, SAME_CLAUSE)),
  rule('scheduled', 'before', leadingTo(`(?:(?:would|will) (?:he|she|they)|(?:is|was) he to) ${MOVES}`, SAME_CLAUSE)),
  rule('deadline', 'before', leadingTo(FIXED_DATES, CLOSE_BY)),
  rule('historical', 'after', String.raw`^ ?,? ?(?:in )?(\d{4})\b`),
  rule('lookBack', 'after', String.raw`^[^.;]{0,6}?\b(the day of|the day on which|the date of|since)\b`),
  rule('lookBack', 'before', leadingTo(MEMORIES, SAME_CLAUSE)),
  rule('scheduled', 'before', leadingTo(`(?:${PLANS}) (?:${PLANNED_MOVES})|${TIMETABLE}`, SAME_CLAUSE)),
  rule('deadline', 'before', leadingTo(LIMITS, CLOSE_BY), leadingTo(String.raw`in \w+ days`, '[^.]*')),
  rule('ownNow', 'before', leadingTo(NOW, SAME_CLAUSE), leadingTo('it was|was', ' ?')),
];

/** Whether a date is the scene's own, or one that the scene only talks about. */
export function classifyDateClue(
  text: Prose,
  { charStart, charEnd }: DateClue,
  storyYear: number | null,
): { cls: DateClass; why: string } {
  const prose = indexed(text);
  if (isEntryHeading(prose, charStart, charEnd)) return { cls: 'ownNow', why: 'heading' };
  const folded = (start: number, end: number) => sliceByCodepoint(prose, start, end).replace(/\s+/g, ' ').toLowerCase();
  const windows = {
    before: folded(charStart - FRAMING_WINDOW, charStart),
    after: folded(charEnd, charEnd + FRAMING_WINDOW),
  };
  for (const { cls, side, pattern } of FRAMING_RULES) {
    const match = pattern.exec(windows[side]);
    if (!match) continue;
    const why = match[1] ?? match[0];
    if (cls !== 'historical') return { cls, why };
    if (Number(why) !== storyYear) return { cls, why: `year ${why}` };
  }
  return { cls: 'narrated', why: '' };
}

const byPositionThenDay = (a: DateClue, b: DateClue): number =>
  a.charStart - b.charStart || a.value.month - b.value.month || a.value.day - b.value.day;

const datesInOrder = (clues: readonly ClockClue[]): DateClue[] =>
  clues.filter((clue) => clue.kind === 'date').sort(byPositionThenDay);

/** The date that a scene stands on: the first that is framed as now, or else the first that is told in passing. */
export function pickEventDate(clues: readonly ClockClue[], text: Prose, storyYear: number | null): DateValue | null {
  const prose = indexed(text);
  const ownDates = datesInOrder(clues)
    .map((clue) => ({ value: clue.value, cls: classifyDateClue(prose, clue, storyYear).cls }))
    .filter(({ cls }) => isOwnDateClass(cls));
  return (ownDates.find(({ cls }) => cls === 'ownNow') ?? ownDates[0])?.value ?? null;
}

/** What the clock picked before it classified dates. By this it knows its older dates from the author's. */
export const pickEventDateFirstInScene = (clues: readonly ClockClue[]): DateValue | null =>
  datesInOrder(clues)[0]?.value ?? null;
