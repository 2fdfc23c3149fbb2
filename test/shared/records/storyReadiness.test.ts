import { expect, test } from 'vitest';
import { storyReadiness } from '../../../src/shared/records/storyReadiness';

test.each([
  {
    counts: { character: 0, prop: -1 },
    kindsPresent: 0,
    missing:
      'Add two different kinds of story element first: for example a character and a location, or a location and an event.',
  },
  {
    counts: { character: 12 },
    kindsPresent: 1,
    missing: 'Add one more kind of element: a location, an event, a prop, a story arc or a secret.',
  },
  { counts: { location: 1, secret: 1 }, kindsPresent: 2, missing: '' },
])('a chapter can be planned from two kinds of element: $counts', ({ counts, kindsPresent, missing }) => {
  expect(storyReadiness(counts)).toMatchObject({ ready: kindsPresent >= 2, kindsPresent, missing });
});
