import { expect, test } from 'vitest';
import { runOutcomeBanner } from '../../../src/shared/ai/runOutcome';

const unchosen = 'Taleweft has not been told which AI may read your notes. Choose one in Settings.';

test.each([
  {
    failure: new Error("Error invoking remote method 'task:cancel': Error: Error: twice"),
    banner: 'Reading failed: Error: twice',
  },
  { failure: new Error("Error invoking remote method 'task:cancel': No disk. "), banner: 'Reading failed: No disk.' },
  {
    failure: "It said: Error invoking remote method 'x': Error: no",
    banner: "Reading failed: It said: Error invoking remote method 'x': Error: no",
  },
  { failure: undefined, banner: 'Reading failed: ' },
  {
    failure: new Error(`Error invoking remote method 'x': Error: ${unchosen}`),
    banner: `Reading stopped — ${unchosen}`,
  },
])('a failed run reads "$banner"', ({ failure, banner }) => {
  expect(runOutcomeBanner('Reading', failure)).toBe(banner);
});
