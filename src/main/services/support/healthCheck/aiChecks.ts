import {
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  type AiProvider,
  LIBRARY_SITE,
  type ModelTiers,
} from '../../../../shared/ai/constants';
import type { HealthFinding } from '../../../../shared/types/app/support';
import { getAllKeyStatuses, isProviderConfigured, keyEnvNames, resolveModelTiers } from '../../ai/apiKey';
import { testLocalDaemon } from '../../ai/connectionTest';
import { checkModelLinks, listModelsForCheck, MODEL_PICKER_PLACE } from '../../ai/modelLinks';
import { aiAppsFound, detectAiApps, ollamaInstalledAt, realHost } from '../aiApps';
import { REPORT_A_PROBLEM } from './fixes';

/** Names only, never a key's value. */
export function checkEnvironmentKeys(): HealthFinding {
  const { set, unset } = keyEnvNames();
  if (set.length === 0) {
    const sentence = `None of ${unset.join(', ')} is set. That is normal: a key saved in Settings is used instead.`;
    return { status: 'info', found: sentence };
  }
  const used = set.length === 1 ? 'is set, and is used' : 'are set, and are used';
  const unsetNote = unset.length > 0 ? ` (${unset.join(', ')} not set)` : '';
  // A saved key goes before the environment's.
  const isOverridden = getAllKeyStatuses().some(({ hasStoredKey, hasEnvKey }) => hasStoredKey && hasEnvKey);
  const when = isOverridden ? 'only where no key is saved in Settings' : 'instead of a saved key';
  return { status: 'info', found: `${set.join(' and ')} ${used} ${when}${unsetNote}.` };
}

export async function checkOllama(): Promise<HealthFinding> {
  const { ok, detail } = await testLocalDaemon('ollama');
  if (ok) return { status: 'ok', found: detail };
  if (/is running at|answered at/.test(detail)) {
    const fix = detail.includes('no models')
      ? { say: 'Download a model, then run the checks again.', commands: ['ollama pull llama3.1:8b'] }
      : { say: `Restart the Ollama app, then run the checks again. ${REPORT_A_PROBLEM}` };
    return { status: 'attention', found: detail, fix };
  }
  const installedAt = ollamaInstalledAt();
  if (!installedAt) {
    const sentence = `Ollama is not installed. Taleweft does not need an AI. If you want one that runs on this computer, with no key and nothing sent anywhere, Ollama is free from ${LIBRARY_SITE}.`;
    return { status: 'info', found: sentence };
  }
  return {
    status: 'attention',
    found: `Ollama is installed (${installedAt}) but not running. ${detail}`,
    fix: {
      say: 'Start the Ollama app; it runs in the background. Or start it from a terminal with the command below. Then run the checks again.',
      commands: ['ollama serve'],
    },
  };
}

interface ModelsFinding {
  state: 'missing' | 'newer' | 'unread' | 'listed';
  sentences: string[];
}

async function checkModelsOf(provider: AiProvider, chosen: ModelTiers): Promise<ModelsFinding> {
  const label = AI_PROVIDER_LABELS[provider];
  const list = await listModelsForCheck(provider);
  if (!list) {
    const sentences = [`${label}: its model list could not be read just now, so nothing was checked.`];
    return { state: 'unread', sentences };
  }
  const { tiers, message } = checkModelLinks(provider, chosen, list);
  const offers = tiers.flatMap(({ job, model, newer }) =>
    newer ? `${label}: for “${job}” you chose ${model}; a newer one in its family is available: ${newer}.` : [],
  );
  if (tiers.some(({ status }) => status !== 'listed')) {
    return { state: 'missing', sentences: message ? [message, ...offers] : offers };
  }
  if (offers.length > 0) return { state: 'newer', sentences: offers };
  return { state: 'listed', sentences: [`${label}: all three chosen models are on its list.`] };
}

export async function checkModels(): Promise<HealthFinding> {
  const findings = await Promise.all(
    AI_PROVIDERS.flatMap((provider) => {
      const tiers = resolveModelTiers(provider);
      return tiers && isProviderConfigured(provider) ? [checkModelsOf(provider, tiers)] : [];
    }),
  );
  if (findings.length === 0) {
    const sentence = 'No AI has models chosen, so there is nothing to check. Taleweft does not need an AI.';
    return { status: 'info', found: sentence };
  }
  const states = new Set(findings.map(({ state }) => state));
  const summary = findings.flatMap(({ sentences }) => sentences).join(' ');
  const fix = { say: `Open ${MODEL_PICKER_PLACE} and press “Use …” beside the model, or pick another.` };
  if (states.has('missing')) return { status: 'attention', found: summary, fix };
  if (states.has('newer')) return { status: 'info', found: summary, fix };
  return { status: states.has('unread') ? 'info' : 'ok', found: summary };
}

export const checkAiApps = (): HealthFinding => ({
  status: 'info',
  found: aiAppsFound(detectAiApps(realHost(), ollamaInstalledAt())),
});
