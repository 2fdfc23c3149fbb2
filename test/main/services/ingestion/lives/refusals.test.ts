import { expect } from 'vitest';
import { listCandidatesByStatus } from '../../../../../src/main/db/queries/ingestion/candidates';
import { cites, correct, enter } from './acts';
import { evening, leadLives } from './kit';

/** What she has refused stays refused, and keeps back nothing else. */

/** More than a card can name beside what it shows. */
const about = (n: number): string =>
  ['build', 'height', 'greatest fear', 'greatest desire', 'backstory', 'occupation', 'hair color', 'eye color']
    .map((field) => `Gorm's ${field}: ${field} ${n}.`)
    .join(' ');

const PLAN = Array.from({ length: 20 }, (_, n) => `On day ${n} they row out to rock ${n} to count gulls.`).join(' ');

leadLives([
  {
    life: 'other news of a list is asked about after a long card was refused',
    evenings: [
      'Storm: Gorm is a smith. / Mill',
      evening(`… / Ford: ${about(1)} Gorm's speech patterns: swears. / Quay: ${about(2)} / Inn`, { answer: 'no' }),
      "… / Moor: Gorm's speech patterns: whispers. Gorm's age: 40. / End",
    ],
    asked: "Gorm's speech patterns: swears and whispers. Gorm's age: 40.",
  },
  {
    life: 'whoever learns of a secret after all is asked about, though an earlier guess was refused',
    evenings: [
      "Storm: The will's known by: Ada. / Ford / Mill",
      evening("Storm: The will's known by: Ada. / Ford: The will's known by: Zed. / Mill", { answer: 'no' }),
      "… / Inn: Now, the will's known by: Zed. The will is out.",
    ],
    bible: "The will is out. The will's known by: Ada and Zed.",
  },
  {
    life: 'whom she has refused is no question in a chapter that comes back alone, and tells less of them',
    evenings: [
      evening("Storm: Gorm is a smith. / Mill: Gorm's build: stout. / Ford", { answer: 'no' }),
      evening("Mill: Again, Gorm's build: stout.", { from: 2 }),
    ],
    asked: '',
  },
  {
    life: 'nor in her notes, of which she has struck out a line',
    evenings: [
      evening(`${PLAN} Gorm is a smith. Gorm's build: stout.`, { as: 'notes', answer: 'no' }),
      evening(`${PLAN} Gorm's build: stout.`, { as: 'notes' }),
    ],
    asked: '',
  },
  {
    life: 'nor in the novel that says the same as her notes',
    evenings: [
      evening('Gorm is a smith.', { as: 'notes', answer: 'no' }),
      'Storm: Again, Gorm is a smith. / Mill / Ford',
    ],
    asked: '',
  },
  {
    life: 'but in another book, where somebody else may have the name',
    evenings: [
      evening("Storm: Gorm is a smith. / Mill: Gorm's build: thin. / Ford: Gorm's build: stout.", { answer: 'no' }),
      evening("Inn: Gorm's age: 40. / Quay / Well", { answer: 'no' }),
      "Inn: Gorm's age: 40. / Quay: Gorm's build: stout. / Well",
    ],
    asked: "Gorm's build: stout. Gorm's age: 40.",
  },
  {
    life: 'and of whom she has approved another thing, too',
    evenings: [
      evening("Storm: Gorm's build: thin. / Mill / Ford", { answer: 'no' }),
      "Storm: Gorm's build: thin. / Mill: Gorm is a smith. / Ford",
      'Inn: Now, Gorm is a smith. / Quay / Well',
    ],
    asked: 'Gorm is a smith.',
  },
  {
    life: 'who was no more than dreamt dead in the first book may die in the second',
    evenings: [
      'Storm: Wren is alive. / Mill / Ford',
      evening('… / Quay: Wren is dead. / Inn', { answer: 'no' }),
      "Moor: Wren is dead. Wren's build: tall. / Well / Gate",
    ],
    asked: "Wren is dead. Wren's build: tall.",
    bible: 'Wren is dead.',
  },
  {
    life: 'but who is nobody in the first book is nobody in the second',
    evenings: [
      evening("Storm: The sea is a mother. The sea's build: wide. / Mill / Ford", { answer: 'no' }),
      "Moor: The sea is a mother. The sea's build: wide. / Well / Gate",
    ],
    asked: '',
  },
  {
    life: 'a death that she has refused in her notes is no question in the novel',
    evenings: [
      'Storm: Wren is alive. / Mill / Ford',
      evening('Wren is dead.', { as: 'notes', answer: 'no' }),
      '… / Inn: Wren is dead.',
    ],
    asked: '',
  },
  {
    life: 'what she has refused of a friend is a question once she writes it herself',
    evenings: [
      'Storm / Mill / Ford',
      evening('Mill: Wren is a spy.', { from: 2, hand: 'third_party', answer: 'no' }),
      'Storm / Mill: Wren is a spy. / Ford',
    ],
    asked: 'Wren is a spy.',
  },
  {
    life: 'but what she has refused of her own is none when a friend sends the chapter back',
    evenings: [
      evening('Storm / Mill: Wren is a spy. / Ford', { answer: 'no' }),
      evening('Mill: Again, Wren is a spy.', { from: 2, hand: 'third_party' }),
    ],
    asked: '',
  },
  {
    life: 'another value than the refused one is a question',
    evenings: [
      evening("Storm: Gorm's build: thin. / Mill / Ford", { answer: 'no' }),
      "Storm: Gorm's build: stout. / Mill / Ford",
    ],
    asked: "Gorm's build: stout.",
  },
  {
    life: 'what stood on a refused card beside its value is refused with it, also of somebody whom she knows',
    evenings: [
      'Storm: Gorm is a smith. / Mill / Ford',
      evening("… / Quay: Gorm's build: thin. / Inn: Gorm's build: stout. / Well", { answer: 'no' }),
      "Storm: Gorm is a smith. / Mill / Ford / Quay / Inn: Again, Gorm's build: stout. / Well",
    ],
    asked: '',
  },
  {
    life: 'what she has approved is proved by new words, though they stand beside what she has refused',
    evenings: [
      'Storm: Gorm is a smith. / Mill / Ford',
      evening("Mill: Gorm's build: thin.", { from: 2, answer: 'no' }),
      "Storm: Again, Gorm is a smith. / Mill: Gorm's build: thin. / Ford",
      cites('Again, Gorm is a smith.'),
      'Storm: Now, Gorm is a smith. / Mill / Ford',
      cites('Now, Gorm is a smith.'),
    ],
    asked: '',
  },
  {
    life: 'and so it is where she has refused it first',
    evenings: [
      evening("Storm: Gorm is a smith. Gorm's build: thin. / Mill / Ford", { answer: 'no' }),
      "Storm: Gorm is a smith. Gorm's build: thin. Gorm's age: 40. / Mill / Ford",
      'Storm: Again, Gorm is a smith. / Mill / Ford',
      cites('Again, Gorm is a smith.'),
    ],
    asked: '',
  },
  {
    life: 'other news of a tie brings back nothing that she has refused of it',
    evenings: [
      enter('Ada', 'Tom'),
      'Storm: Ada loves Tom dearly. / Mill / Ford',
      evening('Storm: Ada loves Tom madly. / Mill / Ford', { answer: 'no' }),
      'Storm: Ada loves Tom madly since May. / Mill / Ford',
    ],
    asked: 'Ada loves Tom since May.',
    bible: 'Ada loves Tom dearly since May.',
  },
  {
    life: 'a tie that she has corrected, and refused after all, comes back as her text tells it',
    evenings: [
      enter('Ada', 'Tom', 'Zed'),
      evening('Storm: Ada loves Tom dearly. / Mill / Ford', { answer: 'later' }),
      correct('Ada and Tom', { to: 'Zed' }),
      evening('… / Inn', { answer: 'no' }),
      'Storm: Ada loves Tom madly. / Mill / Ford',
    ],
    asked: 'Ada loves Tom madly.',
    bible: 'Ada loves Tom madly.',
  },
  {
    life: 'she finds a refusal once in each draft, however often that was read',
    evenings: [
      evening('Storm: Gorm is a smith. / Mill / Ford', { answer: 'no' }),
      evening('…', { force: true }),
      'Storm: Again, Gorm is a smith. / Mill / Ford',
      () =>
        expect(
          listCandidatesByStatus('rejected').flatMap((one) => one.fieldProvenance.map(({ quote }) => quote)),
        ).toEqual(['Gorm is a smith.', 'Again, Gorm is a smith.']),
    ],
    asked: '',
  },
]);
