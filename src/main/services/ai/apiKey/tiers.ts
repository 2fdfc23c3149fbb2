import {
  AI_PROVIDER_LABELS,
  type AiProvider,
  INGEST_PROVIDER_ENV_VAR,
  isAiProvider,
  MODEL_TIER_ROLES,
  MODEL_TIERS_ENV_VAR,
  type ModelTierRole,
  type ModelTiers,
  modelTiersMetaKey,
} from '../../../../shared/ai/constants';
import { asRecord, asText, parseJson } from '../../../../shared/common/unknownValues';
import { deleteSetting, getSettingIfReadable, setSetting } from '../../../db/queries/app/settings';
import { assertProvider, fromEnvironment } from './environment';

export const ingestProviderEnvRaw = (): string | null => fromEnvironment(INGEST_PROVIDER_ENV_VAR);

export function ingestProviderForcedByEnv(): AiProvider | null {
  const name = ingestProviderEnvRaw();
  return isAiProvider(name) ? name : null;
}

const modelsInEnv = (): string[] | undefined =>
  fromEnvironment(MODEL_TIERS_ENV_VAR)
    ?.split(',')
    .map((model) => model.trim());

export function modelTiersEnvError(): string | null {
  const models = modelsInEnv();
  if (!models) return null;
  if (!ingestProviderEnvRaw()) {
    return `${MODEL_TIERS_ENV_VAR} is set but ${INGEST_PROVIDER_ENV_VAR} is not, so it is not clear which provider those three models belong to. Set both, or neither.`;
  }
  const usable = models.filter(Boolean).length;
  if (models.length === 3 && usable === 3) return null;
  return `${MODEL_TIERS_ENV_VAR} needs three comma-separated model names (triage,extraction,escalation); got ${usable} usable of ${models.length}.`;
}

/** Three models "triage,extraction,escalation" for the one provider that the environment names as well. */
function modelTiersFromEnv(provider: AiProvider): ModelTiers | null {
  if (ingestProviderForcedByEnv() !== provider || modelTiersEnvError()) return null;
  const [triage, extraction, escalation] = modelsInEnv() ?? [];
  return triage && extraction && escalation ? { triage, extraction, escalation } : null;
}

/** The jobs that have no model, in tiers that came from outside. */
export const blankRoles = (tiers: unknown): ModelTierRole[] =>
  MODEL_TIER_ROLES.map(({ role }) => role).filter((role) => asText(asRecord(tiers)[role]).trim() === '');

function storedModelTiers(provider: AiProvider): ModelTiers | null {
  const tiers = parseJson(getSettingIfReadable(modelTiersMetaKey(provider)) ?? '');
  if (blankRoles(tiers).length > 0) return null;
  const { triage, extraction, escalation } = tiers as ModelTiers;
  return { triage, extraction, escalation };
}

export const resolveModelTiers = (provider: AiProvider): ModelTiers | null =>
  modelTiersFromEnv(provider) ?? storedModelTiers(provider);

export const hasModelTiers = (provider: AiProvider): boolean => resolveModelTiers(provider) !== null;

/** The tiers in force, for work that can't go on without them. */
export function modelTiers(provider: AiProvider): ModelTiers {
  const tiers = resolveModelTiers(provider);
  if (tiers) return tiers;
  throw new Error(
    `${AI_PROVIDER_LABELS[provider]} has no models chosen yet. Open Settings and pick them under “Which one reads your notes”.`,
  );
}

export function setModelTiers(provider: AiProvider, tiers: ModelTiers): void {
  assertProvider(provider);
  if (blankRoles(tiers).length > 0) throw new Error('Pick a model for all three jobs before saving.');
  const entries = MODEL_TIER_ROLES.map(({ role }) => [role, tiers[role].trim()]);
  setSetting(modelTiersMetaKey(provider), JSON.stringify(Object.fromEntries(entries)));
}

export function clearModelTiers(provider: AiProvider): void {
  assertProvider(provider);
  deleteSetting(modelTiersMetaKey(provider));
}

/** A second look by the model that took the first would find nothing new, whichever provider it is. */
export const escalationWillRun = (_provider: AiProvider, tiers: ModelTiers): boolean =>
  tiers.escalation !== tiers.extraction;
