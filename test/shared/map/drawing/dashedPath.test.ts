import { expect, test } from 'vitest';
import { dashedPath } from '../../../../src/shared/map/drawing/dashedPath';
import type { Point } from '../../../../src/shared/types/map/map';

test.each<{ line: string; from: Point; to: Point; path: string }>([
  { line: 'within the map', from: [10, 20], to: [30, 20], path: 'M10,20L30,20' },
  { line: 'right across it', from: [-1004, 50], to: [996, 50], path: 'M-4,50L100,50' },
  { line: 'out of its corner', from: [90, 90], to: [110, 130], path: 'M90,90L95,100' },
  { line: 'that passes its corner', from: [-60, 60], to: [60, 180], path: '' },
  { line: 'beside it', from: [-10, 0], to: [-10, 100], path: '' },
  { line: 'of no length', from: [10, 10], to: [10, 10], path: '' },
])('a dashed line $line', ({ from, to, path }) => {
  expect(dashedPath(from, to, 5, { width: 100, height: 100 })).toBe(path);
});
