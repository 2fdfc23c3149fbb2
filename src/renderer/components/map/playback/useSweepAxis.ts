import { useState } from 'react';
import { DEFAULT_SWEEP_AXIS } from '../../../../shared/app/appearance';
import type { GlideBasis } from '../../../../shared/types/timeline/storyClock';
import { useRequest } from '../../../hooks/useRequest';

/** One setting for both maps. It is only a preference: playing goes on where it can't be read or kept. */
export function useSweepAxis(): [GlideBasis, (axis: GlideBasis) => void] {
  const stored = useRequest(() => taleweft.appearance.get(), []).data?.sweepAxis;
  const [chosen, setChosen] = useState<GlideBasis>();
  function choose(sweepAxis: GlideBasis): void {
    setChosen(sweepAxis);
    taleweft.appearance.set({ sweepAxis }).catch(() => {});
  }
  return [chosen ?? stored ?? DEFAULT_SWEEP_AXIS, choose];
}
