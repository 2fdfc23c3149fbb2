import {
  STORY_KIND_WORDS,
  STORY_KINDS_TO_PLAN,
  type StoryElementKind,
  type StoryReadinessReport,
} from '../../../shared/records/storyReadiness';
import { Button } from '../shared/buttons/Button';
import { Section } from '../shared/layout/Section';
import { Toolbar } from '../shared/layout/Toolbar';
import { Note } from '../shared/status/Note';

type CreatedHere = Exclude<StoryElementKind, 'event'>;

const addLabel = (kind: CreatedHere): string => `+ Add ${STORY_KIND_WORDS[kind].one.replace(/^an? /, '')}`;

/** What the bible holds to plan a chapter from, and what is still missing. */
export function StoryReadiness({
  readiness: { have, ready, missing },
  onCreate,
  onOpenTimeline,
  onStartPlanning,
  onOpenBrief,
}: {
  readiness: StoryReadinessReport;
  onCreate(kind: CreatedHere): void;
  onOpenTimeline(): void;
  /** Absent while the ghostwriter can't be asked. */
  onStartPlanning?(): void;
  onOpenBrief(): void;
}) {
  return (
    <Section
      title="Planning this chapter"
      note={`Planning is gathering your story's elements. Once there are at least ${STORY_KINDS_TO_PLAN} different kinds, your ghostwriter can plan and write from them, or you can export the same notes and write the chapter yourself.`}
    >
      <ul>
        {have.map(({ kind, count }) => (
          <li key={kind} className="flex flex-wrap items-center justify-between gap-x-4 border-b border-border py-2">
            <span className={count > 0 ? 'text-text-strong' : 'text-muted'}>
              {`${count > 0 ? '✓ ' : ''}${STORY_KIND_WORDS[kind].many} (${count})`}
            </span>
            <Button small tone="quiet" onClick={() => (kind === 'event' ? onOpenTimeline() : onCreate(kind))}>
              {kind === 'event' ? 'Add on the Timeline →' : addLabel(kind)}
            </Button>
          </li>
        ))}
      </ul>
      {!ready && <Note tone="info">{`${missing} Nothing is sent to a model until then.`}</Note>}
      {ready && (
        <Toolbar>
          {onStartPlanning && (
            <Button tone="accent" onClick={onStartPlanning}>
              Plan it with your ghostwriter
            </Button>
          )}
          <Button onClick={onOpenBrief}>Write it yourself: export the notes…</Button>
        </Toolbar>
      )}
    </Section>
  );
}
