import { useEffect, useEffectEvent, useState } from 'react';
import { useSeriesStore } from '../stores/seriesStore';

/** By kind and series, until the author has been told: a model takes minutes, and she leaves the page meanwhile. */
const untold = new Map<string, Promise<unknown>>();

/**
 * A run that goes on while the author is elsewhere. `tell` hears how it ended, also where it was begun at an earlier visit
 * to the page. While one is under way, `begin` does nothing.
 */
export function useRunAcrossVisits<Outcome>(kind: string, tell: (outcome: Outcome) => Promise<void> | void) {
  const seriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id);
  const key = `${kind} ${seriesId}`;
  const [running, setRunning] = useState(() => untold.get(key) as Promise<Outcome> | undefined);

  const finish = useEffectEvent(async (outcome: Outcome) => {
    untold.delete(key);
    await tell(outcome);
    setRunning(undefined);
  });
  useEffect(() => {
    let isShown = true;
    void running?.then((outcome) => (isShown ? finish(outcome) : undefined));
    return () => {
      isShown = false;
    };
  }, [running]);

  return {
    isRunning: running !== undefined,
    /** `run` never fails: a failure is an outcome too. */
    begin(run: () => Promise<Outcome>): void {
      if (untold.has(key)) return;
      const outcome = run();
      untold.set(key, outcome);
      setRunning(outcome);
    },
  };
}
