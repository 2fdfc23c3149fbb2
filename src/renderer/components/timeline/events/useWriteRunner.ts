import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { type Action, useAction } from '../../../hooks/useAction';

/** One write to the timeline. It answers the id of the event that is selected afterwards, or null for none. */
export type WriteJob = () => Promise<string | null>;

/** A job throws it when its write is stored, and only a reading after it failed. */
export class ReadAfterWriteError extends Error {
  readonly eventId: string | null;

  constructor(eventId: string | null, cause: unknown) {
    super(`The change was saved, but could not be read back: ${unwrapIpcMessage(cause)}`, { cause });
    this.eventId = eventId;
  }
}

/**
 * Runs one write at a time and then reads the page's data again; it is busy until both are done. The form closes as
 * soon as the write has answered: left open by a failed reading, it would make the same scene again at the next press.
 */
export function useWriteRunner({
  onWritten,
  reread,
  wording,
}: {
  /** Closes the form. */
  onWritten(eventId: string | null): void;
  reread(eventId: string | null): Promise<unknown>;
  /** Makes the page's own sentence of a failure. */
  wording?(sentence: string): string;
}): Action<[job: WriteJob]> {
  return useAction(async (job: WriteJob) => {
    let unread: ReadAfterWriteError | undefined;
    const eventId = await job().catch((problem: unknown) => {
      if (!(problem instanceof ReadAfterWriteError)) throw problem;
      unread = problem;
      return problem.eventId;
    });
    onWritten(eventId);
    await reread(eventId).catch((problem: unknown) => {
      unread = new ReadAfterWriteError(eventId, problem);
    });
    if (unread) throw unread;
  }, wording);
}
