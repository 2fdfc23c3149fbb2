import { useEffect, useEffectEvent, useState } from 'react';
import { unwrapIpcMessage } from '../../../shared/ai/runOutcome';
import type { MapFrame } from '../../../shared/types/map/map';
import { useFrameMemory } from '../../components/map/useFrameMemory';
import { useAddressKeys } from '../../hooks/useAddressKeys';

/** The frames of the series, which of them is open, and the page's error line, which each opening empties. */
export function useOpenFrame() {
  const memory = useFrameMemory();
  const { keys, replaceKeys } = useAddressKeys();
  const frameId = keys.get('frame');
  const [frames, setFrames] = useState<MapFrame[] | null>(null);
  const [failure, setFailure] = useState<{ frameId: string | null; sentence: string } | null>(null);
  const setError = (sentence: string | null): void => setFailure(sentence === null ? null : { frameId, sentence });
  const showFailure = (problem: unknown): void => setError(unwrapIpcMessage(problem));

  async function loadFrames(): Promise<MapFrame[]> {
    const list = await taleweft.frame.list();
    setFrames(list);
    return list;
  }

  const chooseAmong = useEffectEvent((list: MapFrame[]) => {
    const chosen = memory.lastAmong(list);
    if (frameId === null && chosen) replaceKeys({ ...Object.fromEntries(keys), frame: chosen.id });
  });
  // The list is read anew before it is chosen from: the address also loses its frame at a switch of series.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each frame
  useEffect(() => {
    setError(null);
    loadFrames().then(chooseAmong, showFailure);
  }, [frameId]);

  return {
    frames,
    frameId,
    // What was still being read of a frame may fail just after it was left, above all at a switch of series.
    error: failure?.frameId === frameId ? failure.sentence : null,
    setError,
    showFailure,
    loadFrames,
    openFrame(id: string): void {
      memory.remember(id);
      replaceKeys({ frame: id });
    },
    closeFrame(): void {
      memory.forget();
      replaceKeys({});
    },
  };
}

export type OpenFrame = ReturnType<typeof useOpenFrame>;
