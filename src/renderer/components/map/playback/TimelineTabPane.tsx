import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { counted } from '../../../../shared/common/counted';
import { arrivalSentence } from '../../../../shared/map/movement/choreography';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { Button } from '../../shared/buttons/Button';
import { Fold } from '../../shared/layout/Fold';
import { Note } from '../../shared/status/Note';
import { TIMELINE_GESTURES, TimelineDrawing } from '../../timeline/drawing/TimelineDrawing';
import { TimelineLegend } from '../../timeline/drawing/TimelineLegend';
import { TimelineEventSearch } from '../../timeline/view/TimelineEventSearch';
import { type Choreography, useStage } from './useChoreography';

const BUTTONS_IN_VIEW =
  '**:data-form-buttons:sticky **:data-form-buttons:-bottom-3 **:data-form-buttons:bg-surface-raised **:data-form-buttons:py-2';
const NO_TRACKS: [] = [];
const NOBODY_MOVES =
  'Nobody moves yet. Movement is the join of who is where across story-time, so it needs both a derived map (this Globe) and a derived timeline (the Timeline page).';

/** The timeline beside a map, under what belongs to the scene at hand. It fills a parent that has a height. */
export function TimelineTabPane({
  c,
  onOpenMovers,
  emptyNote = NOBODY_MOVES,
  selectedLine,
  editor,
  onPickEvent,
  findings,
}: {
  c: Choreography;
  onOpenMovers?(): void;
  emptyNote?: ReactNode;
  selectedLine?: ReactNode;
  /** Only while something is open in it. */
  editor?: ReactNode;
  onPickEvent?(event: StoryEvent): void;
  findings?: { summary: string; body: ReactNode };
}) {
  const message = whyBlank(c, emptyNote);
  return (
    <div className="flex h-full min-h-0 flex-col gap-3 overflow-y-auto p-3 [container-type:size] *:shrink-0">
      {findings && <Findings {...findings} editorOpen={Boolean(editor)} />}
      {selectedLine}
      {/* In a low pane it reaches below the edge: its buttons alone would fill the share that it gets in a high one. */}
      {editor && (
        <div
          className={`max-h-[max(60%,14rem)] overflow-y-auto rounded-md border border-border bg-surface-raised p-3 ${BUTTONS_IN_VIEW}`}
        >
          {editor}
        </div>
      )}
      {onPickEvent && (
        <TimelineEventSearch events={c.events} onPick={onPickEvent} pickTitle="Move the scrub to this scene" />
      )}
      <ArrivalNote c={c} onOpenMovers={onOpenMovers} />
      {message && <Note role="status">{message}</Note>}
      <div className="relative min-h-48 grow">
        <TimelineAtPlayhead c={c} />
      </div>
      {c.ready && !c.isEmpty && (
        <TimelineLegend signs={['playhead', 'carried (not named; with its group)']}>
          <span>{counted(c.events.length, 'event')}</span>
          <span>{TIMELINE_GESTURES}</span>
        </TimelineLegend>
      )}
    </div>
  );
}

function whyBlank({ error, ready, isEmpty }: Choreography, emptyNote: ReactNode): ReactNode {
  if (error !== null) return `The timeline did not load: ${error}`;
  if (!ready) return 'Loading the timeline…';
  return isEmpty && emptyNote;
}

/** They leave the timeline in view, but for the time that a passage of the book is read in them. */
const FINDINGS_HEIGHT = 'max-h-[clamp(8rem,100cqh-18rem,45dvh)] has-[mark]:max-h-[45dvh]';

/** They make room whenever the editor opens. */
function Findings({ summary, body, editorOpen }: { summary: string; body: ReactNode; editorOpen: boolean }) {
  const [fold, setFold] = useState({ open: !editorOpen, editorOpen });
  if (fold.editorOpen !== editorOpen) setFold({ open: fold.open && !editorOpen, editorOpen });
  return (
    <Fold flush title={summary} heldBy={[fold.open, (open) => setFold({ open, editorOpen })]}>
      <div className={`overflow-y-auto ${editorOpen ? 'max-h-48' : FINDINGS_HEIGHT}`}>{body}</div>
    </Fold>
  );
}

function ArrivalNote({ c, onOpenMovers }: { c: Choreography; onOpenMovers?(): void }) {
  const moversDrawn = useStage(c, ({ movers }) => (c.arrivalTarget ? movers.length : 0));
  if (!c.arrivalTarget || !c.ready) return null;
  const { arrival, sceneName } = c.arrivalTarget;
  const lacksPlaces = arrival.reason === 'onSpine' && moversDrawn === 0 && c.unplaceable > 0;
  return (
    <Note tone="plain">
      {arrivalSentence(arrival, sceneName, moversDrawn)}
      {lacksPlaces && onOpenMovers && (
        <>
          {` ${counted(c.unplaceable, 'presence')} in this book cannot be drawn — `}
          <Button tone="link" onClick={onOpenMovers}>
            open the Movers tab
          </Button>{' '}
          to give them places.
        </>
      )}
    </Note>
  );
}

function TimelineAtPlayhead({ c }: { c: Choreography }) {
  const seqIndex = useStore(c.playhead, (state) => state.seqIndex);
  return (
    <TimelineDrawing
      events={c.events}
      tracks={c.timeline?.tracks ?? NO_TRACKS}
      layout={c.timelineLayout}
      playhead={seqIndex}
    />
  );
}
