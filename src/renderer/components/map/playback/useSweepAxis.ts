import { useState } from 'react';
import { DEFAULT_SWEEP_AXIS } from '../../../../shared/app/appearance';
import type { GlideBasis } from '../../../../shared/types/timeline/storyClock';
import { useRequest } from '../../../hooks/useRequest';

/** One setting for both maps. It is only a preference: playing goes on where it can't be read or kept. */
export function useSweepAxis(): [GlideBasis, (axis: GlideBasis) => void] {
  const storedAxis = useRequest(() => taleweft.appearance.get(), []).data?.sweepAxis;
  const [chosenAxis, setChosenAxis] = useState<GlideBasis>();
  function choose(sweepAxis: GlideBasis): void {
    setChosenAxis(sweepAxis);
    taleweft.appearance.set({ sweepAxis }).catch(() => {});
  }
  return [chosenAxis ?? storedAxis ?? DEFAULT_SWEEP_AXIS, choose];
}
