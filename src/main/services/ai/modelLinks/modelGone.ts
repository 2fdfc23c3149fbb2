import {
  AI_PROVIDER_LABELS,
  type AiProvider,
  jobsOfModel,
  PROVIDER_CHOICE_PLACE,
  providerNeedsApiKey,
} from '../../../../shared/ai/constants';
import { resolveModelTiers } from '../apiKey';

export const MODEL_PICKER_PLACE = `${PROVIDER_CHOICE_PLACE} → the models`;

/** The name under which a provider's own words are quoted. */
const PROVIDER_SPEAKER: Record<AiProvider, string> = {
  anthropic: 'Anthropic',
  google: 'Google',
  ollama: 'Ollama',
};

const MOST_QUOTED = 600;

/** For a model that disappeared between the door's check and the call. */
export function modelGoneAtCallMessage(provider: AiProvider, model: string, providerSaid?: string | null): string {
  const label = AI_PROVIDER_LABELS[provider];
  const tiers = resolveModelTiers(provider);
  const jobs = tiers && jobsOfModel(tiers, model);
  const modelAndJobs = jobs ? `${model}, the model chosen for ${jobs}` : model;
  const sentence = providerNeedsApiKey(provider)
    ? `${label} does not recognise ${modelAndJobs}. It may have been retired or renamed. To change it, open ${MODEL_PICKER_PLACE}; the picker shows what ${label} offers now.`
    : `Ollama does not have ${modelAndJobs}. Get it with: ollama pull ${model} — or pick a different model for that job in ${MODEL_PICKER_PLACE}.`;
  const words = providerSaid?.trim().slice(0, MOST_QUOTED);
  return words ? `${sentence}\n\n${PROVIDER_SPEAKER[provider]} said: ${words}` : sentence;
}
