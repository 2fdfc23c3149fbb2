import {
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  type AiProvider,
  DEFAULT_INGEST_PROVIDER,
  INGEST_PROVIDER_ENV_VAR,
  INGEST_PROVIDER_META_KEY,
  isAiProvider,
  MODEL_TIERS_ENV_VAR,
  PROVIDER_CHOICE_PLACE,
  PROVIDER_REFUSAL_MARK,
  providerNeedsApiKey,
  UNCHOSEN_REFUSAL_MARK,
} from '../../../../shared/ai/constants';
import type {
  IngestChoice,
  IngestProviderDescription,
  IngestProviderResolution,
  RunProviderRequest,
} from '../../../../shared/types/ai/ai';
import { getSettingIfReadable, setSetting } from '../../../db/queries/app/settings';
import { assertProvider } from './environment';
import { keySourceOf } from './keys';
import {
  blankRoles,
  hasModelTiers,
  ingestProviderEnvRaw,
  ingestProviderForcedByEnv,
  modelTiers,
  modelTiersEnvError,
} from './tiers';

/** Which provider reads the author's material. A choice that can't run is never replaced in silence. */

export const isProviderConfigured = (provider: AiProvider): boolean =>
  !providerNeedsApiKey(provider) || keySourceOf(provider) !== 'none';

/** Null for a provider that can read. Only one with a key can lack access: the local server is asked at the door. */
function whyUnusable(provider: AiProvider, noModelsEnding = '.'): string | null {
  const label = AI_PROVIDER_LABELS[provider];
  if (!isProviderConfigured(provider)) return `${label} has no API key set.`;
  return hasModelTiers(provider) ? null : `${label} has no models chosen yet${noModelsEnding}`;
}

const isUsable = (provider: AiProvider): boolean => whyUnusable(provider) === null;

export const usableIngestProviders = (): AiProvider[] => AI_PROVIDERS.filter(isUsable);

export const describeIngestProviders = (): IngestProviderDescription[] =>
  AI_PROVIDERS.map((provider) => ({
    provider,
    label: AI_PROVIDER_LABELS[provider],
    hasKey: keySourceOf(provider) !== 'none',
    accessReady: isProviderConfigured(provider),
    hasModels: hasModelTiers(provider),
  }));

/** A choice from one of the three places that can make one, and why it can't be honoured, if so. */
type Choice = NonNullable<IngestProviderResolution['refusedChoice']> & { reason: string | null };

function choiceOfRun({ provider, tiers }: RunProviderRequest): Choice {
  if (!isAiProvider(provider)) return unknownChoice(provider, 'run');
  const blank = tiers ? blankRoles(tiers).join(', ') : '';
  const incomplete = `This run named ${AI_PROVIDER_LABELS[provider]} but gave no model for ${blank} — nothing has been sent or billed.`;
  return { source: 'run', provider, reason: whyUnusable(provider) ?? (blank ? incomplete : null) };
}

function choiceOfEnvironment(): Choice | null {
  const name = ingestProviderEnvRaw();
  const tiersError = modelTiersEnvError();
  if (!name) return tiersError ? { source: 'env', provider: null, reason: tiersError } : null;
  if (isAiProvider(name)) {
    return {
      source: 'env',
      provider: name,
      reason: tiersError ?? whyUnusable(name, ` — set ${MODEL_TIERS_ENV_VAR}.`),
    };
  }
  const reason = `${INGEST_PROVIDER_ENV_VAR} is set to “${name}”, which is not a provider this version knows.`;
  return { source: 'env', provider: null, reason };
}

function choiceOfSettings(name: string | null): Choice | null {
  if (name === null) return null;
  if (!isAiProvider(name)) return unknownChoice(name, 'stored');
  return { source: 'stored', provider: name, reason: whyUnusable(name) };
}

function unknownChoice(name: string, source: Choice['source']): Choice {
  return { source, provider: null, reason: `“${name}” is not a provider this version knows.` };
}

/** The run's own request goes before the environment, and that before Settings. Never throws: a refusal is data. */
export function resolveIngestProviderDetailed(request?: RunProviderRequest | null): IngestProviderResolution {
  const storedName = getSettingIfReadable(INGEST_PROVIDER_META_KEY) || null;
  const choice = request ? choiceOfRun(request) : (choiceOfEnvironment() ?? choiceOfSettings(storedName));
  const refusedChoice = choice?.reason ? choice : null;
  const honoured = refusedChoice ? null : (choice?.provider ?? null);
  return {
    provider: honoured ?? DEFAULT_INGEST_PROVIDER,
    storedChoice: isAiProvider(storedName) ? storedName : null,
    forcedByEnv: ingestProviderForcedByEnv(),
    chosen: Boolean(request || ingestProviderEnvRaw() || storedName),
    chosenForRun: request && honoured ? { provider: honoured, tiers: request.tiers ?? modelTiers(honoured) } : null,
    overridden: refusedChoice !== null,
    reason: refusedChoice?.reason ?? null,
    refusedChoice: refusedChoice && { provider: refusedChoice.provider, source: refusedChoice.source },
    fallbackUsable: honoured !== null || isUsable(DEFAULT_INGEST_PROVIDER),
  };
}

export const resolveIngestProvider = (): AiProvider => resolveIngestProviderDetailed().provider;

const NOTHING_SENT = `${PROVIDER_CHOICE_PLACE} — nothing has been sent or billed.`;

export const unchosenNotice = ({ chosen }: IngestProviderResolution): string | null =>
  chosen ? null : `Taleweft ${UNCHOSEN_REFUSAL_MARK}. Choose one in ${NOTHING_SENT}`;

function refusedSubject(choice: IngestProviderResolution['refusedChoice']): string {
  if (!choice?.provider) {
    return choice?.source === 'env'
      ? "The provider this session's environment names"
      : 'The provider saved in Settings';
  }
  const origin = { env: ` (set by ${INGEST_PROVIDER_ENV_VAR})`, run: ' (chosen for this run)', stored: '' };
  return AI_PROVIDER_LABELS[choice.provider] + origin[choice.source];
}

function consequenceAndRemedy({ provider, fallbackUsable }: IngestProviderResolution): string {
  if (!fallbackUsable) {
    return `Nothing else is set up to run it, so continuing would fail here rather than read anything. ${NOTHING_SENT}`;
  }
  const fallback = AI_PROVIDER_LABELS[provider];
  const consequence = providerNeedsApiKey(provider)
    ? `Running it anyway would bill ${fallback} for work you did not choose to pay for.`
    : `Running it anyway would hand the work to ${fallback}, which is not what you chose.`;
  return `${consequence} Open Settings and either put that right, or choose ${fallback} on purpose.`;
}

/** The one wording of a choice that can't run: Settings shows it, the door asks about it, the last check throws it. */
export function ingestChoiceRefusal(resolution: IngestProviderResolution): string | null {
  if (!resolution.overridden) return null;
  const subject = refusedSubject(resolution.refusedChoice);
  return `${subject} ${PROVIDER_REFUSAL_MARK} — ${resolution.reason} ${consequenceAndRemedy(resolution)}`;
}

export function describeIngestChoice(): IngestChoice {
  const resolution = resolveIngestProviderDetailed();
  const { provider, storedChoice, overridden, reason, forcedByEnv, chosen } = resolution;
  const refusal = unchosenNotice(resolution) ?? ingestChoiceRefusal(resolution);
  return { selected: provider, storedChoice, overridden, reason, refusal, forcedByEnv, chosen };
}

export function setIngestProvider(provider: AiProvider): void {
  assertProvider(provider);
  const reason = whyUnusable(provider);
  if (reason) throw new Error(reason);
  setSetting(INGEST_PROVIDER_META_KEY, provider);
}
