import { expect, test } from 'vitest';
import { citedAtOf, citedRangeOf, citedVerdict } from '../../../src/shared/identity/citedRanges';

const scene = (eventId: string, seqIndex: number, charStart = 0, charEnd = 0) => ({
  eventId,
  seqIndex,
  sceneName: eventId,
  documentId: 'book',
  charStart,
  charEnd,
});
const spans = [scene('long', 10, 0, 1000), scene('retold', 30, 400, 500), scene('short', 20, 400, 500)];

test.each([
  { where: 'in nested scenes: the narrowest, then the earliest', document: 'book', start: 450, end: 460, at: 'short' },
  { where: 'across a border: by its middle', document: 'book', start: 490, end: 520, at: 'long' },
  { where: 'without an end, on the last letter', document: 'book', start: 1000, end: null, at: 'long' },
  { where: 'behind every scene', document: 'book', start: 1001, end: 1010, at: undefined },
  { where: 'in another text', document: 'notes', start: 450, end: 460, at: undefined },
])('a citation $where', ({ document, start, end, at }) => {
  expect(citedAtOf(spans, document, start, end)?.eventId).toBe(at);
});

test.each([
  { one: [10, 10], other: [40, 50], verdict: 'indeterminate' },
  { one: [20, 10], other: [20, 50], verdict: 'overlap' },
  { one: [10, 20], other: [40, 50], verdict: 'disjoint' },
])('names cited at $one and at $other: $verdict', ({ one, other, verdict }) => {
  const rangeOf = (places: number[]) =>
    citedRangeOf(
      '',
      places.map((place) => scene(`event ${place}`, place)),
      0,
    );
  expect(citedVerdict([rangeOf(one), rangeOf(other)])).toBe(verdict);
});
