import { asRecord, numberOrNull } from '../../../../../shared/common/unknownValues';
import type { ModelTiers } from '../../../../../shared/types/ai/ai';
import type {
  ContextFitVerdict,
  ModelContextProbe,
  ResidentModel,
  TruncationVerdict,
} from '../../../../../shared/types/ai/localModels';
import { nextStandardWindow } from './sizing';

/** A prompt that was read to within so many tokens of the window counts as cut. */
const OLLAMA_TRUNCATION_SLACK = 16;

export function detectPromptTruncation(response: unknown, numCtx: number): TruncationVerdict {
  const { prompt_eval_count, eval_count } = asRecord(response);
  const promptEvalCount = numberOrNull(prompt_eval_count);
  const counts = { promptEvalCount, evalCount: numberOrNull(eval_count), numCtx };
  if (promptEvalCount === null || !numCtx) return { verdict: 'unknown', ...counts };
  return { verdict: promptEvalCount >= numCtx - OLLAMA_TRUNCATION_SLACK ? 'truncated' : 'clear', ...counts };
}

/** Whether a probed model can hold a job of `floor` tokens, with the sentence for the author. */
export function contextVerdict(probe: ModelContextProbe, floor: number): ContextFitVerdict {
  const { model, trainedContext: ceiling, error } = probe;
  const window = nextStandardWindow(floor);
  const needed = floor.toLocaleString();
  const want = window ? `about ${Math.round(window / 1024)}k` : `${needed} tokens`;
  if (error !== null || ceiling === null) {
    const message =
      error === null
        ? `Ollama answered, but ${model} doesn't report a context length, so we can't tell whether it can hold a chapter. This job needs ${want}. Pick a model that reports one, or expect surprises.`
        : `Couldn't ask Ollama about ${model} — ${error}`;
    return { verdict: 'unknown', model, ceiling: null, floor, shortfall: null, message };
  }
  const capacity = ceiling.toLocaleString();
  if (ceiling >= floor) {
    const message = `${model} holds ${capacity} tokens — enough to read your chapters, which needs about ${needed}. Later steps that work over your whole bible at once (merging duplicates, filling gaps, placing your world) can need more once it grows; each one checks itself and stops rather than reading half a page.`;
    return { verdict: 'ok', model, ceiling, floor, shortfall: null, message };
  }
  const message = `${model} can only hold ${capacity} tokens, and reading your chapters needs about ${needed}. Anything longer would be cut off before the model ever saw it — so Taleweft won't start rather than build a bible out of half-read pages. Pull a model with a ${want} context window and pick it here instead.`;
  return { verdict: 'too-small', model, ceiling, floor, shortfall: floor - ceiling, message };
}

/** The server takes a name without a tag for the one tagged "latest". */
export function normaliseTag(model: string): string {
  const name = model.trim();
  return name.includes(':') ? name : `${name}:latest`;
}

export function missingModelsMessage(installed: Iterable<string>, tiers: ModelTiers): string | null {
  const installedTags = new Set([...installed].map(normaliseTag));
  const chosenModels = new Set([tiers.triage, tiers.extraction, tiers.escalation].map((model) => model.trim()));
  const missingModels = [...chosenModels].filter((model) => model && !installedTags.has(normaliseTag(model)));
  if (missingModels.length === 0) return null;
  const [noun, pronoun] = missingModels.length === 1 ? ['this model', 'it'] : ['these models', 'them'];
  const pulls = missingModels.map((model) => `ollama pull ${model}`).join(' && ');
  return `Ollama does not have ${noun}: ${missingModels.join(', ')}. Get ${pronoun} with: ${pulls} — or pick a different model for that job in Settings. Nothing has been read and nothing has been spent.`;
}

/** The loaded models that aren't the run's own. */
export const coTenants = (resident: readonly ResidentModel[], ownModels: readonly string[]): ResidentModel[] =>
  resident.filter(({ model }) => model && !ownModels.includes(model));

export function coTenancyWarning(otherModels: readonly ResidentModel[]): string | null {
  if (otherModels.length === 0) return null;
  const names = otherModels.map(({ model }) => model).join(', ');
  const heldBytes = otherModels.reduce((sum, { vramBytes }) => sum + vramBytes, 0);
  const memoryNote = heldBytes > 0 ? `, holding about ${(heldBytes / 1e9).toFixed(1)} GB of graphics memory` : '';
  return `Something else on this computer is already using the local model server: ${names}${memoryNote}. Running now means both share one graphics card, and the one with less room can fail.`;
}
