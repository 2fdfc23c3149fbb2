import { enter, evening, ghostwriter, leadLives, promote, strike } from './kit';

/** She writes on, and hands in her novel with new chapters. The last word stands. */

leadLives([
  {
    life: 'whoever was missing comes back in a new last chapter',
    evenings: ['Storm: Wren is alive. / Mill: Wren is missing. / Ford', '… / Inn: Again, Wren is alive.'],
    asked: 'Wren is alive.',
    bible: 'Wren is alive.',
  },
  {
    life: 'a stolen ring comes back in a new last chapter',
    evenings: ['Storm: Ada has the ring. / Mill: Tom has the ring. / Ford', '… / Inn: Again, Ada has the ring.'],
    bible: 'Ada has the ring.',
  },
  {
    life: 'an arc that the ghostwriter has closed is taken up in a new chapter',
    evenings: [
      'Storm: The fire is active. / Mill / Ford',
      ghostwriter('The fire is resolved.'),
      '… / Quay: Again, the fire is active. / Inn',
    ],
    bible: 'The fire is active.',
  },
  {
    life: 'two who fell out in the second book make up in the third',
    evenings: [
      enter('Ada', 'Tom'),
      'Storm / Mill: Ada and Tom are close. / Barn',
      'Inn / Quay: Tom and Ada are cold. / Well',
      'Hill / Moor: Again, Ada and Tom are close. / Gate',
    ],
    bible: 'Ada and Tom are close.',
  },
  {
    life: 'two who make up are close again, though they are friends under the same title',
    evenings: [
      enter('Ada', 'Tom'),
      'Storm: Ada and Tom are close friends. / Mill: Ada and Tom are close. / Ford',
      'Inn / Quay: Ada and Tom are cold. / Well',
      'Hill / Moor: Again, Ada and Tom are close. / Barn',
    ],
    bible: 'Ada and Tom are close.',
  },
  ...['Wren is alive.', 'Wren seems alive.'].map((told) => ({
    life: `whom the ghostwriter has killed is alive again in a new last chapter, which says so as before: ${told}`,
    evenings: [`Storm: ${told} / Mill / Ford`, ghostwriter('Wren is dead.'), `… / Quay: ${told} Wren's age: 30. / Inn`],
    bible: "Wren is alive. Wren's age: 30.",
  })),
  {
    life: 'an arc that the ghostwriter has closed stays closed once she has struck the sentence that took it up',
    evenings: [
      'Storm: The fire is active. / Mill / Ford',
      ghostwriter('The fire is resolved.'),
      evening('… / Quay: Again, the fire is active. / Inn', { answer: 'later' }),
      strike('Again, the fire is active.'),
      promote,
    ],
    bible: 'The fire is resolved.',
  },
]);
