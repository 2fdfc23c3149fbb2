import { useState } from 'react';
import { mintMessage, mintUndoMessage } from '../../../../shared/timeline/convergenceWords';
import type { TimelineDeriveSummary } from '../../../../shared/types/timeline/storyClock';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { useAction } from '../../../hooks/useAction';
import { useEventWrites } from '../events/useEventWrites';
import { useWriteRunner, type WriteJob } from '../events/useWriteRunner';
import type { TimelineStore } from './useTimelineData';
import type { TimelineSelection } from './useTimelineSelection';

function hasMoved(eventsBefore: readonly StoryEvent[], eventsAfter: readonly StoryEvent[]): boolean {
  const positions = new Map(eventsAfter.map(({ id, seqIndex }) => [id, seqIndex]));
  return eventsBefore.some(({ id, seqIndex }) => (positions.get(id) ?? seqIndex) !== seqIndex);
}

export type TimelineWrites = ReturnType<typeof useTimelineWrites>;

/** The writes after which the page reads again. Each begins by clearing the failure of whichever came before. */
export function useTimelineWrites(store: TimelineStore, selection: TimelineSelection) {
  const [notice, setNotice] = useState<{ title: string; message: string } | null>(null);
  const [lastDerive, setLastDerive] = useState<TimelineDeriveSummary | null>(null);

  const onWritten = selection.closeEditorOn;
  const eventRunner = useWriteRunner({ onWritten, reread: store.reloadAfterWrite });
  // A convergence makes and removes records of the bible too.
  const mintRunner = useWriteRunner({ onWritten, reread: store.reloadAll });
  const deriving = useAction(async () => {
    setLastDerive(await taleweft.timeline.derive());
    const { events } = await store.reloadAll();
    if (hasMoved(store.data?.events ?? [], events)) eventWrites.forgetUndo();
  });
  const resetting = useAction(async () => {
    await taleweft.timeline.resetLayout();
    await store.reloadAll();
  });

  const canFail = [store, eventRunner, mintRunner, deriving, resetting];
  function afresh<Result>(start: () => Result): Result {
    for (const { setFailure } of canFail) setFailure(null);
    return start();
  }
  const runWrite = (job: WriteJob) => afresh(() => eventRunner.run(job));
  const eventWrites = useEventWrites(runWrite);
  const runMint = (job: WriteJob) => afresh(() => mintRunner.run(job));

  /** A chosen reality would hide the new one as soon as it is made. */
  function showBeside(sourceId: string, eventId: string): void {
    store.placeBeside(sourceId, eventId);
    selection.showAllRealitiesOf(sourceId);
  }

  return {
    ...eventWrites,
    writing: eventRunner.busy || mintRunner.busy,
    deriving: deriving.busy,
    resetting: resetting.busy,
    failure: canFail.find(({ failure }) => failure !== null)?.failure ?? null,
    lastDerive,
    notice,
    closeNotice: () => setNotice(null),

    derive: () => selection.select(null, () => void afresh(deriving.run)),
    resetArrangement: () => selection.select(null, () => void afresh(resetting.run)),

    createVariant: (sourceId: string, variantLabel: string) =>
      runWrite(async () => {
        const { id } = await taleweft.timeline.createVariant(sourceId, { variantLabel });
        showBeside(sourceId, id);
        return id;
      }),
    unlinkVariant: (eventId: string, variantId: string) =>
      runWrite(async () => {
        await taleweft.timeline.unlinkVariant(eventId, variantId);
        return eventId;
      }),
    mintConvergence: (eventId: string) =>
      runMint(async () => {
        const report = await taleweft.mint.meeting(eventId);
        showBeside(eventId, report.variantEventId);
        setNotice({ title: 'The universe fractured', message: mintMessage(report) });
        return eventId;
      }),
    undoMint: (mintId: string) =>
      runMint(async () => {
        const report = await taleweft.mint.undo(mintId);
        const message = mintUndoMessage(report);
        if (message) setNotice({ title: 'Convergence undone', message });
        return report.sourceEventId;
      }),
  };
}
