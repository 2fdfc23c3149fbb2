import { CLASS_ORDER, type GlideTimeSource, type ReadingClass } from '../../types/timeline/storyClock';

const WORDS: Record<ReadingClass, string> = { measurement: 'measured', claim: 'stated', assumption: 'assumed' };

const CLASS_OF_SOURCE: Record<GlideTimeSource, ReadingClass | null> = {
  solved: 'measurement',
  stated: 'claim',
  authored: 'claim',
  interpolated: 'assumption',
  none: null,
};

export const readingClassOf = (source: GlideTimeSource): ReadingClass | null => CLASS_OF_SOURCE[source];

export const readingWordOf = (readingClass: ReadingClass): string => WORDS[readingClass];

/** Names the readings in play, for a banner. */
export function rateReadingPhrase(classes: readonly (ReadingClass | null)[]): string | null {
  const words = CLASS_ORDER.filter((each) => classes.includes(each)).map(readingWordOf);
  return words.length > 0 ? `rate: ${words.join(' · ')}` : null;
}
