import { expect, test } from 'vitest';
import { countHeadingParagraphs } from '../../../src/shared/sections/printedHeading';

test.each([
  { text: ['HARBOUR', 'Fog.'], title: 'Harbour', repeated: 1 },
  { text: ['Chapter IV', 'IN WHICH FOG\nCOMES', 'Fog.'], title: 'In which Fog comes', repeated: 2 },
  { text: ['# Chapter 4: Harbour', 'Fog.'], title: 'Harbour', repeated: 1 },
  { text: ['Chapter 4: “Harbour’s end”', 'Fog.'], title: '"Harbour\'s end"', repeated: 1 },
  { text: ['Chapter 4', 'Fog.'], title: 'A title of her own', repeated: 1 },
  { text: ['Chapter 4', 'Chapter 4 was long.'], title: 'Chapter 4', repeated: 1 },
  { text: ['Chapter 3', 'Fog.'], title: 'Harbour', repeated: 0 },
  { text: ['Chapter 4 was the one she never wrote.'], title: 'Harbour', repeated: 0 },
  { text: ['Fog.', 'Harbour'], title: 'Fog on the quay', repeated: 0 },
])('$text above "$title" repeat $repeated', ({ text, title, repeated }) => {
  expect(countHeadingParagraphs(text, 4, title)).toBe(repeated);
});
