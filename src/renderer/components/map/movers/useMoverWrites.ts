import { useRef } from 'react';
import { useEventWrites } from '../../timeline/events/useEventWrites';
import { useWriteRunner, type WriteJob } from '../../timeline/events/useWriteRunner';

/** The event writes of a map, one at a time and each followed by a reading of the map. */
export function useMoverWrites(reread: () => Promise<unknown>) {
  const whenStored = useRef<() => void>(undefined);
  const runner = useWriteRunner({ onWritten: () => whenStored.current?.(), reread });
  // The writes are taken as jobs, so that what has to come before one is part of the same busy stretch.
  const jobs = useEventWrites((job) => job);

  const runMoverWrite = (job: WriteJob, onStored?: () => void): Promise<boolean> =>
    runner.run(() => {
      whenStored.current = onStored;
      return job();
    });

  function undo(): void {
    const job = jobs.handleUndo();
    if (job) void runMoverWrite(job);
  }

  return { jobs, runMoverWrite, undo, busy: runner.busy, failure: runner.failure, setFailure: runner.setFailure };
}
