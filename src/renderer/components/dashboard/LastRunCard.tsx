import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { LOG_MISSING_NOTE, logWhenLabel } from '../../../shared/support/logWords';
import { narrateTask, READ_THE_REST, type TaskNarration } from '../../../shared/tasks/taskNarration';
import type { IngestionRun } from '../../../shared/types/ingestion/ingestionRun';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Note } from '../shared/status/Note';
import { LogViewerModal } from '../support/LogViewerModal';
import { SupportReportDialog } from '../support/SupportReportDialog';

/**
 * The last reading that has ended, if only with the application. Once the author has been through it, there is nothing
 * left to tell of it.
 */
export const useLastRun = () =>
  useRequest(async () => {
    const [runs, tasks] = await Promise.all([taleweft.ingestion.listRuns(), taleweft.task.list()]);
    const underWay = new Set(tasks.flatMap(({ id, state }) => (state === 'running' ? id : [])));
    const run = runs.find(({ id, kind }) => kind === 'ingest' && !underWay.has(id));
    return run && !(await isRuledOn(run).catch(() => false)) ? run : null;
  }, []);

/** It was read whole and found something, of which nothing waits for a ruling, and no candidate waits for promotion. */
async function isRuledOn({ id, state, candidatesCreated, chunksFailed }: IngestionRun): Promise<boolean> {
  if (state !== 'done' || candidatesCreated === 0 || chunksFailed) return false;
  const { matching, awaitingPromotion } = await taleweft.ingestion.listCandidates({ status: 'pending', reading: id });
  return matching === 0 && awaitingPromotion === 0;
}

/** In the words that told of it when it ended. */
function narrateRun(run: IngestionRun): TaskNarration {
  const { id, logPath, startedAt, finishedAt, candidatesCreated: count, chunksSubmitted: sent, chunksFailed } = run;
  const failure = run.error ?? undefined;
  return narrateTask(
    {
      id,
      kind: 'ingest',
      series: '',
      title: '',
      detail: '',
      stage: 'done',
      state: 'done',
      startedAt,
      updatedAt: finishedAt ?? startedAt,
      logPath,
      cancellable: false,
      outcome: count > 0 ? { count, noun: count === 1 ? 'thing to review' : 'things to review' } : undefined,
      coverage: sent !== null && chunksFailed !== null ? { read: sent - chunksFailed, sent, failure } : undefined,
    },
    Date.now(),
  );
}

function describeRun(run: IngestionRun, finished: string): { headline: string; text: string } {
  if (run.state === 'done') {
    const { headline, detail = 'Nothing has been added yet — that part is yours.' } = narrateRun(run);
    return { headline, text: `Finished${finished && ` ${finished}`}. ${detail}` };
  }
  const headline = run.state === 'cancelled' ? 'The last run was stopped' : "The last run didn't finish";
  const wayOn = run.state === 'failed' ? run.error : READ_THE_REST;
  const text = [finished && `${finished}.`, 'Nothing was added to your story bible.', wayOn].filter(Boolean).join(' ');
  return { headline, text };
}

/** What came of the last reading, for an author who was away when it ended. */
export function LastRunCard({ run }: { run: IngestionRun }) {
  const navigate = useNavigate();
  const [shown, setShown] = useState<{ view: 'log' | 'report'; fileName?: string } | null>(null);
  const [isOutdated, setIsOutdated] = useState(false);
  const finished = logWhenLabel(run.finishedAt ?? '', Date.now());
  const { headline, text } = describeRun(run, finished);
  const isDone = run.state === 'done';
  const close = (): void => setShown(null);

  async function show(view: 'log' | 'report'): Promise<void> {
    const files = await taleweft.logs.list().catch(() => []);
    setShown({ view, fileName: files.find(({ taskId }) => taskId === run.id)?.fileName });
  }

  useEffect(
    () =>
      taleweft.on('task:update', ({ kind, state }) => {
        if (kind === 'ingest' && state !== 'running') setIsOutdated(true);
      }),
    [],
  );

  // A reading that has ended since has a card of its own. To read the rest again would now be to read the whole again.
  if (isOutdated) return null;
  return (
    <section aria-label={headline} className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 text-sm">
      <div className="min-w-0 grow basis-80">
        <h2 className={`font-semibold ${isDone ? 'text-text-strong' : 'text-danger-text'}`}>{headline}</h2>
        <p className="wrap-anywhere text-muted">{text}</p>
        {shown?.view === 'log' && !shown.fileName && (
          <Note role="status" tone="warning">
            {LOG_MISSING_NOTE(run.id)}
          </Note>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button small tone="quiet" onClick={() => show('log')}>
          View log
        </Button>
        {isDone && run.candidatesCreated > 0 && (
          <Button small tone="primary" onClick={() => navigate('/ingestion')}>
            Review them
          </Button>
        )}
        {!isDone && run.state !== 'cancelled' && (
          <Button small onClick={() => show('report')}>
            Report a problem
          </Button>
        )}
      </div>
      {shown?.view === 'log' && shown.fileName && (
        <LogViewerModal fileName={shown.fileName} title={`${run.kind} — ${finished || 'this run'}`} onClose={close} />
      )}
      {shown?.view === 'report' && (
        <SupportReportDialog onlyFileName={shown.fileName} subjectSuffix={`${run.kind} failed`} onClose={close} />
      )}
    </section>
  );
}
