import { useEffect, useEffectEvent } from 'react';
import { create } from 'zustand';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import type { PullProgress } from '../../shared/types/ai/localModels';

const OLLAMA_MODELS_CHANGED = 'taleweft:ollama-models-changed';
const CANCELLED = 'Cancelled. Ollama keeps what it fetched; Download again to continue.';

export type Download =
  { state: 'running'; progress?: PullProgress } | { state: 'done' } | { state: 'idle'; message: string };

/** By model. Gigabytes outlast a visit to Settings, and the author who comes back can still watch and cancel. */
export const useModelDownloads = create<ReadonlyMap<string, Download>>(() => new Map());

const show = (model: string, download: Download): void =>
  useModelDownloads.setState((all) => new Map(all).set(model, download), true);

export async function startDownload(model: string): Promise<void> {
  if (useModelDownloads.getState().get(model)?.state === 'running') return;
  show(model, { state: 'running' });
  const stopListening = taleweft.on('ollama:pullProgress', (progress) => {
    if (progress.model === model) show(model, { state: 'running', progress });
  });
  const outcome = await taleweft.ollama
    .pull(model)
    .catch((problem) => ({ ok: false as const, cancelled: false, message: unwrapIpcMessage(problem) }));
  stopListening();
  if (!outcome.ok) return show(model, { state: 'idle', message: outcome.cancelled ? CANCELLED : outcome.message });
  show(model, { state: 'done' });
  window.dispatchEvent(new Event(OLLAMA_MODELS_CHANGED));
}

export const forgetEndedDownloads = (): void =>
  useModelDownloads.setState((all) => new Map([...all].filter(([, { state }]) => state === 'running')), true);

export function useDownloadLanded(listener: () => void): void {
  const onLanded = useEffectEvent(listener);
  useEffect(() => {
    const hear = () => onLanded();
    window.addEventListener(OLLAMA_MODELS_CHANGED, hear);
    return () => window.removeEventListener(OLLAMA_MODELS_CHANGED, hear);
  }, []);
}
