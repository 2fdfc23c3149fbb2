import { valueAt } from '../../../shared/common/unknownValues';

/** No token stands in two of the counts, so that each can be priced on its own. */
export interface TokenUsage {
  inputTokens: number;
  /** With the model's hidden reasoning, which is billed as output. */
  outputTokens: number;
  cacheReadTokens: number;
  cacheWriteTokens: number;
}

export const ZERO_USAGE: Readonly<TokenUsage> = Object.freeze({
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  cacheWriteTokens: 0,
});

export const addUsage = (a: TokenUsage, b: TokenUsage): TokenUsage => ({
  inputTokens: a.inputTokens + b.inputTokens,
  outputTokens: a.outputTokens + b.outputTokens,
  cacheReadTokens: a.cacheReadTokens + b.cacheReadTokens,
  cacheWriteTokens: a.cacheWriteTokens + b.cacheWriteTokens,
});

export const isMeasured = (usage: TokenUsage): boolean => usage.inputTokens > 0 || usage.outputTokens > 0;

function count(report: unknown, name: string): number {
  const value = valueAt(report, name);
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0;
}

export function usageFromClaudeMessage(message: unknown): TokenUsage {
  const report = valueAt(message, 'usage');
  return {
    inputTokens: count(report, 'input_tokens'),
    outputTokens: count(report, 'output_tokens'),
    cacheReadTokens: count(report, 'cache_read_input_tokens'),
    cacheWriteTokens: count(report, 'cache_creation_input_tokens'),
  };
}

/** Of one result of an Anthropic batch. */
export function usageFromEntry(entry: unknown): TokenUsage {
  const succeeded = valueAt(entry, 'result', 'type') === 'succeeded';
  return usageFromClaudeMessage(succeeded ? valueAt(entry, 'result', 'message') : undefined);
}

export function usageFromGeminiResponse(response: unknown): TokenUsage {
  const report = valueAt(response, 'usageMetadata');
  const cached = count(report, 'cachedContentTokenCount');
  return {
    // Unlike Anthropic, Gemini counts the cached tokens among the prompt's as well.
    inputTokens: Math.max(0, count(report, 'promptTokenCount') - cached),
    outputTokens: count(report, 'candidatesTokenCount') + count(report, 'thoughtsTokenCount'),
    cacheReadTokens: cached,
    cacheWriteTokens: 0,
  };
}

export const usageFromOllamaResponse = (response: unknown): TokenUsage => ({
  ...ZERO_USAGE,
  inputTokens: count(response, 'prompt_eval_count'),
  outputTokens: count(response, 'eval_count'),
});
