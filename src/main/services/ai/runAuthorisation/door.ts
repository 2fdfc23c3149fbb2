import { type AiProvider, type ModelTiers, providerNeedsApiKey } from '../../../../shared/ai/constants';
import type { RunAsks, RunAuthorisation, RunAuthorisationInput } from '../../../../shared/types/ai/ai';
import { modelTiers, resolveIngestProviderDetailed } from '../apiKey';
import { assertProviderCanRun, coTenancyWarning, coTenants, probeResidentModels } from '../ollama/ollamaContext';
import { spendQuestion } from './spendQuestion';

const CANCELLED: RunAuthorisation = { ok: false, cancelled: true };

/**
 * Every run passes here before any of the author's text leaves. The questions come in one order: who does the work,
 * who pays, and whether the machine is free. A no is an answer; what can't run is thrown as a sentence.
 */
export async function authoriseRun(input: RunAuthorisationInput, asks: RunAsks): Promise<RunAuthorisation> {
  const resolution = resolveIngestProviderDetailed(input.run);
  const { provider, chosenForRun } = resolution;
  // No answer could open these, so no question is put: the check throws.
  if (!resolution.chosen || !resolution.fallbackUsable) await assertProviderCanRun(resolution, input.book);

  const consent = await asks.askOverride(resolution);
  if (consent?.accepted === false) {
    await assertProviderCanRun(resolution, input.book, consent);
    return CANCELLED;
  }
  const question = spendQuestion(provider, input.spend, { isChosenForRun: Boolean(chosenForRun) });
  if (question !== null && !(await asks.askSpend(question, input.spend))) return CANCELLED;
  if ((await asks.askCoTenancy(provider, chosenForRun?.tiers))?.accepted === false) return CANCELLED;

  await assertProviderCanRun(resolution, input.book, consent);
  return { ok: true, resolution, provider, tiers: chosenForRun?.tiers ?? modelTiers(provider), consent };
}

/** The warning that the local server holds models other than the run's own; null when it doesn't. */
export async function coTenancyQuestion(provider: AiProvider, tiersOfRun?: ModelTiers): Promise<string | null> {
  if (providerNeedsApiKey(provider)) return null;
  const ownModels = Object.values(tiersOfRun ?? modelTiers(provider));
  return coTenancyWarning(coTenants(await probeResidentModels(), ownModels));
}
