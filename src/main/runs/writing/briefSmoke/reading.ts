/*
 * Builds briefs with chosen options and reads facts back out of their printed text. `briefOf` runs
 * the assembler with overrides laid over the defaults, and the readers then look for phrases,
 * headings and cast names as plain strings. An absent heading gives an empty string, so a reader
 * built on it yields an empty list and does not throw.
 */
import { type AssembledBrief, type BriefOptions, DEFAULT_BRIEF_OPTIONS } from '../../../../shared/types/writing/brief';
import { assembleBriefFor } from '../../../services/writing/brief';

export const opts = (overrides: Partial<BriefOptions> = {}): BriefOptions => ({
  ...DEFAULT_BRIEF_OPTIONS,
  ...overrides,
});

export const briefOf = (chapterId: string, overrides?: Partial<BriefOptions>, arrangementId: string | null = null) =>
  assembleBriefFor(chapterId, arrangementId, opts(overrides));

type Text = Pick<AssembledBrief, 'text'>;

export const says = ({ text }: Text, ...phrases: string[]): boolean => phrases.every((one) => text.includes(one));
/**
 * With no phrases given, this and `says` both return true, so a call has to name at least one
 * phrase to prove something.
 */
export const omits = ({ text }: Text, ...phrases: string[]): boolean => !phrases.some((one) => text.includes(one));

/** The cast as it is printed. */
export const refsOf = ({ text }: Text): string[] => Array.from(text.matchAll(/^#### (.*)$/gm), ([, name = '']) => name);

/** What stands under a heading, up to the next one of level two or three. */
export const under = ({ text }: Text, heading: string): string =>
  text.split(`\n${heading}\n`)[1]?.split(/^#{2,3} /m)[0] ?? '';

/**
 * Works because `under` cuts at headings of level two or three: a `#### ` line has a fourth sign
 * where the pattern wants a space, so the cast names stay inside the slice.
 */
export const refsOfKind = (brief: Text, heading: string): string[] => refsOf({ text: under(brief, `### ${heading}`) });

export const castHolds = (brief: Text, present: string, absent: string): boolean =>
  refsOf(brief).includes(present) && !refsOf(brief).includes(absent);

export const measureOf = ({ report }: AssembledBrief, key: string) =>
  report.sections.find(({ section }) => section === key);
