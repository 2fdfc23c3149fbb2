import { expect, test } from 'vitest';
import {
  clearTimelineLayout,
  getTimelineLayout,
  saveEventPositions,
} from '../../../../../src/main/db/queries/timeline/timelineLayout';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const dragged = (eventId: string, seqIndex: number) => ({ eventId, seqIndex });

test('an event keeps the last place that it was dragged to, and a save is whole or nothing', () => {
  saveEventPositions([dragged('ball', 1), dragged('trial', 2)]);
  saveEventPositions([dragged('ball', 2.5)]);
  expect(() => saveEventPositions([dragged('trial', 9), dragged('duel', null as never)])).toThrow();
  expect(getTimelineLayout()).toEqual({ ball: 2.5, trial: 2 });
  clearTimelineLayout();
  expect(getTimelineLayout()).toEqual({});
});
