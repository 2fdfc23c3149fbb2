/** Latin letters with accents, accents that stand apart from their letter, Greek, and ё. */
const MAY_HAVE_ACCENT = /[\u00c0-\u03ff\u1e00-\u1fffё]/g;

const plain = new Map([
  ['ё', 'е'],
  ['œ', 'oe'],
]);

function plainLetter(letter: string): string {
  const known = plain.get(letter);
  if (known !== undefined) return known;
  const found = letter.normalize('NFD').replace(/\p{M}/gu, '');
  plain.set(letter, found);
  return found;
}

/**
 * A text in lower case and as people type it in haste, without its accents. But й is a letter, and so are the vowel signs of
 * Hindi.
 */
export const plainLetters = (text: string): string =>
  text.toLowerCase().normalize().replace(MAY_HAVE_ACCENT, plainLetter);
