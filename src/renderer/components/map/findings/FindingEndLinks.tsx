import { use, useState } from 'react';
import {
  canMarkNamedOnly,
  type FindingEnd,
  type FindingWithEnds,
  findingEnds,
  findingEndTitle,
} from '../../../../shared/audits/findingEnds';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';
import { ScenePassageReader } from './ScenePassageReader';
import { FindingEndActionsContext } from './useNamedOnly';
import { useRuling } from './useRuling';

/** The way from a movement finding back to its two scenes. */
export function FindingEndLinks({
  finding,
  events,
  onOpenEnd,
}: {
  finding: FindingWithEnds;
  events: readonly StoryEvent[];
  onOpenEnd?(end: FindingEnd): void;
}) {
  const actions = use(FindingEndActionsContext);
  const ruling = useRuling(actions?.markNamedOnly);
  const [reading, setReading] = useState<FindingEnd['end'] | null>(null);
  if (!onOpenEnd) return null;
  const mover = finding.entityRef;

  const drawEnd = (end: FindingEnd) => {
    if (end.action === 'missing') return <Note key={end.end}>{findingEndTitle(end, mover)}</Note>;
    const isRead = reading === end.end;
    return (
      <div key={end.end} className="space-y-0.5 text-sm">
        <Button tone="link" className="wrap-anywhere" hint={findingEndTitle(end, mover)} onClick={() => onOpenEnd(end)}>
          {`scene ${end.scene} · ${end.title} — ${end.action === 'edit' ? 'your stop' : 'add yours'}`}
        </Button>
        <div className="flex flex-wrap">
          <Button
            small
            tone="quiet"
            aria-expanded={isRead}
            hint="Read this scene in the book, with the text before and after it"
            onClick={() => setReading(isRead ? null : end.end)}
          >
            {isRead ? 'Close the text' : 'Check the text'}
          </Button>
          {actions && canMarkNamedOnly(end, events, mover) && (
            <Button
              small
              tone="quiet"
              disabled={ruling.busy}
              hint={`The scene only talks about ${mover}: they get no stop in it on either map. You can take that back under “Named only”.`}
              onClick={() => void ruling.run(end.eventId, mover)}
            >
              {`${mover} is only named here`}
            </Button>
          )}
        </div>
        {isRead && <ScenePassageReader eventId={end.eventId} scene={end.scene} moverRef={mover} />}
      </div>
    );
  };

  return (
    <div className="space-y-1 border-t border-border pt-2">
      <p className="text-xs tracking-wide text-muted uppercase">Open a stop</p>
      {findingEnds(finding, events).map(drawEnd)}
      {ruling.failure && (
        <Note role="alert" tone="warning">
          {ruling.failure}
        </Note>
      )}
    </div>
  );
}
