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

test.each([
  { now: 'the same', stored: body, asks: null },
  { now: 'the same in other lines', stored: body.replace(' before', '\r\nbefore'), asks: null },
  { now: 'a newer draft', stored: body.replace('fog', 'rain'), documentId: 'book', asks: 'saved empty' },
  { now: 'what is typed there too', stored: `${body} Mara waited.`, asks: null },
])('the question before a save over a chapter that is $now', ({ stored, documentId = null, asks }) => {
  const now = { title: 'Harbour', body: stored, documentId, authoredBody: false };
  const question = lossQuestion(now, `${body} Mara waited.`, body);
  expect(question?.description ?? null).toEqual(asks && expect.stringContaining(asks));
});

const fog = `The fog came in before the boats did, and by noon nobody on the quay could see the lamp of the harbour wall. Mara
counted the bells. There should have been nine of them, one for each boat, and she had heard seven. She didn't say so to
the women beside her, who had been counting too, and who looked at the water as if it owed them an answer.`;
const trial = `The judge came in before the clerks did, and by noon nobody in the hall could hear the end of his sentences. Ivo
counted the windows. There were eleven of them, and he had looked through none since the spring. He didn't turn to the
bench behind him, where his brother sat, and where somebody had laid down a hat that he knew from the night of the fire.`;

test.each([
  {
    save: 'another chapter',
    typed: trial,
    asks: "hardly any of its sentences would be left. What was there before can't",
  },
  {
    save: 'another chapter, over a manuscript',
    typed: trial,
    documentId: 'book',
    asks: "manuscript's text shows here again",
  },
  { save: 'one word in six changed', typed: fog.replace(/((?:\S+\s+){5})\S+/g, '$1rope'), asks: null },
  { save: 'all of it and another chapter', typed: `${trial}\n\n${fog}`, asks: null },
  { save: 'the chapter, over a note', before: 'Seven bells, not nine.', typed: fog, asks: null },
])('the question before $save is saved', ({ before = fog, typed, asks, documentId = null }) => {
  const question = lossQuestion({ title: 'Harbour', body: before, documentId, authoredBody: false }, typed);
  expect(question?.description ?? null).toEqual(asks && expect.stringContaining(asks));
});

// The engine's own way to tell words apart takes minutes for so many.
test('a long chapter is compared at once', { timeout: 60_000 }, () => {
  const chapter = Array.from({ length: 40_000 }, (_, at) => `word${at}`).join(' ');
  const stored = { title: 'Harbour', body: chapter, documentId: null, authoredBody: true };
  expect(lossQuestion(stored, chapter.toUpperCase())).toBeNull();
});
