import { useState } from 'react';
import type { AiProvider, ModelTiers } from '../../../../../shared/ai/constants';
import { unwrapIpcMessage } from '../../../../../shared/ai/runOutcome';
import { modelsNotListedNote, TIER_LABELS } from '../../../../../shared/ingestion/preflightWords';
import type { RunProviderRequest } from '../../../../../shared/types/ai/ai';

/** A provider and models for one run; Settings keeps what it has. */
export type RunChoice = RunProviderRequest;

interface ModelChooser {
  provider: AiProvider;
  models: string[];
  note: string;
  savedTiers: ModelTiers | null;
  tiers: ModelTiers | null;
}

async function readModels(chooser: ModelChooser): Promise<ModelChooser> {
  const { provider } = chooser;
  try {
    const [list, { tiers }] = await Promise.all([taleweft.models.list(provider), taleweft.models.get(provider)]);
    const note = list.ok && list.models.length > 0 ? '' : modelsNotListedNote(list.detail);
    return { provider, models: list.models, note, savedTiers: tiers, tiers };
  } catch (problem) {
    return { ...chooser, note: modelsNotListedNote(unwrapIpcMessage(problem)) };
  }
}

/** Models that differ from the saved ones are a choice even when no provider was picked: they are the ones billed. */
function runChoiceOf(pickedProvider: AiProvider | null, chooser: ModelChooser | null): RunChoice | undefined {
  if (chooser?.tiers) {
    const { provider, tiers, savedTiers } = chooser;
    const isChanged = TIER_LABELS.some(({ key }) => tiers[key] !== savedTiers?.[key]);
    if (pickedProvider || isChanged) return { provider, tiers };
  }
  return pickedProvider ? { provider: pickedProvider } : undefined;
}

export function useRunChoice() {
  const [pickedProvider, setPickedProvider] = useState<AiProvider | null>(null);
  const [chooser, setChooser] = useState<ModelChooser | null>(null);

  function pickProvider(provider: AiProvider | null): void {
    setPickedProvider(provider);
    setChooser(null);
  }

  async function openModelChooser(provider: AiProvider): Promise<void> {
    const note = 'Loading the models this provider will accept…';
    const opened: ModelChooser = { provider, models: [], note, savedTiers: null, tiers: null };
    setChooser(opened);
    const filled = await readModels(opened);
    // Another provider may have been picked meanwhile.
    setChooser((shown) => (shown === opened ? filled : shown));
  }

  function pickModel(tier: keyof ModelTiers, model: string): void {
    setChooser((shown) => (shown?.tiers ? { ...shown, tiers: { ...shown.tiers, [tier]: model } } : shown));
  }

  const runChoice = runChoiceOf(pickedProvider, chooser);
  return { pickedProvider, chooser, runChoice, pickProvider, openModelChooser, pickModel };
}
