import { consolidate, merge } from './acts';
import { evening, leadLives } from './kit';

/** One person under two names: merged in the bible, or in what waits for review. */

leadLives([
  {
    life: 'a new draft says what became of somebody whose other name was merged',
    evenings: [
      'Storm: Wren is captive. / Mill / Ford: Beth is ill.',
      merge('Beth', 'Wren'),
      'Storm: Wren is captive. / Mill: Wren is free. / Ford: Beth is ill.',
    ],
    bible: 'Wren is free.',
  },
  {
    life: 'whoever drowns at the end of a passage is dead, though it begins with her other name',
    evenings: [
      "Storm: Wren's build: tall. Beth's age: 30. / Mill / Ford",
      merge('Beth', 'Wren'),
      'Inn: Beth is alive. Wren is dead. / Quay / Well',
    ],
    bible: 'Wren is dead.',
  },
  {
    life: 'a chapter written since Consolidate says that she is captive again',
    evenings: [
      evening('Storm: Wren is captive. / Mill: Wren Lane is free. / Ford', { answer: 'later' }),
      consolidate('Wren'),
      '… / Quay: Again, Wren is captive. / Inn',
    ],
    bible: 'Wren is captive.',
  },
]);
