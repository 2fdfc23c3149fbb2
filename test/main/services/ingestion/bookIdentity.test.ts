import { expect, test } from 'vitest';
import { assessBookIdentity, isTemplateSlot } from '../../../../src/main/services/ingestion/bookIdentity';

test('a template slot is one pair of brackets around text without a lower-case letter', () => {
  const slots = ['[LOGLINE]', ' [YOUR TITLE HERE] ', '[123]'];
  expect([...slots, '[Logline]', '[Сюжет]', '[ ]', 'LOGLINE', '[A] [B]'].filter(isTemplateSlot)).toEqual(slots);
});

test.each([
  ['Kelmo Adventures', '[LOGLINE]', '', 'Harbour', 'Harbour||registry-name|placeholder'],
  ['Kelmo Adventures', 'A pitch', '', 'Harbour', 'Kelmo Adventures|A pitch|bible-title|null'],
  ['[TITLE]', 'A pitch', '', '', 'Untitled|A pitch|none|placeholder'],
  ['The Road', '[LOGLINE]', 'Road', 'Harbour', 'The Road||bible-title|differs-from-extracted'],
  ['The Road', '[LOGLINE]', ' The Road ', 'Harbour', 'The Road||bible-title|placeholder'],
  ['', 'A pitch', 'Road', 'Harbour', 'Harbour||registry-name|null'],
  [null, null, null, null, 'Untitled||none|no-identity'],
])(
  'title %j, logline %j, extracted %j, series %j',
  (bibleTitle, bibleLogline, extractedTitle, registryName, wanted) => {
    const { book, source, concern, note } = assessBookIdentity({
      bibleTitle,
      bibleLogline,
      extractedTitle,
      registryName,
    });
    expect(`${book.title}|${book.logline}|${source}|${concern}`).toBe(wanted);
    expect(note === null).toBe(concern === null);
  },
);
