import { expect, test } from 'vitest';
import {
  bandScore,
  mentionScore,
  normaliseRole,
  weightScale,
  weightSizeFactor,
} from '../../../src/shared/knowledge/characterWeight';

test.each([
  { role: 'minor at first, later the Protagonist', size: 1, band: 'minor' },
  { role: 'primarily a narrator', size: 1.3, band: 'narrator' },
  { role: 'one of two PROTAGONISTS', size: 1.6, band: 'protagonist' },
  { role: 'speaks for a minority', size: 1, band: null },
])('the role "$role"', ({ role, size, band }) => {
  const found = normaliseRole(role);
  expect(found).toBe(band);
  expect(weightSizeFactor(found && bandScore(found))).toBeCloseTo(size);
});

test.each([
  { mentions: 10, cast: [100, Number.NaN], size: 1.31 },
  { mentions: 200, cast: [100], size: 1.6 },
  { mentions: 0, cast: [100], size: 1 },
  { mentions: 3, cast: [], size: 1 },
])('$mentions mentions among $cast', ({ mentions, cast, size }) => {
  const { maxMentions } = weightScale(cast.map((count) => ({ mentions: count })));
  expect(weightSizeFactor(mentionScore(mentions, maxMentions))).toBeCloseTo(size);
});
