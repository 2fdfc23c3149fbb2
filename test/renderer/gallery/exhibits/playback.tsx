/*
 * Runs story playback and mover editing together with no map drawn. The assembled movement feeds
 * the choreography, the mover editor is built on top of that, and the bar, the list and the
 * timeline pane all work through these two objects. Buttons call the editor's handlers with fixed
 * keys and place ids.
 */
import { useEffect, useRef, useState } from 'react';
import { MemoryRouter } from 'react-router';
import { MoverEditorBlock } from '../../../../src/renderer/components/map/movers/MoverEditorBlock';
import { MoverSelectedBlock } from '../../../../src/renderer/components/map/movers/MoverSelectedBlock';
import { OpenMoverList } from '../../../../src/renderer/components/map/movers/OpenMoverList';
import { useMoverEditor } from '../../../../src/renderer/components/map/movers/useMoverEditor';
import { StoryPlaybackBar } from '../../../../src/renderer/components/map/playback/StoryPlaybackBar';
import { TimelineTabPane } from '../../../../src/renderer/components/map/playback/TimelineTabPane';
import { useGlobeChoreography } from '../../../../src/renderer/components/map/playback/useGlobeChoreography';
import { useArmed } from '../../../../src/renderer/components/map/useArmed';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import type { AssembledMovement } from '../../../../src/shared/types/map/movement';

/** A map page without its map: buttons stand in for the gestures. */
function MapPage() {
  const [movement, setMovement] = useState<AssembledMovement | null>(null);
  // Runs once per mount. The void keeps the promise from being returned, since React takes an
  // effect's return value for a cleanup function. If assembling fails, movement stays null.
  useEffect(() => void taleweft.movement.assemble().then(setMovement, () => undefined), []);
  // The scene comes from the browser's address, not from the memory router, and is null when the
  // address names none.
  const c = useGlobeChoreography({ movement, arrivingAt: new URLSearchParams(location.search).get('scene') });
  const { armed, arm, disarm } = useArmed<{ kind: 'move'; moverKey: string }>();
  const ed = useMoverEditor({
    c,
    nameOfPlace: (placeId) => placeId,
    // Resolves only when both the movement and the timeline have been read again. Unlike the first
    // load, a failure here reaches the caller.
    reread: () => Promise.all([taleweft.movement.assemble().then(setMovement), c.reloadTimeline()]),
    // The timeline pane is always on screen here, so there is no tab to open.
    openTimelineTab: () => undefined,
    moveArmed: armed?.moverKey ?? null,
    // A mover key arms the move, and null disarms it, so the editor sees one nullable key in place
    // of the armed object.
    setMoveArmed: (moverKey) => (moverKey ? arm({ kind: 'move', moverKey }) : disarm('move')),
  });
  // A ref counts without causing another render. It is raised before it is written out, so the
  // first render reads 1.
  const renders = useRef(0);
  return (
    <div className="flex h-full">
      <div className="flex min-w-0 grow flex-col">
        <div className="grow space-y-3 p-4">
          <h1 data-renders={++renders.current}>A story that plays</h1>
          <Toolbar>
            <Button onClick={() => ed.onMoverStackClick(['character:Ann', 'character:Bo'])}>Click the stack</Button>
            <Button onClick={() => ed.handleMoverDrop('character:Ann', ['Tor', 'Weir'])}>Drop Ann</Button>
            <Button onClick={() => ed.onGlyphClick('Harbour')}>Click the carrier</Button>
          </Toolbar>
          <OpenMoverList ed={ed} />
        </div>
        <StoryPlaybackBar c={c} />
      </div>
      <div className="w-144 max-w-1/2 shrink-0 border-l border-border bg-surface">
        <TimelineTabPane
          c={c}
          findings={{ summary: 'Movement findings', body: 'Nothing to fix.' }}
          selectedLine={<MoverSelectedBlock ed={ed} />}
          editor={ed.editorOpen && <MoverEditorBlock ed={ed} />}
          onPickEvent={({ id }) => c.scrubToEvent(id)}
        />
      </div>
    </div>
  );
}

export const Exhibit = () => (
  <MemoryRouter>
    <MapPage />
  </MemoryRouter>
);
