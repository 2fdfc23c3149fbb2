import { type AiProvider, providerNeedsApiKey } from '../../../shared/ai/constants';
import type { BatchAccessProbe, BookContext, ModelsCheck } from '../../../shared/types/ai/ai';
import type { ModelContextAnswer, ModelList } from '../../../shared/types/ipc/ai';
import { assertProvider, requireApiKey, resolveModelTiers, unlockKeyOf } from './apiKey';
import { testApiKey } from './connectionTest';
import { probeGeminiBatchAccess } from './gemini/batchAccessProbe';
import { checkModelLinks, firstRunSuggestion, listModelsForCheck } from './modelLinks';
import { recordListing } from './modelRoster';
import { contextVerdict, extractionContextFloor, probeModelContext } from './ollama/ollamaContext';

/** What the model picker asks of a provider. None of it sends the author's text. */

export async function listModels(provider: AiProvider): Promise<ModelList> {
  const { ok, detail, models = [], listed } = await testApiKey(provider);
  recordListing(provider, listed);
  return { ok, detail, models };
}

export async function checkChosenModels(provider: AiProvider): Promise<ModelsCheck> {
  assertProvider(provider);
  const list = await listModelsForCheck(provider);
  if (!list) return { readable: false, check: null, suggestion: null };
  recordListing(provider, list);
  const tiers = resolveModelTiers(provider);
  return {
    readable: true,
    check: tiers && checkModelLinks(provider, tiers, list),
    suggestion: tiers ? null : firstRunSuggestion(provider, list),
  };
}

export async function probeBatchAccess(provider: AiProvider): Promise<BatchAccessProbe> {
  assertProvider(provider);
  if (provider !== 'google') throw new Error('Batch access can only be probed for Gemini right now.');
  await unlockKeyOf(provider);
  const key = requireApiKey(provider);
  const tiers = resolveModelTiers(provider);
  if (!tiers) throw new Error('Choose models for this provider first.');
  return probeGeminiBatchAccess(key, tiers.triage);
}

export async function checkModelContext(
  provider: AiProvider,
  model: string,
  book?: BookContext,
): Promise<ModelContextAnswer> {
  assertProvider(provider);
  if (providerNeedsApiKey(provider)) {
    throw new Error('Only a local provider has a context window we can read from this computer.');
  }
  const probe = await probeModelContext(model);
  const { verdict, ceiling, floor, message } = contextVerdict(probe, extractionContextFloor(book));
  return { verdict, ceiling, floor, message, capabilities: probe.capabilities };
}
