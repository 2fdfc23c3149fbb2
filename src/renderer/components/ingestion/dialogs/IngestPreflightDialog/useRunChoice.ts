import { useState } from 'react';
import type { AiProvider, ModelTiers } from '../../../../../shared/ai/constants';
import { unwrapIpcMessage } from '../../../../../shared/ai/runOutcome';
import { modelsNotListedNote, TIER_LABELS } from '../../../../../shared/ingestion/preflightWords';
import type { RunProviderRequest } from '../../../../../shared/types/ai/ai';

/** A provider and models for one run; Settings keeps what it has. */
export type RunChoice = RunProviderRequest;

interface ModelChooser {
  provider: AiProvider;
  listed: string[];
  note: string;
  saved: ModelTiers | null;
  picked: ModelTiers | null;
}

async function readModels(opened: ModelChooser): Promise<ModelChooser> {
  const { provider } = opened;
  try {
    const [list, { tiers }] = await Promise.all([taleweft.models.list(provider), taleweft.models.get(provider)]);
    const note = list.ok && list.models.length > 0 ? '' : modelsNotListedNote(list.detail);
    return { provider, listed: list.models, note, saved: tiers, picked: tiers };
  } catch (problem) {
    return { ...opened, note: modelsNotListedNote(unwrapIpcMessage(problem)) };
  }
}

/** Models that differ from the saved ones are a choice even when no provider was picked: they are the ones billed. */
function runChoiceOf(pickedProvider: AiProvider | null, chooser: ModelChooser | null): RunChoice | undefined {
  if (chooser?.picked) {
    const { provider, picked, saved } = chooser;
    const isChanged = TIER_LABELS.some(({ key }) => picked[key] !== saved?.[key]);
    if (pickedProvider || isChanged) return { provider, tiers: picked };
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
    const opened: ModelChooser = { provider, listed: [], note, saved: null, picked: null };
    setChooser(opened);
    const filled = await readModels(opened);
    // Another provider may have been picked meanwhile.
    setChooser((shown) => (shown === opened ? filled : shown));
  }

  function pickModel(tier: keyof ModelTiers, model: string): void {
    setChooser((shown) => (shown?.picked ? { ...shown, picked: { ...shown.picked, [tier]: model } } : shown));
  }

  const runChoice = runChoiceOf(pickedProvider, chooser);
  return { pickedProvider, chooser, runChoice, pickProvider, openModelChooser, pickModel };
}
