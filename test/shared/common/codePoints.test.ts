import { expect, test } from 'vitest';
import {
  codePointAt,
  indexCodePoints,
  sliceByCodepoint,
  stringPositionOf,
} from '../../../src/shared/common/codePoints';

test.each(['', 'Mara took the helm.', 'a🚀b', '🚀🚀 é🚀', 'ends in 🚀'])(
  'code points and string positions of "%s"',
  (text) => {
    const points = [...text];
    const indexed = indexCodePoints(text);
    expect(indexed.length).toBe(points.length);
    for (let start = 0; start <= points.length; start += 1) {
      const position = points.slice(0, start).join('').length;
      expect(stringPositionOf(indexed, start)).toBe(position);
      expect(codePointAt(indexed, position)).toBe(start);
      for (let end = 0; end <= points.length + 1; end += 1) {
        expect(sliceByCodepoint(indexed, start, end)).toBe(points.slice(start, end).join(''));
      }
    }
  },
);

test('the second half of a wide character belongs to it', () => {
  expect(codePointAt(indexCodePoints('a🚀b'), 2)).toBe(1);
});
