/*
 * Checks how a stored conversation is read back, both as entries and as the history a window
 * shows. Parsing tells an empty conversation from an unreadable one by returning an empty list or
 * null, while the history is empty for both. The older stored form, a plain array of messages, is
 * still converted.
 */
import { expect, test } from 'vitest';
import { historyForRenderer, parseTranscript } from '../../../src/shared/writing/transcript';

test.each([
  ['[]', []],
  ['', []],
  ['{"format":"writers-room-chat/1","entr', null],
  ['{"format":"writers-room-chat/1","entries":[{"role":"assistant","id":"a","text":""}]}', null],
  ['[{"says":"hello"}]', null],
  ['"hello"', null],
])('%s is an empty conversation, or none that can be read', (stored, entries) => {
  expect(parseTranscript(stored)).toEqual(entries);
  expect(historyForRenderer(stored)).toEqual([]);
});

// The results arrive in a later user message, are matched to calls by id and add no message of
// their own. A call without a result stays pending, and a result without a call is dropped. An
// error flag counts when it is the boolean true, so the text “true” leaves call b completed.
test('a conversation of the earliest form is shown with its calls', () => {
  const calls = ['a', 'b', 'c'].map((id) => ({ type: 'tool_use', id, name: 'read_draft' }));
  const stored = JSON.stringify([
    { role: 'user', content: 'Hello' },
    { role: 'assistant', content: [{ type: 'text', text: 'a' }, { type: 'text', text: 'b' }, ...calls] },
    {
      role: 'user',
      content: [
        { type: 'tool_result', tool_use_id: 'b', content: { found: 1 }, is_error: 'true' },
        { type: 'tool_result', tool_use_id: 'c', content: 'gone', is_error: true },
        { type: 'tool_result', tool_use_id: 'never called' },
      ],
    },
  ]);
  expect(historyForRenderer(stored, 'three', 'then')).toMatchObject([
    { id: 'legacy-0', role: 'user', content: 'Hello', sceneId: 'three', timestamp: 'then' },
    {
      content: 'a\nb',
      toolCalls: [
        { status: 'pending' },
        { status: 'completed', result: { found: 1 } },
        { status: 'failed', error: 'gone' },
      ],
    },
  ]);
});
