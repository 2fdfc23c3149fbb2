import { totalmem } from 'node:os';
import { groupBy } from '../../../../../shared/common/groupBy';
import type {
  CatalogEntry,
  GpuProbeResult,
  MemoryBudget,
  ModelSuggestion,
} from '../../../../../shared/types/ai/localModels';

/** The rest of the memory is for the context window and whatever else is running. */
const WEIGHTS_SHARE = 0.8;
const MAX_SUGGESTIONS = 8;

const wholeGigabytes = (bytes: number): string => `${Math.round(bytes / 2 ** 30)} GB`;

function budgetWithin(memoryBytes: number, rule: (budget: string) => string): MemoryBudget {
  const bytes = memoryBytes * WEIGHTS_SHARE;
  return { bytes: Math.floor(bytes), rule: rule(`${(bytes / 1e9).toFixed(bytes < 1e9 ? 2 : 1)} GB`) };
}

export function memoryBudget({ vendor, gpus }: GpuProbeResult, systemBytes = totalmem()): MemoryBudget {
  const cardBytes = Math.max(0, ...gpus.map(({ totalMemoryMb = 0 }) => totalMemoryMb)) * 2 ** 20;
  const system = wholeGigabytes(systemBytes);
  if (vendor === 'nvidia' && cardBytes > 0) {
    return budgetWithin(
      cardBytes,
      (budget) => `fits = a download of at most 80% of your graphics card's ${wholeGigabytes(cardBytes)} (${budget})`,
    );
  }
  if (vendor === 'apple') {
    return budgetWithin(
      (systemBytes * 2) / 3,
      (budget) => `fits = at most 80% of the two-thirds of this Mac's ${system} its graphics can use (${budget})`,
    );
  }
  return budgetWithin(
    systemBytes,
    (budget) =>
      `fits = at most 80% of this computer's ${system} of memory (${budget}); with no graphics card a model runs on the processor, slowly`,
  );
}

/** The largest size that fits of each family of models, and the number of families of which none does. */
export function suggestionsFor(
  entries: readonly CatalogEntry[],
  budget: MemoryBudget,
  installed: readonly string[],
  limit = MAX_SUGGESTIONS,
): { suggestions: ModelSuggestion[]; tooBig: number } {
  const installedNames = new Set(installed.map((model) => model.toLowerCase()));
  const families = [...groupBy(entries, ({ model }) => model.split(':')[0]).values()];
  const largest = families.flatMap((family) =>
    family
      .filter(({ bytes }) => bytes <= budget.bytes)
      .sort((one, other) => other.bytes - one.bytes)
      .slice(0, 1),
  );
  return {
    suggestions: largest
      .slice(0, limit)
      .map(({ model, bytes }) => ({ model, bytes, installed: installedNames.has(model.toLowerCase()) })),
    tooBig: families.length - largest.length,
  };
}
