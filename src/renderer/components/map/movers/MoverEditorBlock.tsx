/*
 * Renders what the editor's slot calls for: nothing, a choice between places, or the event form.
 * Choosing a place hands its name and the mover's key to `proceedMoverDrop`; cancelling in either
 * view closes the editor.
 */
import { useEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { moverMember } from '../../../../shared/map/movement/moverKeys';
import type { EventDraft } from '../../../../shared/timeline/eventForm';
import { sceneOptionsOf } from '../../../../shared/timeline/storyEvents';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { scrollBehaviour } from '../../../appearance';
import { EventEditor } from '../../timeline/events/EventEditor';
import { DropChooser } from './DropChooser';
import type { MoverEditor } from './useMoverEditor';

/** The event editor, or the question about a drop that comes before it. */
export function MoverEditorBlock({ ed }: { ed: MoverEditor }) {
  const { slot } = ed;
  const block = useRef<HTMLDivElement>(null);
  // Runs after the block is in the page, once for each new slot object. With `nearest`, a block
  // already in view stays where it is.
  useEffect(() => {
    if (slot) block.current?.scrollIntoView({ block: 'nearest', behavior: scrollBehaviour() });
  }, [slot]);
  // Stands below the hooks, because React needs them to run in the same order on every render.
  if (!slot) return null;
  // The chooser's key is the slot's content: a different drop starts with an empty search, while
  // an equal slot in a new object keeps what was typed.
  return (
    <div ref={block} className="scroll-m-3">
      {slot.mode === 'choose' ? (
        <DropChooser
          key={JSON.stringify(slot)}
          entityRef={moverMember(slot.key).entityRef}
          placeNames={slot.placeNames}
          onChoose={(placeName) => ed.proceedMoverDrop(slot.key, placeName)}
          onCancel={ed.closeEditor}
        />
      ) : (
        <EditorForm ed={ed} event={slot.mode === 'edit' ? slot.event : null} draft={slot.draft} />
      )}
    </div>
  );
}

function EditorForm({ ed, event, draft }: { ed: MoverEditor; event: StoryEvent | null; draft: EventDraft | null }) {
  const { events, playhead } = ed.c;
  // Subscribes to the resting position alone, so other changes in the playhead do not render the
  // form again.
  const seqIndex = useStore(playhead, ({ restedAt }) => restedAt);
  const scenes = useMemo(() => sceneOptionsOf(events), [events]);
  // Without an event the form creates one. The scene hint is undefined when no scene has exactly
  // the playhead's index.
  return (
    <EventEditor
      mode={event ? 'edit' : 'create'}
      event={event}
      options={ed.participantOptions}
      scenes={scenes}
      sceneHint={scenes.find((scene) => scene.seqIndex === seqIndex)?.ref}
      draftHint={draft}
      seqIndexHint={seqIndex}
      busy={ed.moverWriting}
      onCreate={ed.saveMoverCreate}
      onUpdate={ed.saveMoverUpdate}
      onCancel={ed.closeEditor}
    />
  );
}
