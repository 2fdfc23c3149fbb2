import { CHARS_PER_TOKEN } from '../../../../../shared/ingestion/chunkSize';
import type { ContextDemand } from '../../../../../shared/types/ai/localModels';

/** What a server is taken to use when a request names no window. Only for diagnostics: no model's limit is guessed. */
export const OLLAMA_ASSUMED_SERVER_CONTEXT = 4096;
/** Characters per token vary with model and language, and an estimate that is too low loses text. */
export const OLLAMA_ESTIMATE_MARGIN = 1.25;
const STANDARD_WINDOWS = [4096, 8192, 16384, 32768, 65536, 131072];

export const promptTokens = (chars: number): number =>
  Math.ceil((Math.max(0, chars) / CHARS_PER_TOKEN) * OLLAMA_ESTIMATE_MARGIN);

/** Prompt and answer share one window, so the output budget is added. */
export const requiredContext = ({ schemaChars, systemChars, inputChars, outputTokens }: ContextDemand): number =>
  promptTokens(schemaChars + systemChars + inputChars) + Math.max(0, outputTokens);

export const nextStandardWindow = (floor: number): number | null =>
  STANDARD_WINDOWS.find((window) => window >= floor) ?? null;

export interface LaneWindow {
  numCtx: number;
  floor: number;
  sufficient: boolean;
}

/** The window to ask for, never above the model's trained context where that is known. */
export function laneWindow(demand: ContextDemand, ceiling?: number | null): LaneWindow {
  const floor = requiredContext(demand);
  const standard = nextStandardWindow(floor) ?? floor;
  const numCtx = ceiling && ceiling > 0 ? Math.min(standard, ceiling) : standard;
  return { numCtx, floor, sufficient: numCtx >= floor };
}

export interface CallSettings {
  numCtx: number;
  numPredict: number;
  temperature?: number;
  cpuOnly?: boolean;
}

/** The `options` of every local call. */
export const ollamaOptions = ({ numCtx, numPredict, temperature, cpuOnly }: CallSettings) => ({
  num_ctx: numCtx,
  num_predict: numPredict,
  ...(temperature === undefined ? {} : { temperature }),
  ...(cpuOnly ? { num_gpu: 0 } : {}),
});
