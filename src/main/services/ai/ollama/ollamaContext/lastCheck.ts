import { AI_PROVIDER_LABELS, providerNeedsApiKey } from '../../../../../shared/ai/constants';
import type { BookContext, IngestProviderResolution, RunConsent } from '../../../../../shared/types/ai/ai';
import { ingestChoiceRefusal, requireApiKey, resolveModelTiers, unchosenNotice, unlockKeyOf } from '../../apiKey';
import { checkModelLinks, listModelsForCheck } from '../../modelLinks';
import { extractionContextFloor } from './extractionFloor';
import { listModelSizes, probeModelContext } from './probes';
import { contextVerdict, missingModelsMessage } from './verdicts';

function refuse(sentence: string | null): void {
  if (sentence) throw new Error(sentence);
}

/** The last check before a run: throws the first reason why it can't start. Nothing is generated or billed. */
export async function assertProviderCanRun(
  resolution: IngestProviderResolution,
  book?: BookContext | null,
  consent?: RunConsent | null,
): Promise<void> {
  refuse(unchosenNotice(resolution));
  if (!resolution.fallbackUsable || !consent?.accepted) refuse(ingestChoiceRefusal(resolution));

  const { provider, chosenForRun } = resolution;
  // The models that the run will be handed, which need not be the stored ones.
  const tiers = chosenForRun?.tiers ?? resolveModelTiers(provider);
  if (providerNeedsApiKey(provider)) {
    await unlockKeyOf(provider);
    requireApiKey(provider);
    const listing = tiers && (await listModelsForCheck(provider));
    if (tiers && listing) refuse(checkModelLinks(provider, tiers, listing, { mentionNewer: false }).message);
    return;
  }
  if (!tiers) {
    throw new Error(
      `${AI_PROVIDER_LABELS[provider]} has no models chosen yet. Open Settings and pick one for each job — it is free and spends nothing.`,
    );
  }
  const installed = await listModelSizes();
  if (!installed.error) refuse(missingModelsMessage(installed.sizes.keys(), tiers));
  const fit = contextVerdict(await probeModelContext(tiers.extraction), extractionContextFloor(book));
  if (fit.verdict !== 'ok') refuse(fit.message);
}
