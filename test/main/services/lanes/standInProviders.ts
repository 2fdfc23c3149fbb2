import { afterEach, beforeEach, vi } from 'vitest';
import { closeRegistry, initRegistry } from '../../../../src/main/db/registry';
import { neutraliseProviderEnv } from '../../../../src/main/runs/kit/gateEnvNeutral';
import { createStandIn, STAND_IN_KEYS, type StandIn } from '../../../../src/main/runs/kit/standIn';
import { setModelTiers } from '../../../../src/main/services/ai/apiKey';
import { setPollIntervalForGates } from '../../../../src/main/services/ai/batchPolling';
import { AI_PROVIDERS, type AiProvider, type ModelTiers } from '../../../../src/shared/ai/constants';

export const TIERS: Record<AiProvider, ModelTiers> = {
  anthropic: { triage: 'claude-haiku-4-5', extraction: 'claude-sonnet-4-6', escalation: 'claude-opus-4-8' },
  google: { triage: 'gemini-2.5-flash-lite', extraction: 'gemini-2.5-flash', escalation: 'gemini-2.5-pro' },
  ollama: { triage: 'qwen2.5:3b', extraction: 'qwen2.5:7b', escalation: 'qwen3:8b' },
};

/** Gives every test of the file three providers with keys and models, all answered by one stand-in. */
export function standInProvidersForEachTest(): StandIn {
  const standIn = createStandIn();
  let restoreEnvironment: () => void;
  beforeEach(() => {
    standIn.reset();
    vi.stubGlobal('fetch', standIn.fetch);
    restoreEnvironment = neutraliseProviderEnv([
      { provider: 'anthropic', key: STAND_IN_KEYS.anthropic },
      { provider: 'google', key: STAND_IN_KEYS.google },
    ]);
    setPollIntervalForGates(1);
    initRegistry(':memory:');
    for (const provider of AI_PROVIDERS) setModelTiers(provider, TIERS[provider]);
  });
  afterEach(() => {
    closeRegistry();
    setPollIntervalForGates(null);
    restoreEnvironment();
    vi.unstubAllGlobals();
  });
  return standIn;
}
