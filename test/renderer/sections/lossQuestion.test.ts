import { expect, test } from 'vitest';
import { lossQuestion } from '../../../src/renderer/components/chapter/lossQuestion';

const body = 'The fog came in before the boats did.';

test.each([
  { save: 'half of it', typed: body.slice(0, 20), asks: null },
  { save: 'blanks', typed: ' \n', asks: 'none would be left' },
  {
    save: 'nothing, where a manuscript shows again',
    typed: '',
    documentId: 'book',
    asks: "manuscript's text shows here again.",
  },
  {
    save: 'nothing, over her own text of a chapter that was read in',
    typed: '',
    documentId: 'book',
    authoredBody: true,
    asks: 'what was written here since is gone',
  },
])('the question before a chapter is saved with $save', ({ typed, asks, documentId = null, authoredBody = false }) => {
  const question = lossQuestion({ title: 'Harbour', body, documentId, authoredBody }, typed);
  expect(question?.description ?? null).toEqual(asks && expect.stringContaining(asks));
});
