import { enter, ghostwriter, leadLives } from './kit';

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
]);
