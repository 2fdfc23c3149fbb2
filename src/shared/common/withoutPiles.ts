import { beginningOf } from './codePoints';

/** Accents that are piled up on one letter. */
const PILE = /\p{M}{30,100000}/gu;
/** More than a text has for effect. */
const HIGHEST_PILE = 100;

/**
 * For a text from a file, which may be a stranger's: the time to draw a pile grows with its square. One of 20,000 accents
 * holds the window for a second at each place that shows it, one of 200,000 for minutes.
 */
export const withoutPiles = (text: string): string => text.replace(PILE, (marks) => beginningOf(marks, HIGHEST_PILE));
