import { evening, leadLives } from './kit';

/** Another evening, another model, and the very same text. */

const inOtherWords = (name: string, field: string, one: string, other: string) => {
  const text = `Storm: ${name}'s ${field}: ${one}. Also, ${name}'s ${field}: ${other}. / Mill / Ford`;
  return {
    life: `${name} is told of in two sentences, of which a better model quotes the other (${field})`,
    evenings: [evening(text, { overlooked: other }), evening(text, { model: 'better', overlooked: one })],
    asked: '',
  };
};

leadLives([
  {
    life: 'a passage that had no answer is read on the next evening, and tells who rules by now',
    evenings: [evening('Storm: Wren is a nurse. / Mill / Ford: Wren is a queen.', { unheard: 'queen' }), '…'],
    asked: 'Wren is a queen.',
    bible: 'Wren is a queen.',
  },
  inOtherWords('The mill', 'story significance', 'where the blaze starts', 'the scene of the arson'),
  inOtherWords('Wren', 'psychology', 'restless and proud', 'quick to anger'),
  inOtherWords('The fire', 'summary', 'who burnt the mill', 'Tom hunts an arsonist'),
]);
