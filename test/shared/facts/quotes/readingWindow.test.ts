import { expect, test } from 'vitest';
import { indexCodePoints, sliceByCodepoint } from '../../../../src/shared/common/codePoints';
import { expandToReadingWindow } from '../../../../src/shared/facts/quotes/readingWindow';

test.each([
  { edge: 'sentence ends', text: 'One. Two three.” Four |five| six. Seven.', shown: 'Four five six.' },
  { edge: 'closing marks', text: '🚀 One!’ Two |three| four?”) Five.', shown: 'Two three four?”)' },
  { edge: 'a blank line', text: 'A Heading\n\nOne |two| three', shown: 'One two three' },
  {
    edge: 'words, where no sentence ends near',
    text: `${'on '.repeat(20)}two |three| four${' on'.repeat(20)}`,
    shown: null,
  },
  { edge: 'the ends of the text', text: '|One| two', shown: 'One two' },
])('a reading window stops at $edge', ({ text, shown }) => {
  const [before = '', span = '', after = ''] = text.split('|');
  const document = indexCodePoints(before + span + after);
  const start = [...before].length;
  const window = expandToReadingWindow(text, document.text, start, start + [...span].length, 2, 20);
  const context = sliceByCodepoint(document, window.contextStart, window.contextEnd);
  expect(context).toBe(shown ?? 'two three four');
});
