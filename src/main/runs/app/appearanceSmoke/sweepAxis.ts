/*
 * Checks that the playback axis survives the settings, that whatever is no axis becomes the
 * default, and that axis and theme leave each other alone. The steps work on shared settings, so
 * each result is taken at its moment and judged at the end.
 */
import { coerceSweepAxis, SWEEP_AXES } from '../../../../shared/app/appearance';
import { getSetting } from '../../../db/queries/app/settings';
import {
  resolveSweepAxis,
  resolveTheme,
  setSweepAxis,
  setTheme,
  sweepAxisMetaKey,
} from '../../../services/app/appearance';
import type { Recorder } from '../../kit/selfCheck';
import { allHold } from './conditions';

const NO_AXES = [undefined, null, '', '  ', 'page', 'wall-clock', 0, 42, Number.NaN, {}, [], true];

/** Nothing before it has chosen an axis. */
export function checkSweepAxis(recorder: Recorder): void {
  const fresh = { stored: getSetting(sweepAxisMetaKey()), axis: resolveSweepAxis() };
  const kept = SWEEP_AXES.map((axis) => {
    setSweepAxis(axis);
    return resolveSweepAxis();
  });
  setSweepAxis('wall-clock');
  // Read raw, because `resolveSweepAxis` could not show whether the bad value was corrected before
  // the write or only on reading.
  const stored = getSetting(sweepAxisMetaKey());
  setTheme('light');
  setSweepAxis('story-time');
  const theme = resolveTheme();
  // The axis is read once more after this write, in the last condition.
  setTheme('dark');
  allHold(recorder, '129. the axis of the playback is kept beside the theme, and is always one of the two', {
    'it begins with scene order': !fresh.stored && fresh.axis === 'scene-order',
    'each is kept': kept.join() === 'scene-order,story-time',
    'anything else is the default': NO_AXES.every((raw) => coerceSweepAxis(raw) === 'scene-order'),
    'before it is stored': stored === 'scene-order',
    'it leaves the theme alone': theme === 'light',
    'and the theme it': resolveSweepAxis() === 'story-time',
  });
}
