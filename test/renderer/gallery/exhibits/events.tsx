import { useMemo, useState } from 'react';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { UndoButton } from '../../../../src/renderer/components/shared/buttons/UndoButton';
import { Failure } from '../../../../src/renderer/components/shared/status/Failure';
import { EventEditor } from '../../../../src/renderer/components/timeline/events/EventEditor';
import { useEventWrites } from '../../../../src/renderer/components/timeline/events/useEventWrites';
import { useWriteRunner } from '../../../../src/renderer/components/timeline/events/useWriteRunner';
import { useRequest } from '../../../../src/renderer/hooks/useRequest';
import { sceneOptionsOf } from '../../../../src/shared/timeline/storyEvents';

const NO_NAMES = { character: [], location: [], item: [] };

/** Stands in for a side column: the event editor with its writes, beside a playhead that a button moves. */
export function Exhibit() {
  const timeline = useRequest(() => taleweft.timeline.assemble(), []);
  const options = useRequest(() => taleweft.timeline.participantOptions(), []).data ?? NO_NAMES;
  const [mode, setMode] = useState<'create' | 'edit' | null>('create');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [playhead, setPlayhead] = useState(10);
  const runner = useWriteRunner({
    onWritten(eventId) {
      setMode(null);
      setSelectedId(eventId);
    },
    reread: async () => timeline.reload(),
  });
  const writes = useEventWrites(runner.run);
  const events = timeline.data?.events;
  const scenes = useMemo(() => sceneOptionsOf(events ?? []), [events]);
  const selected = events?.find(({ id }) => id === selectedId);
  return (
    <div className="w-80 space-y-3 bg-surface p-3">
      <h1>Events</h1>
      <Button onClick={() => setPlayhead(playhead + 10)}>Play on</Button>
      {writes.undoText && <UndoButton words={writes.undoText} onClick={() => writes.handleUndo()} />}
      {selected && !timeline.loading && <Button onClick={() => setMode('edit')}>Edit</Button>}
      <Failure sentence={runner.failure} />
      {mode && (
        <EventEditor
          {...{ mode, options, scenes }}
          event={selected}
          seqIndexHint={playhead}
          busy={runner.busy}
          onCreate={writes.handleCreate}
          onUpdate={writes.handleUpdate}
          onCancel={() => setMode(null)}
        />
      )}
    </div>
  );
}
