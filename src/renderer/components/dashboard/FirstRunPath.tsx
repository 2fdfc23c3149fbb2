import { useNavigate } from 'react-router';
import { counted } from '../../../shared/common/counted';
import { type StoryReadinessReport, storyReadiness } from '../../../shared/records/storyReadiness';
import type { FirstRunStatus } from '../../../shared/types/ipc/settings';
import { useRequest } from '../../hooks/useRequest';
import { useRunningTasks } from '../../hooks/useRunningTasks';
import { useSeriesStore } from '../../stores/seriesStore';
import { DataUseLine } from '../ai/DataUseLine';
import { Button } from '../shared/buttons/Button';
import { Section } from '../shared/layout/Section';
import { Toolbar } from '../shared/layout/Toolbar';

interface Step {
  done: boolean;
  title: string;
  detail: string;
  /** It leads to an AI, so it says what becomes of the author's text there. */
  showsDataUse?: boolean;
  /** The pages on which it is done; none when the dashboard itself offers it. */
  actions: { label: string; route: string }[];
}

function aboutStories(count: number): string {
  if (count === 0) return 'Create an empty one, or open a .kelmobundle someone sent you.';
  return `${count} ${count === 1 ? 'story' : 'stories'} on this computer.`;
}

function aboutAi(hasKey: boolean, ollamaChosen: boolean): string {
  if (hasKey) return 'A key is available. Checking it is free; reading notes in is not.';
  if (ollamaChosen) return 'Ollama on this computer, with your models chosen. It needs no key and spends nothing.';
  return 'Not needed if your story arrived as a bundle, or if you are writing it from scratch. A key, or Ollama on this computer, reads notes in.';
}

function aboutElements({ ready, kindsPresent, missing }: StoryReadinessReport, documents: number): string {
  if (ready) return `${kindsPresent} kinds of story element so far — enough to plan a chapter.`;
  if (documents > 0) return `${counted(documents, 'document')} read in.`;
  return `${missing} Or read notes you already have in: you are first shown what would be sent.`;
}

function aboutBible(facts: number, kindsPresent: number): string {
  if (facts > 0) return `${facts.toLocaleString()} ${facts === 1 ? 'fact' : 'facts'} in the bible.`;
  if (kindsPresent > 0) return `${counted(kindsPresent, 'kind')} of story element in the bible.`;
  return 'Nothing reaches your story bible until you approve it.';
}

/** The way once round the application, with what the author has done of it. */
export function stepsOf(status: FirstRunStatus): Step[] {
  const { seriesCount, keys, ollamaChosen, ingestedDocuments, promotedFacts, storyElements } = status;
  const hasKey = keys.anthropic || keys.google;
  const hasAi = hasKey || ollamaChosen;
  const hasNotes = ingestedDocuments > 0;
  const readiness = storyReadiness(storyElements);

  const steps: Step[] = [
    { done: seriesCount > 0, title: 'Start a story', detail: aboutStories(seriesCount), actions: [] },
    {
      done: hasAi,
      title: 'Connect an AI — only to read NEW notes in',
      detail: aboutAi(hasKey, ollamaChosen),
      showsDataUse: true,
      actions: [
        { label: 'Open Settings', route: '/settings' },
        { label: 'With your own AI (free)…', route: '/ingestion' },
      ],
    },
    {
      done: hasNotes || readiness.ready,
      title: "Add your story's elements, or read your notes in",
      detail: aboutElements(readiness, ingestedDocuments),
      actions: [
        { label: "Writer's Room — add elements", route: '/writers-room' },
        { label: 'Ingest a file…', route: '/ingestion' },
      ],
    },
  ];
  const review: Step = {
    done: promotedFacts > 0 || readiness.kindsPresent > 0,
    title: 'Review what was found',
    detail: aboutBible(promotedFacts, readiness.kindsPresent),
    actions: [{ label: 'Ingestion Review', route: '/ingestion' }],
  };
  return hasNotes ? [...steps, review] : steps;
}

export function useFirstRunStatus() {
  const seriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id);
  const runningTasks = useRunningTasks();
  return useRequest(() => taleweft.firstRun.status(), [seriesId], [runningTasks]);
}

/** Shown as long as a step is open. */
export function FirstRunPath({ status }: { status: FirstRunStatus | null }) {
  const steps = status ? stepsOf(status) : [];
  if (steps.every(({ done }) => done)) return null;
  return (
    <Section title="Getting started" note="This disappears once you have been round the loop once.">
      <ol className="space-y-5">
        {steps.map((step, place) => (
          <StepRow key={step.title} step={step} place={place + 1} />
        ))}
      </ol>
    </Section>
  );
}

function StepRow({ step: { done, title, detail, showsDataUse, actions }, place }: { step: Step; place: number }) {
  const navigate = useNavigate();
  return (
    <li className="flex gap-4">
      <span
        className={`flex size-7 shrink-0 items-center justify-center rounded-full border text-sm tabular-nums ${done ? 'border-success-text text-success-text' : 'border-edge text-text-strong'}`}
      >
        {done ? '✓' : place}
      </span>
      <div className="min-w-0 space-y-1">
        <p className={done ? 'text-muted' : 'font-medium text-text-strong'}>{title}</p>
        <p className="text-sm text-muted">{detail}</p>
        {!done && showsDataUse && <DataUseLine provider="chosen" />}
        {!done && actions.length > 0 && (
          <Toolbar>
            {actions.map(({ label, route }) => (
              <Button small key={label} onClick={() => navigate(route)}>
                {label}
              </Button>
            ))}
          </Toolbar>
        )}
      </div>
    </li>
  );
}
