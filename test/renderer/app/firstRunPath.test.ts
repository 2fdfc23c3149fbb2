import { expect, test } from 'vitest';
import { stepsOf } from '../../../src/renderer/components/dashboard/FirstRunPath';
import type { FirstRunStatus } from '../../../src/shared/types/ipc/settings';

const fresh: FirstRunStatus = {
  seriesCount: 0,
  activeSeriesName: null,
  keys: { anthropic: false, google: false },
  ollamaChosen: false,
  ingestedDocuments: 0,
  promotedFacts: 0,
  storyElements: { character: 0, location: 0, event: 0, prop: 0, arc: 0, secret: 0 },
};
const characters = (character: number) => ({ ...fresh.storyElements, character });

test.each<{ author: string; status: Partial<FirstRunStatus>; done: boolean[]; last: string }>([
  {
    author: 'who has just begun',
    status: {},
    done: [false, false, false],
    last: 'a location and an event. Or read notes you already have in: you are first shown what would be sent.',
  },
  {
    author: 'who writes everything by hand',
    status: { seriesCount: 2, storyElements: { ...characters(3), location: 1 } },
    done: [true, false, true],
    last: '2 kinds of story element so far — enough to plan a chapter.',
  },
  {
    author: 'whose notes were read on this computer',
    status: { seriesCount: 1, ollamaChosen: true, ingestedDocuments: 1 },
    done: [true, true, true, false],
    last: 'Nothing reaches your story bible until you approve it.',
  },
  {
    author: 'who approved something of what was read',
    status: {
      seriesCount: 1,
      keys: { anthropic: false, google: true },
      ingestedDocuments: 1,
      storyElements: characters(1),
    },
    done: [true, true, true, true],
    last: '1 kind of story element in the bible.',
  },
  {
    author: 'who approved a whole book',
    status: { seriesCount: 1, ollamaChosen: true, ingestedDocuments: 1, promotedFacts: 2277 },
    done: [true, true, true, true],
    last: '2,277 facts in the bible.',
  },
])('the first steps of an author $author', ({ status, done, last }) => {
  const steps = stepsOf({ ...fresh, ...status });
  expect(steps.map((step) => step.done)).toEqual(done);
  expect(steps.at(-1)?.detail).toContain(last);
});
