/** Latin letters with accents, accents that stand apart from their letter, Greek, ё, and the apostrophe of a printed name. */
const MAY_HAVE_ACCENT = /[\u00c0-\u03ff\u1e00-\u1fffё’]/g;

/** Most texts hold none of these. A search goes through thousands of texts at each letter, and soon passes over them. */
const BEYOND_ASCII = /[^\0-\x7f]/;

/** What has another letter in its place where people type in haste, and in many books. */
export const SPELT_OUT: Readonly<Record<string, string>> = { ё: 'е', œ: 'oe', ß: 'ss' };

/** No keyboard in another country has these, and ς is the σ at the end of a word. */
const OTHER_LETTERS = { æ: 'ae', ø: 'o', ð: 'd', đ: 'd', þ: 'th', ł: 'l', ı: 'i', ς: 'σ', '’': "'" };
const plain = new Map(Object.entries({ ...SPELT_OUT, ...OTHER_LETTERS }));

function plainLetter(letter: string): string {
  const replacement = plain.get(letter);
  if (replacement !== undefined) return replacement;
  const bareLetter = letter.normalize('NFD').replace(/\p{M}/gu, '');
  plain.set(letter, bareLetter);
  return bareLetter;
}

/**
 * A text in lower case and as people type it in haste, without its accents. But й is a letter, and so are the vowel signs of
 * Hindi.
 */
export function plainLetters(text: string): string {
  const letters = text.toLowerCase();
  return BEYOND_ASCII.test(letters) ? letters.normalize().replace(MAY_HAVE_ACCENT, plainLetter) : letters;
}
