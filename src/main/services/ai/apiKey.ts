import type { AiProvider, ModelTierRole } from '../../../shared/ai/constants';
import { getSealedKey } from '../../db/queries/ai/credentials';
import { getSettingIfReadable } from '../../db/queries/app/settings';
import { getInstallation } from '../app/installation';

/** The environment is read at each call: a headless run changes it. */

export const AI_PROVIDER_ENV_VARS: Record<AiProvider, readonly string[]> = {
  anthropic: ['ANTHROPIC_API_KEY'],
  google: ['GEMINI_API_KEY', 'GOOGLE_API_KEY'],
  ollama: [],
};
export const INGEST_PROVIDER_ENV_VAR = 'KELMO_INGEST_PROVIDER';
export const MODEL_TIERS_ENV_VAR = 'KELMO_MODEL_TIERS';

const fromEnvironment = (name: string): string => process.env[name]?.trim() ?? '';

export const resolveFromEnv = (provider: AiProvider): string | null =>
  AI_PROVIDER_ENV_VARS[provider].map(fromEnvironment).find((key) => key !== '') ?? null;

/** The saved key. One that this computer can't read, as after a move to another, counts as none. */
export function resolveFromStore(provider: AiProvider): string | null {
  try {
    const sealed = getSealedKey(provider);
    const key = sealed && getInstallation().secrets.open(sealed);
    return key?.trim() ? key : null;
  } catch {
    return null;
  }
}

/** Where the key in force comes from; a saved key goes before the environment's. */
export function keySourceOf(provider: AiProvider): 'stored' | 'environment' | 'none' {
  if (resolveFromStore(provider)) return 'stored';
  return resolveFromEnv(provider) ? 'environment' : 'none';
}

export type ModelTiers = Record<ModelTierRole, string>;
export const modelTiersMetaKey = (provider: AiProvider): string => `model_tiers_${provider}`;

/** Three models "triage,extraction,escalation" for the one provider that the environment names as well. */
export function modelTiersFromEnv(provider: AiProvider): ModelTiers | null {
  if (fromEnvironment(INGEST_PROVIDER_ENV_VAR) !== provider) return null;
  const models = fromEnvironment(MODEL_TIERS_ENV_VAR)
    .split(',')
    .map((model) => model.trim());
  const [triage, extraction, escalation] = models;
  return models.length === 3 && triage && extraction && escalation ? { triage, extraction, escalation } : null;
}

function storedModelTiers(provider: AiProvider): ModelTiers | null {
  try {
    const { triage, extraction, escalation } = JSON.parse(getSettingIfReadable(modelTiersMetaKey(provider)) ?? '{}');
    const models = [triage, extraction, escalation];
    return models.every((model) => typeof model === 'string' && model !== '')
      ? { triage, extraction, escalation }
      : null;
  } catch {
    return null;
  }
}

export const resolveModelTiers = (provider: AiProvider): ModelTiers | null =>
  modelTiersFromEnv(provider) ?? storedModelTiers(provider);

export const hasModelTiers = (provider: AiProvider): boolean => resolveModelTiers(provider) !== null;
