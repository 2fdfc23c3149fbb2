import { expect, test } from 'vitest';
import {
  bandScore,
  mentionScore,
  normaliseRole,
  sizeLine,
  weighCharacters,
  weightCoverage,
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

test.each([
  { basis: 'role', rawRole: ' Protagonist ', line: 'protagonist by declared role', weighed: 1 },
  { basis: 'role', rawRole: 'a minor poet', line: 'minor by declared role — author wrote "a minor poet"', weighed: 1 },
  { basis: 'role', rawRole: 'pilot', line: 'No declared role to size by — role reads "pilot"', weighed: 0 },
  { basis: 'mentions', rawRole: 'pilot', line: '4 mentions · role "pilot"', weighed: 1 },
] as const)('a character is sized by $basis: $line', ({ basis, rawRole, line, weighed }) => {
  const nodes = [{ id: 'Mara', weightInputs: { rawRole, mentions: 4 } }, { id: 'Weir' }];
  expect([...weighCharacters(nodes, basis).values()].map((reading) => sizeLine(reading, 4))).toEqual([line]);
  expect(weightCoverage(nodes, basis)).toEqual({ weighed, unweighedCharacters: 1 - weighed, nonCharacters: 1 });
});
