import { expect, test } from 'vitest';
import { classifyClaim } from '../../../../src/shared/facts/quotes/claims';
import { locateQuote } from '../../../../src/shared/facts/quotes/quoteLocator';

const whole = (book: string) => ({ charStart: 0, charEnd: [...book].length });

test.each([
  { book: 'She is tolerable.', quote: 'he is tolerable', at: null },
  { book: 'She is tolerable, and he is tolerable.', quote: 'he is tolerable', at: 22 },
  { book: 'She was un\u00adhappy with him.', quote: 'happy with him', at: null },
  { book: 'His re\u0301sume was short.', quote: 'sume was short', at: null },
  { book: 'Она несчастна с ним.', quote: 'счастна с ним', at: null },
  { book: 'In 1872 he left.', quote: '872 he left', at: null },
  { book: '🚀 “Happy with him?”', quote: 'Happy with him', at: 3 },
  { book: 'C’est l’amour fou.', quote: 'amour fou', at: 8 },
  { book: '彼女はコーヒーを飲んだ。', quote: 'ヒーを飲んだ', at: 5 },
])('"$quote" in "$book" begins at $at', ({ book, quote, at }) => {
  for (const window of [null, whole(book)]) {
    const rules = { confine: window !== null, refuseAmbiguous: true };
    expect(locateQuote('book', book, quote, window, rules)?.charStart ?? null).toBe(at);
  }
});

test.each([
  'happy with him',
  'happy with him... she stayed',
  'she stayed... happy with him',
  'happy with him yet she stayed',
])('no recovery begins inside a word either: %s', (claim) => {
  const book = '“Un\u00adhappy with him,” said Jane, “yet she stayed.”';
  expect(classifyClaim('book', book, claim, whole(book)).hits).toEqual([]);
});
