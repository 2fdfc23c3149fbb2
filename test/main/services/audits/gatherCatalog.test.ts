import { expect, test } from 'vitest';
import { upsertLocationProfile } from '../../../../src/main/db/queries/records/locationProfiles';
import { upsertNote } from '../../../../src/main/db/queries/records/roleRefNotes';
import { upsertSeriesBible } from '../../../../src/main/db/queries/records/seriesBible';
import { storeSetupPayoff } from '../../../../src/main/db/queries/records/setupPayoffs';
import { upsertStoryArc } from '../../../../src/main/db/queries/records/storyArcs';
import { plantScene, who } from '../../../../src/main/runs/map/movementFixtures';
import { assembleGatherCatalog, assembleScenesFor } from '../../../../src/main/services/audits/gatherCatalog';
import { snippetOf } from '../../../../src/shared/audits/gather';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('lore, notes, themes, arcs and setups are offered in their own words, and nothing blank is', () => {
  expect(assembleGatherCatalog()).toEqual([]);
  upsertLocationProfile({ name: 'Quay', storySignificance: 'Where it ends.', atmosphere: 'Fog.' });
  upsertLocationProfile({ name: 'attic', storySignificance: ' ', atmosphere: 'Dust.' });
  upsertNote('reference', 'Tides', 'Twice a day.');
  upsertNote('role', 'Pilot', 'Steers.');
  upsertSeriesBible({ worldRules: 'No magic.', secondaryThemes: [' ', 'Debt'] });
  upsertStoryArc({ name: 'The Heist', summary: 'A job.', resolution: 'It fails.' });
  storeSetupPayoff({ setup: 'The gun', introduced: 'On the wall', payoff: 'Fired' });
  expect(assembleGatherCatalog().map(Object.values)).toEqual([
    ['location_lore', 'attic', 'attic — lore', 'Dust.'],
    ['location_lore', 'Quay', 'Quay — lore', 'Where it ends.'],
    ['reference_note', 'Tides', 'Tides', 'Twice a day.'],
    ['series_bible', 'theme:1', 'Series bible — theme', 'Debt'],
    ['series_bible', 'worldRules', 'Series bible — world rules', 'No magic.'],
    ['setup_payoff', 'The gun', 'Setup: The gun', 'On the wall → Fired'],
    ['story_arc', 'The Heist', 'The Heist — arc', 'A job. · It fails.'],
  ]);
});

test.each([
  { given: 'line breaks and tabs', text: ' a\n\n b\t\tc ', snippet: 'a b c' },
  { given: 'a text that just fits', text: 'x'.repeat(140), snippet: 'x'.repeat(140) },
  { given: 'a longer one', text: 'x'.repeat(141), snippet: `${'x'.repeat(139)}…` },
  { given: 'a wide character at the cut', text: `${'x'.repeat(138)}🕯🕯`, snippet: `${'x'.repeat(138)}…` },
])('the snippet of $given', ({ text, snippet }) => {
  expect(snippetOf(text)).toBe(snippet);
});

test('somebody whom a scene only names is not present at it', () => {
  plantScene(1, [who('Ada', 'mentioned')]);
  plantScene(2, [who('Ada', null)]);
  expect(assembleScenesFor('character', 'Ada').presentAt).toMatchObject([{ eventId: 's2' }]);
});
