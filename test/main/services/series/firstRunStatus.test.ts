import { afterEach, expect, test, vi } from 'vitest';
import { closeDatabase, getDatabase, schema } from '../../../../src/main/db/database';
import { createSeries, setActiveSeries } from '../../../../src/main/db/queries/series/series';
import { closeRegistry, initRegistry } from '../../../../src/main/db/registry';
import { readFirstRunStatus } from '../../../../src/main/services/series/firstRunStatus';
import { openEmptySeries } from '../../emptySeries';

afterEach(() => {
  vi.unstubAllEnvs();
  closeDatabase();
  closeRegistry();
});

test('the first steps of a new author are seen', () => {
  for (const name of ['ANTHROPIC_API_KEY', 'GEMINI_API_KEY', 'GOOGLE_API_KEY', 'KELMO_MODEL_TIERS']) {
    vi.stubEnv(name, '');
  }
  initRegistry(':memory:');
  const nothing = { character: 0, location: 0, event: 0, prop: 0, arc: 0, secret: 0 };
  expect(readFirstRunStatus()).toEqual({
    seriesCount: 0,
    activeSeriesName: null,
    keys: { anthropic: false, google: false },
    ollamaChosen: false,
    ingestedDocuments: 0,
    promotedFacts: 0,
    storyElements: nothing,
  });

  createSeries('salt', { name: 'The Salt Road' }, 'the-salt-road', ':memory:', '');
  setActiveSeries('salt');
  openEmptySeries();
  getDatabase().insert(schema.characterProfiles).values({ name: 'Mara' }).run();
  vi.stubEnv('GOOGLE_API_KEY', 'a key');
  vi.stubEnv('KELMO_INGEST_PROVIDER', 'ollama');
  vi.stubEnv('KELMO_MODEL_TIERS', 'small, middle, large');
  expect(readFirstRunStatus()).toMatchObject({
    seriesCount: 1,
    activeSeriesName: 'The Salt Road',
    keys: { anthropic: false, google: true },
    ollamaChosen: true,
    storyElements: { ...nothing, character: 1 },
  });
});
