/** In characters. What is longer is a row of dots or capitals, or has no blanks between its words and no use for kerning. */
const LONGEST_WORD = 1000;

/**
 * Where a line ends within a word, the browser works out the kerning of all the rest of it anew: a row of 20,000 dots would
 * hold the window for a second at each place that shows it. So a text with such a row is set without.
 */
export const kerningFor = (text: string): 'none' | 'auto' =>
  text.split(/\s/).some(({ length }) => length > LONGEST_WORD) ? 'none' : 'auto';
