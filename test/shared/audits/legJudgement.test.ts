import { expect, test } from 'vitest';
import {
  arcScaleOf,
  judgeLeg,
  type LegInput,
  PACE_CEILING_KMH,
  paceLine,
} from '../../../src/shared/audits/legJudgement';

const arc = (arcDeg: number) => ({ kind: 'arc', arcDeg, km: arcDeg * 111 }) as const;
const widths = (widths: number | null, bothFolded = false) => ({ kind: 'widths', widths, bothFolded }) as const;
const TIMED = { elapsedHours: 100, paceClass: 'stated' };
const judge = (scale: LegInput['scale'], more: Partial<LegInput> = {}) =>
  judgeLeg({
    ...{ scale, sameMoment: false, samePlace: false, sceneSteps: 1 },
    ...{ elapsedHours: null, paceClass: null, thereAndBackReturn: false, ...more },
  });

test.each<[string, LegInput['scale'], Partial<LegInput>, string | null]>([
  ['half a degree at one moment', arc(0.5), { sameMoment: true }, null],
  ['more at one moment', arc(0.51), { sameMoment: true }, 'bilocation'],
  ['one place that has moved', arc(90), { samePlace: true }, null],
  ['far, over enough scenes', arc(30), { sceneSteps: 2 }, null],
  ['as fast as a train', arcScaleOf(PACE_CEILING_KMH * 100), TIMED, null],
  ['there and back, however slowly', arc(1), { ...TIMED, thereAndBackReturn: true }, 'there-and-back'],
  ['there and back, and too far', arc(16), { thereAndBackReturn: true }, 'per-scene'],
  ['there and back over two scenes', arc(1), { thereAndBackReturn: true, sceneSteps: 2 }, null],
  ['there and back within a kilometre', arcScaleOf(0.9), { thereAndBackReturn: true }, null],
  ['across a map, between two points of the globe', widths(9, true), {}, null],
  ['the same at one moment', widths(9, true), { sameMoment: true }, 'bilocation'],
  ['across a map, though time passes', widths(0.3), TIMED, 'per-scene'],
])('a leg: %s', (_, scale, more, reason) => {
  expect(judge(scale, more)).toMatchObject({ judged: true, flagged: reason !== null, reason });
});

test('what could not be judged, or not by pace, is said', () => {
  expect(paceLine(judge(widths(null), { sameMoment: true }))).toContain('no size yet');
  expect(paceLine(judge(widths(0.1), TIMED))).toContain('no distance to set a pace');
});
