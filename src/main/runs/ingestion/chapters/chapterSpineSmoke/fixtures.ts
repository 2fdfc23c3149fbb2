/** Small books, each with the traps that a real one has set for the detector. */

export type Check = (holds: boolean, otherwise: string) => void;

/** Eighty code points a time, and an empty line after it. */
const prose = (times = 40): string =>
  `${'He remarked that the matter was of no small interest to the practised observer. '.repeat(times)}\n`;

/** Every piece stands between empty lines; a number is so much prose. */
export const bookOf = (...pieces: (string | number)[]): string =>
  pieces.map((piece) => (typeof piece === 'number' ? prose(piece) : `${piece}\n`)).join('\n');

const marker = (which: 'START' | 'END', title: string): string =>
  `*** ${which} OF THE PROJECT GUTENBERG EBOOK ${title} ***`;

export const CASEBOOK_TITLE = 'The Test Adventures of Ambrose Brannock';
export const SIGNATURES = ['ROSALIND.', 'FENWICK.', 'TARRANT.', 'GRETA SELLWOOD'];

/** Bare numerals inside a story, signatures in capitals, and a heading in the licence. */
export const CASEBOOK = bookOf(
  ...['The Project Gutenberg eBook of The Test Adventures', `Title: ${CASEBOOK_TITLE}`, 'Author: E. W. Marsh'],
  marker('START', 'THE TEST ADVENTURES'),
  ...['I. A STORM OVER THE HARBOUR', 40, 'II.', 40, 'III.', 40, '“GRETA SELLWOOD, _née_ MORROW.”', 10],
  ...['II. THE SILENT LODGER', 40, '“ROSALIND.”', 10, '“FENWICK.”', 10],
  ...['III. A LETTER IN THE GRATE', 40, '“TARRANT.”', 20],
  marker('END', 'THE TEST ADVENTURES'),
  ...['START: FULL LICENSE', 'THE FULL PROJECT GUTENBERG LICENSE', 'IV. THE LICENCE CHAPTER THAT IS NOT A CHAPTER', 30],
);

export const FIRST_CONTENTS_ENTRY = '     I.      The Arrest at Saint-Véran';

/** A table of contents on consecutive lines. Its prose is its own: it is no other draft of the casebook. */
export const HEISTS = bookOf(
  'The Project Gutenberg eBook of The Test Exploits',
  ...['Title: The Extraordinary Test Exploits of Lucien Mérac', 'Author: Odile Ferrand'],
  marker('START', 'THE TEST EXPLOITS'),
  '     Table of Contents:',
  `${FIRST_CONTENTS_ENTRY}\n     II.     A Winter in the Tower\n     III.    The Escape by the River\n`,
  ...['I. The Arrest at Saint-Véran', 40, 'II. A Winter in the Tower', 40, 'III. The Escape by the River', 40],
  marker('END', 'THE TEST EXPLOITS'),
).replaceAll('observer', 'thief');

const TALES = ['I. The First Tale', 'II. The Second Tale', 'III. The Third Tale'];

/** A table of contents whose entries stand alone, as headings do. */
export const SPACED_CONTENTS = bookOf(
  marker('START', 'THE SPACED EXPLOITS'),
  ...TALES,
  ...TALES.flatMap((tale) => [tale, 40]),
  marker('END', 'THE SPACED EXPLOITS'),
);
