import { expect, test } from 'vitest';
import { focusWithinSpan } from '../../../../src/shared/facts/quotes/claimFocus';

const passage = 'He was a good man. I lent him my horse that morning. Nobody saw him again.';

test.each([
  { claim: 'I lent him my horse', on: passage, focus: 'I lent him my horse' },
  { claim: 'I lent him my mare', on: passage, focus: 'I lent him my' },
  { claim: 'He lent my horse that morning', on: passage, focus: 'lent him my horse that morning' },
  { claim: 'nine the clock struck', on: 'struck nine the clock struck nine', focus: 'nine the clock struck' },
  { claim: 'Nobody slept at all', on: 'Nobody slept. Nobody slept.', focus: null },
  { claim: 'the red door', on: 'the red door and later the red door again', focus: null },
  { claim: 'a completely unrelated sentence', on: passage, focus: null },
  { claim: '', on: passage, focus: null },
  { claim: passage, on: 'a good man', focus: null },
])('what "$claim" points at', ({ claim, on, focus }) => {
  const found = focusWithinSpan(claim, on);
  expect(found && on.slice(found.start, found.end)).toBe(focus);
});
