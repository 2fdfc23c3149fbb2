import { expect, test } from 'vitest';
import {
  clearLayout,
  getLayout,
  handPlacedCount,
  saveNodePositions,
} from '../../../../../src/main/db/queries/knowledge/graphLayout';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const ada = { id: 'Character:Ada', x: 1, y: 2.5 };
const quay = { id: 'Location:Quay', x: 0, y: 0 };

test('each layout keeps its own positions, and whoever placed a node last counts', () => {
  saveNodePositions('force', [ada, quay], 'hand');
  saveNodePositions('grid', [{ ...ada, x: 9 }], 'layout');
  saveNodePositions('force', [{ ...ada, x: 3 }], 'layout');
  expect(handPlacedCount('force')).toBe(1);

  clearLayout('grid');
  expect([getLayout('grid'), handPlacedCount('grid')]).toEqual([{}, 0]);
  expect(getLayout('force')).toEqual({ 'Character:Ada': { x: 3, y: 2.5 }, 'Location:Quay': { x: 0, y: 0 } });
});

test('positions are saved together or not at all', () => {
  const broken = { ...quay, x: null as never };
  expect(() => saveNodePositions('force', [ada, broken], 'layout')).toThrow();
  expect(getLayout('force')).toEqual({});
});
