import type { FirstRunStatus } from '../../../shared/types/ipc/settings';
import { readFirstRunCounts } from '../../db/queries/series/firstRunCounts';
import { currentSeries, listSeries } from '../../db/queries/series/series';
import { hasModelTiers, keySourceOf } from '../ai/apiKey';

export function readFirstRunStatus(): FirstRunStatus {
  return {
    seriesCount: listSeries().length,
    activeSeriesName: currentSeries()?.name ?? null,
    keys: { anthropic: keySourceOf('anthropic') !== 'none', google: keySourceOf('google') !== 'none' },
    ollamaChosen: hasModelTiers('ollama'),
    ...readFirstRunCounts(),
  };
}
