import type { ContextDemand } from '../../../../../shared/types/ai/localModels';

/** What a model thinks before it answers is taken from the answer's budget, and some write it into the answer. */

const THINKING_CAPABILITY = 'thinking';

interface Habits {
  capabilities: string[];
  /** What it takes for `think`; newer servers list that. */
  values: unknown[];
}

const habitsByModel = new Map<string, Habits>();

export function rememberCapabilities(model: string, capabilities: string[], values: unknown[] = []): void {
  habitsByModel.set(model, { capabilities, values });
}
export const forgetCapabilities = (): void => habitsByModel.clear();

/** False for a model that this process has never probed. */
const modelThinks = (model: string): boolean =>
  habitsByModel.get(model)?.capabilities.includes(THINKING_CAPABILITY) ?? false;

/** These can only think less: told not to think, they answer nothing. Older servers don't list what they take. */
function alwaysThinks(model: string): boolean {
  const { values = [] } = habitsByModel.get(model) ?? {};
  return /\bgpt-oss\b/i.test(model) || (values.includes('low') && !values.includes(false));
}

/** Left to itself, a model that thinks spends its whole budget on it. For any other the server refuses the field. */
export function thinkField(model: string): { think?: false | 'low' } {
  if (alwaysThinks(model)) return { think: 'low' };
  return modelThinks(model) ? { think: false } : {};
}

/** These think all the same, and in the answer itself, unless it has a form that leaves no place for it. */
const thinksAloud = (model: string): boolean => /^qwen3:(?:4b|30b)$|^qwen3:.*thinking/i.test(model);

const THINKING_ROOM_TOKENS = 4096;

/** Tokens beside those of the answer. `inForm`: the answer is held to a schema. */
export const thinkingRoom = (model: string, { inForm = false } = {}): number =>
  alwaysThinks(model) || (thinksAloud(model) && !inForm) ? THINKING_ROOM_TOKENS : 0;

/** What the window has to hold, thinking included. */
export const withThinking = (
  model: string | undefined,
  demand: ContextDemand,
  how?: { inForm: boolean },
): ContextDemand => ({ ...demand, outputTokens: demand.outputTokens + (model ? thinkingRoom(model, how) : 0) });

const END_OF_THINKING = '</think>';

/** An answer without the thinking in it. One that was cut off before it had begun is empty. */
export function withoutThinking(model: string, content: string, cutOff: boolean): string {
  const end = content.lastIndexOf(END_OF_THINKING);
  if (end >= 0) return content.slice(end + END_OF_THINKING.length).trimStart();
  return cutOff && (thinksAloud(model) || /^\s*<think>/.test(content)) ? '' : content;
}
