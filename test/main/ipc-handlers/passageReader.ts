import type { Question, Reply } from '../../../src/main/runs/kit/standIn';

/** A model for the stand-in that answers from the passage it is given, in a book made for it. */

const TRADES = ['pilot', 'smith', 'weaver', 'clerk', 'baker'];
const FILLER =
  'The tide went out over the flats, and the gulls followed it. She walked along the wall and said nothing of the letter. ';

const LETTERS = 'bdfgklmnprstvz';
const nameOf = (number: number): string =>
  `A${[...number.toString(LETTERS.length).padStart(4, '0')].map((digit, at) => LETTERS.charAt(Number.parseInt(digit, LETTERS.length)) + 'aeio'.charAt(at)).join('')}`;

/** Each chapter brings in people of its own, one to a paragraph of so many words. */
export function madeUpBook({ chapters = 4, peopleAChapter = 2, wordsAParagraph = 300 } = {}): string {
  const filler = FILLER.repeat(Math.round((wordsAParagraph - 7) / 23)).trim();
  const paragraph = (number: number) =>
    `${nameOf(number)} worked as a ${TRADES[number % TRADES.length]} in town. ${filler}`;
  return Array.from({ length: chapters }, (_, chapter) => [
    `# Chapter ${chapter + 1}`,
    ...Array.from({ length: peopleAChapter }, (_, at) => paragraph(chapter * peopleAChapter + at)),
  ])
    .flat()
    .join('\n\n');
}

export const isTriage = ({ schema }: Question): boolean => JSON.stringify(schema).includes('book_relevance');

/** Whoever the passage names in such words, the name first and then the occupation. */
export function findPeople({ user }: Question, words: RegExp): Reply {
  const items = [...user.matchAll(words)].map(([quote, name, occupation]) => ({
    candidate_type: 'character',
    title: name,
    payload: { name, occupation },
    quality_grade: 'high',
    relevance_grade: 'high',
    rationale: 'Named in the passage.',
    fields: [{ field: 'occupation', origin: 'revealed', confidence: 'high', quote }],
  }));
  return { json: { items, confidence: 'high' } };
}

export const readPassage = (question: Question): Reply =>
  isTriage(question)
    ? { json: { type: 'book_prose', worth: 'high', book_relevance: 'high' } }
    : findPeople(question, /(\w+) worked as a (\w+) in town\./g);
