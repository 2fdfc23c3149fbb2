/*
 * Lists the named-only marks in a fold, each with a button that reverses it through markPresent.
 * One useRuling serves the whole list, so a ruling in progress disables the button on every row,
 * and its failure is shown once below them. A mark with a null eventId gets no button, as there is
 * no event to rule on. Row keys are JSON pairs of scene and mover, so two different pairs can't
 * run together into one key.
 */
import { findScene } from '../../../../shared/audits/findingEnds';
import type { NamedOnlyMark, StoryEvent } from '../../../../shared/types/timeline/timeline';
import { Button } from '../../shared/buttons/Button';
import { Fold } from '../../shared/layout/Fold';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';
import type { NamedOnly } from './useNamedOnly';
import { useRuling } from './useRuling';

function markLine({ entityRef, eventId, sceneName }: NamedOnlyMark, events: readonly StoryEvent[]): string {
  // A mark can outlast its place on the Timeline, so its own sceneName is the fallback. For "Ann"
  // in scene 4 this gives "Ann · scene 4 · The Ford", or "Ann · a scene not on the Timeline · The
  // Ford" without a match.
  const match = findScene(events, eventId);
  const where = match ? `scene ${match.scene} · ${match.event.title}` : `a scene not on the Timeline · ${sceneName}`;
  return `${entityRef} · ${where}`;
}

/** The rulings that a character is only named in a scene, each with its way back. */
export function NamedOnlyDrawer({ namedOnly, events }: { namedOnly: NamedOnly; events: readonly StoryEvent[] }) {
  // Has to stay above the early return: React needs the same hooks on each render, and the marks
  // can go from some to none.
  const ruling = useRuling(namedOnly.markPresent);
  if (namedOnly.marks.length === 0) return null;
  return (
    <div className="text-sm">
      <Fold
        flush
        title={`Named only (${namedOnly.marks.length})`}
        hint="Movers you said are only named in a scene: they get no stop there"
      >
        <VirtualList
          label="Named only"
          height="tall"
          rows={namedOnly.marks}
          rowKey={({ sceneName, entityRef }) => JSON.stringify([sceneName, entityRef])}
          renderRow={(mark) => <p className="wrap-anywhere">{markLine(mark, events)}</p>}
          actions={({ eventId, entityRef }) =>
            eventId !== null && (
              <Button
                small
                disabled={ruling.busy}
                hint={`${entityRef} is in this scene after all: the stop, and any finding, come back on both maps`}
                onClick={() => void ruling.run(eventId, entityRef)}
              >
                Here after all
              </Button>
            )
          }
        />
        {ruling.failure && (
          <Note role="alert" tone="warning">
            {ruling.failure}
          </Note>
        )}
      </Fold>
    </div>
  );
}
