import type { ContextDemand } from '../../../../../shared/types/ai/localModels';

/** How a model has to be asked, and its answers read, as far as it has told or is known for it. */

const THINKING_CAPABILITY = 'thinking';

interface Habits {
  capabilities: string[];
  /** What it takes for `think`; newer servers list that. */
  thinkValues: unknown[];
  /** It runs elsewhere, where no server of ours holds it to a form. */
  isRemote: boolean;
}

const habitsByModel = new Map<string, Habits>();

export const rememberHabits = (model: string, habits: Habits): void => void habitsByModel.set(model, habits);
export const forgetCapabilities = (): void => habitsByModel.clear();

/** False for a model that this process has never probed. */
const modelThinks = (model: string): boolean =>
  habitsByModel.get(model)?.capabilities.includes(THINKING_CAPABILITY) ?? false;

export const isHeldToForm = (model: string): boolean => !habitsByModel.get(model)?.isRemote;

/** Beside a schema that the model isn't held to. The window has room for it: the schema is reckoned with already. */
export const describeForm = (schema: unknown): string =>
  `Answer with one JSON object of exactly this form, and with nothing else:\n${JSON.stringify(schema)}`;

/** These can only think less: told not to think, they answer nothing. Older servers don't list what they take. */
function alwaysThinks(model: string): boolean {
  const { thinkValues = [] } = habitsByModel.get(model) ?? {};
  return /\bgpt-oss\b/i.test(model) || (thinkValues.includes('low') && !thinkValues.includes(false));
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
  options?: { inForm: boolean },
): ContextDemand => ({ ...demand, outputTokens: demand.outputTokens + (model ? thinkingRoom(model, options) : 0) });

const END_OF_THINKING = '</think>';

/** An answer without the thinking in it. One that was cut off before it had begun is empty. */
export function withoutThinking(model: string, content: string, cutOff: boolean): string {
  const end = content.lastIndexOf(END_OF_THINKING);
  if (end >= 0) return content.slice(end + END_OF_THINKING.length).trimStart();
  return cutOff && (thinksAloud(model) || /^\s*<think>/.test(content)) ? '' : content;
}
