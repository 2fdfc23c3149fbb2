import { asText, messageOf } from '../../../shared/common/unknownValues';
import type { PullProgress } from '../../../shared/types/ai/localModels';
import type { CatalogAnswer, ModelPullProgress, PullOutcome } from '../../../shared/types/ipc/ai';
import { testApiKey } from './connectionTest';
import { probeGpu } from './gpuProbe';
import { memoryBudget, readStoredCatalog, refreshCatalog, suggestionsFor } from './ollama/ollamaCatalog';
import { pullOllamaModel } from './ollama/ollamaPull';

/** Getting a local model from Settings: which ones suit this computer, and the downloads that are running. */

export async function assembleCatalog({ refresh }: { refresh: boolean }): Promise<CatalogAnswer> {
  const [{ catalog, notice }, gpu, { models: installed = [] }] = await Promise.all([
    refresh ? refreshCatalog() : { catalog: readStoredCatalog(), notice: null },
    probeGpu(),
    testApiKey('ollama'),
  ]);
  const budget = memoryBudget(gpu);
  const { source, refreshedAt, entries } = catalog;
  return { source, refreshedAt, notice, rule: budget.rule, ...suggestionsFor(entries, budget, installed) };
}

const PROGRESS_INTERVAL_MS = 200;

const downloads = new Map<string, AbortController>();

/** The server reports far more often than a page can draw. A new stage or a finished layer is never held back. */
function throttled(report: (progress: PullProgress) => void): (progress: PullProgress) => void {
  let lastAt = Number.NEGATIVE_INFINITY;
  return (progress) => {
    const nowMs = performance.now();
    if (nowMs - lastAt < PROGRESS_INTERVAL_MS && progress.completed !== progress.total) return;
    lastAt = nowMs;
    report(progress);
  };
}

export async function downloadModel(
  name: string,
  onProgress: (progress: ModelPullProgress) => void,
): Promise<PullOutcome> {
  const model = asText(name).trim();
  if (downloads.has(model)) throw new Error(`${model} is already downloading.`);
  const download = new AbortController();
  downloads.set(model, download);
  try {
    const report = throttled((progress) => onProgress({ model, ...progress }));
    await pullOllamaModel(model, report, download.signal);
    return { ok: true };
  } catch (failure) {
    return { ok: false, cancelled: download.signal.aborted, message: messageOf(failure) };
  } finally {
    downloads.delete(model);
  }
}

export function cancelDownload(name: string): void {
  downloads.get(asText(name).trim())?.abort();
}
