import { expect, test } from 'vitest';
import { numberedTitle } from '../../../src/shared/types/sections/section';

test.each([
  { title: 'Fog', shown: 'Chapter 4: Fog' },
  { title: 'chapter 4', shown: 'Chapter 4' },
  { title: 'CHAPTER IV.', shown: 'Chapter 4' },
  // Behind a prologue, the place and the heading are two numbers, and she needs both.
  { title: 'Chapter 3', shown: 'Chapter 4: Chapter 3' },
])('the fourth chapter, "$title", is shown as "$shown"', ({ title, shown }) => {
  expect(numberedTitle(4, title)).toBe(shown);
});
