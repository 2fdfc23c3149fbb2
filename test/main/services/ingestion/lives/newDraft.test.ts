import { evening, ghostwriter, leadLives } from './kit';

/** She corrects what she has written, and hands in the novel again. What she has decided is no question twice. */

const inOtherWords = (name: string, field: string, one: string, other: string) => ({
  life: `${name} is told of in two sentences, of which each draft quotes another (${field})`,
  evenings: [
    evening(`Storm: ${name}'s ${field}: ${one}. Also, ${name}'s ${field}: ${other}. / Mill / Ford`, {
      overlooked: other,
    }),
    evening(`Storm: ${name}'s ${field}: ${one}. Also, ${name}'s ${field}: ${other}. It rained. / Mill / Ford`, {
      overlooked: one,
    }),
  ],
  asked: '',
});

leadLives([
  {
    life: 'an arc that the ghostwriter has closed stays closed when a corrected paragraph mentions it',
    evenings: [
      'Storm: The fire is active. / Mill / Ford',
      ghostwriter('The fire is resolved.'),
      'Storm: The fire is active. / Mill / Ford: Still, the fire is active.',
    ],
    bible: 'The fire is resolved.',
  },
  {
    life: 'whoever is buried in book two is dead, whatever a new draft of book one tells',
    evenings: [
      'Storm: Wren is dead. / Mill / Ford',
      'Inn / Quay / Well: Wren seems dead.',
      'Storm: Wren is dead. / Mill: Wren is captive. / Ford',
    ],
    bible: 'Wren is dead.',
  },
  {
    life: 'whoever dies in book two stays dead when book one is revised, though the model has quoted her death freely',
    evenings: [
      'Storm: Wren is alive. / Mill / Ford',
      'Inn / Quay / Well: Wren must be dead.',
      'Storm: Wren is alive. / Mill / Ford: Wren is married.',
    ],
    bible: 'Wren is dead.',
  },
  {
    life: 'whoever is set free at the end of book two is free, though book one was reworded before',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well',
      'Storm: Still, Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well: Wren is free.',
    ],
    bible: 'Wren is free.',
  },
  ...[
    { now: 'without the last word', draft: 'Storm: Wren is a keeper. / Mill: Wren is a pilot.' },
    {
      now: 'with the last word first',
      draft: 'Ford: Again, Wren is a keeper. / Storm: Wren is a keeper. / Mill: Wren is a pilot.',
    },
  ].map(({ now, draft }) => ({
    life: `a later word has outdone what Wren was in between, which is the end of her story in a draft ${now}`,
    evenings: ['Storm: Wren is a keeper. / Mill: Wren is a pilot. / Ford: Again, Wren is a keeper.', draft],
    asked: 'Wren is a pilot.',
    bible: 'Wren is a pilot.',
  })),
  inOtherWords('The mill', 'story significance', 'where the blaze starts', 'the scene of the arson'),
  inOtherWords('The ring', 'narrative function', 'binds Ada to Tom', 'forces Ada to stay'),
  inOtherWords('Wren', 'psychology', 'restless and proud', 'quick to anger'),
  inOtherWords('The fire', 'summary', 'who burnt the mill', 'Tom hunts an arsonist'),
]);
