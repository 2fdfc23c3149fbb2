import { useState } from 'react';
import { elapsedMs, narrateTask } from '../../../shared/tasks/taskNarration';
import type { TaskRecord } from '../../../shared/types/task';
import { Button } from '../shared/Button';
import { GlyphButton } from '../shared/GlyphButton';
import { StateDot } from '../shared/StateDot';

const STATE_CHIP = { done: 'text-success-text', failed: 'text-danger-text', cancelled: 'text-muted' };

/** 75:05, since minutes are never folded into hours. */
function clockText(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function TaskCard({
  task,
  now,
  onDismiss,
  onExplain,
  onLog,
}: {
  task: TaskRecord;
  now: number;
  onDismiss(): void;
  onExplain(): void;
  onLog(): void;
}) {
  const { id, title, state, stage, detail, progress, error, batchId, cancellable } = task;
  const { headline, detail: counts, flourish } = narrateTask(task, now);
  const [cancelling, setCancelling] = useState(false);

  function cancel(): void {
    setCancelling(true);
    // The task itself tells when it has stopped.
    taleweft.task.cancel(id).catch(() => setCancelling(false));
  }

  return (
    <article
      className={`shrink-0 space-y-2 rounded-md border bg-surface-raised p-4 text-sm shadow-raised ${state === 'failed' ? 'border-danger-text' : 'border-border'}`}
    >
      <header className="flex items-center gap-2">
        {state === 'running' ? (
          <StateDot tone="accent" pulsing />
        ) : (
          <span className={`text-xs font-semibold ${STATE_CHIP[state]}`}>{state}</span>
        )}
        <h2 title={title} className="grow truncate font-medium text-text-strong">
          {title}
        </h2>
        <span className="text-muted tabular-nums">{clockText(elapsedMs(task, now))}</span>
        {state !== 'running' && <GlyphButton glyph="✕" title="Dismiss" onClick={onDismiss} className="-my-2 -mr-2" />}
      </header>
      <p title={detail ? `${stage} — ${detail}` : stage}>{flourish ? `${flourish} ${headline}` : headline}</p>
      {counts && <p className="text-muted tabular-nums">{counts}</p>}
      {progress && progress.total > 0 && <ProgressBar {...progress} />}
      {state === 'failed' && error && <p className="break-words text-danger-text">{error}</p>}
      {batchId && <p title={batchId} className="truncate text-xs text-muted">{`batch ${batchId}`}</p>}
      <footer className="-mx-2 -mb-2 flex flex-wrap items-center">
        {state === 'running' && cancellable && (
          <Button tone="quiet" busy={cancelling && 'Cancelling…'} onClick={cancel}>
            Cancel
          </Button>
        )}
        {state === 'running' && !cancellable && (
          <p className="px-2 text-muted">This one can't be stopped once started</p>
        )}
        {state === 'running' && (
          <Button tone="quiet" onClick={onExplain}>
            What's happening?
          </Button>
        )}
        <Button tone="quiet" onClick={onLog} className="ml-auto">
          Log
        </Button>
      </footer>
    </article>
  );
}

function ProgressBar({ done, total }: { done: number; total: number }) {
  const percent = Math.min(100, Math.round((done / total) * 100));
  return (
    <div
      role="progressbar"
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      className="h-1 overflow-hidden rounded-full bg-border"
    >
      <div style={{ width: `${percent}%` }} className="h-full bg-accent transition-[width]" />
    </div>
  );
}
