import { escapeRegExp } from '../../common/escapeRegExp';
import { isUnspaced, KATAKANA, UNSPACED } from '../../common/unspaced';

const IN_KATAKANA = new RegExp(`[${KATAKANA}]`, 'u');

/** The letters that make another word of a name when they stand beside this end of it. */
function lettersGoingOn(end = ''): string {
  if (IN_KATAKANA.test(end)) return `[${KATAKANA}]`;
  return isUnspaced(end) ? '[]' : `[[\\p{L}\\p{N}]--[${UNSPACED}]]`;
}

/** Where a text names somebody: by the whole name, or by a capitalised word of it. In string positions. */
export function nameHitsIn(text: string, name: string): { start: number; end: number }[] {
  const whole = name.trim();
  if (whole === '') return [];
  const words = whole.split(/\s+/).filter((word) => word.length >= 3 && /^\p{Lu}/u.test(word));
  const needles = [whole, ...words].sort((one, other) => other.length - one.length).map(escapeRegExp);
  const letters = [...whole];
  const [lettersBefore, lettersBehind] = [lettersGoingOn(letters[0]), lettersGoingOn(letters.at(-1))];
  const pattern = new RegExp(`(?<!${lettersBefore})(?:${needles.join('|')})(?!${lettersBehind})`, 'gv');
  return Array.from(text.matchAll(pattern), ({ 0: hit, index }) => ({ start: index, end: index + hit.length }));
}
