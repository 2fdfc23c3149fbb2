import { AI_PROVIDERS, type AiProvider } from '../constants';
import { AI_PROVIDER_DATA_USE, OLLAMA_CLOUD_DATA_USE } from './providers';
import type { DataUseVerdict, ProviderDataUse } from './types';

/** What each company says it does with the author's text: a fixed table, with its date. */

export * from './ownApps';
export * from './providers';
export type * from './types';

const DATA_USE_AS_OF = '2026-10-01';
const STALE_AFTER_DAYS = 90;
const DAY_MS = 86_400_000;

export const dataUseIsStale = (today: Date): boolean =>
  today.getTime() - Date.parse(DATA_USE_AS_OF) > STALE_AFTER_DAYS * DAY_MS;

export const dataUseAsOfLabel = (): string =>
  new Date(DATA_USE_AS_OF).toLocaleDateString('en-GB', { dateStyle: 'long', timeZone: 'UTC' });

export const DATA_USE_UNKNOWNS = [
  'Whether claude.ai’s “Help Improve our AI models” setting starts on or off for a new account.',
  'What ChatGPT does with your chats: OpenAI’s consumer pages could not be read.',
  'Whether Google’s reviewers ever read paid-tier Gemini text other than text flagged for misuse.',
  'How long Google keeps free-tier Gemini text it uses to improve its products.',
  'Who hosts Ollama’s cloud models, and how to turn off the Ollama app’s automatic updates.',
  'Licences of models: we did not check any.',
];

export const VERDICT_WORDS: Record<DataUseVerdict, string> = {
  'not-trained': 'Not used for training',
  trained: 'Used for training',
  depends: 'Depends on your account',
  unknown: 'Unknown',
};

function verdictWord(provider: AiProvider): string {
  const { verdict } = AI_PROVIDER_DATA_USE[provider];
  return verdict === 'depends' ? 'depends on your key' : VERDICT_WORDS[verdict].toLowerCase();
}

/** The line for an author who hasn't chosen yet. */
export const allProvidersShort = (): string =>
  AI_PROVIDERS.map((id) => `${AI_PROVIDER_DATA_USE[id].short.split(':')[0]}: ${verdictWord(id)}`).join(' · ');

const isOllamaCloudModel = (modelId: string): boolean => /:([^:]*-)?cloud$/i.test(modelId);

const MODEL_DATA_USE_OVERRIDES = [{ provider: 'ollama', matches: isOllamaCloudModel, entry: OLLAMA_CLOUD_DATA_USE }];

export function dataUseFor(provider: AiProvider, modelId?: string): ProviderDataUse {
  const override = MODEL_DATA_USE_OVERRIDES.find((row) => row.provider === provider && modelId && row.matches(modelId));
  return override?.entry ?? AI_PROVIDER_DATA_USE[provider];
}

/** One model that is treated otherwise decides for the whole run. */
export function dataUseForModels(provider: AiProvider, modelIds: readonly string[]): ProviderDataUse {
  const usual = dataUseFor(provider);
  return modelIds.map((id) => dataUseFor(provider, id)).find((entry) => entry !== usual) ?? usual;
}
