/*
 * Prints the preflight of one reading and, unless the caller wants nothing more, runs that reading
 * as a cancellable task. The task's id ties the parts together: it goes to the console, to the
 * interrupt handler that cancels by it, and into the result. Progress passes through a wrapper
 * that prints each report before the task receives it. The SIGINT listener is attached once there
 * is a task to cancel and is removed when the run settles, whether it succeeds or throws. The
 * wording of a provider choice stands apart from this path and depends on nothing but its
 * arguments.
 */
import { basename } from 'node:path';
import type { AiProvider, BookContext, BookIdentity, IngestProviderResolution } from '../../../../shared/types/ai/ai';
import type { IngestPreflight } from '../../../../shared/types/ingestion/preflight';
import type { FunnelSummary } from '../../../../shared/types/ingestion/reading';
import type { LaneProgress } from '../../../services/ai/laneProgress';
import { computeIngestPreflight } from '../../../services/ingestion/preflight';
import { type FunnelEngines, recordedIngestRun } from '../../../services/ingestion/reading/funnel';
import { readingProgress } from '../../../services/ingestion/tasks/readingProgress';
import { cancelTask, type StartedTask, startTask } from '../../../services/tasks/taskRegistry';
import { renderPreflightLines } from './preflightLines';

/** The reading that the review page starts, followed on the console. */

type Emit = (line: string) => void;

export interface HeadlessRunOptions {
  filePath: string;
  book: BookContext;
  identity: BookIdentity;
  provider: AiProvider;
  seriesTitle: string;
  preflightOnly?: boolean;
  force?: boolean;
  keepPriorReadings?: boolean;
  emit?: Emit;
}

export interface HeadlessRunResult {
  /**
   * 'preflight' comes with a null summary and without taskId or logPath, because that path returns
   * before a task is started.
   */
  state: 'preflight' | 'done' | 'cancelled';
  preflight: IngestPreflight;
  summary: FunnelSummary | null;
  taskId?: string;
  logPath?: string;
}

/** 128 and the number of the signal. */
const INTERRUPTED_EXIT_CODE = 130;

/**
 * The order of the cases decides the answer: the environment wins over everything, an overridden
 * choice comes before a stored one, and the default is named last.
 */
export function describeProviderChoice({
  forcedByEnv,
  storedChoice,
  overridden,
  reason,
  chosen,
}: Pick<IngestProviderResolution, 'forcedByEnv' | 'storedChoice' | 'overridden' | 'reason' | 'chosen'>): string {
  if (forcedByEnv) {
    // The addition needs two different names: forced "ollama" with stored "anthropic" mentions
    // both, while the same name twice, or nothing stored, adds nothing.
    const outranked = storedChoice && storedChoice !== forcedByEnv;
    return `forced by the environment (${forcedByEnv})${outranked ? ` — the stored choice is "${storedChoice}" and the environment outranks it here` : ''}`;
  }
  // Tested before the plain stored choice, since a choice that was set aside may still be stored
  // and would otherwise be reported as the one in force.
  if (overridden) return `🔴 stored choice "${storedChoice ?? ''}" was NOT honoured${reason ? ` — ${reason}` : ''}`;
  if (storedChoice) return `the stored choice "${storedChoice}"`;
  return chosen
    ? 'no stored choice — using the default (anthropic)'
    : '🔴 no provider chosen — nothing will run. Set KELMO_INGEST_PROVIDER for this session, or choose one in Settings';
}

function makeHeadlessInterruptHandler({
  taskId,
  cancel,
  emit,
  hardExit,
}: {
  taskId: string;
  cancel(taskId: string): unknown;
  emit: Emit;
  hardExit(): void;
}): () => void {
  // Lives in the closure, so each handler counts its own interrupts from the start.
  let askedToStop = false;
  return () => {
    if (askedToStop) {
      emit('FUNNEL_INTERRUPT — second interrupt; exiting without waiting for the unwind.');
      return hardExit();
    }
    // The first interrupt returns without exiting. A SIGINT listener replaces Node's default of
    // ending the process, which gives the cancelled run time to unwind.
    askedToStop = true;
    cancel(taskId);
    emit(
      'FUNNEL_INTERRUPT — cancelling; the run row will be closed as cancelled. Press Ctrl-C again to exit immediately.',
    );
  };
}

/** Every report goes to the console as well, so that the run log keeps what the console showed. */
const echoedProgress = (started: StartedTask, emit: Emit): LaneProgress =>
  readingProgress({
    ...started,
    // Must stand after the spread, or the task's own report would replace it. It calls
    // started.report, not itself, so the task still receives the same arguments.
    report(stage, detail, patch) {
      // Progress of 3 out of 24 prints as " [3/24]"; a report without progress prints no count.
      const count = patch?.progress ? ` [${patch.progress.done}/${patch.progress.total}]` : '';
      emit(`  ${stage}${count}${detail ? ` — ${detail}` : ''}`);
      started.report(stage, detail, patch);
    },
  });

/** Whoever calls it has pinned the work to its series. */
export async function runHeadlessFunnel(
  options: HeadlessRunOptions,
  engines: FunnelEngines,
): Promise<HeadlessRunResult> {
  const { filePath, book, identity, provider, force, keepPriorReadings, emit = console.log } = options;
  const preflight = await computeIngestPreflight({ filePath, book, identity, force });
  for (const line of renderPreflightLines(preflight)) emit(line);
  if (options.preflightOnly) {
    emit('PREFLIGHT_ONLY — no model was called, and no document, chunk, candidate or run row was written.');
    return { state: 'preflight', preflight, summary: null };
  }

  const { chunks, readerModels } = preflight;
  const started = startTask({
    kind: 'ingest',
    series: options.seriesTitle,
    title: `Ingest ${basename(filePath)}`,
    cancellable: true,
    intent: { count: chunks, noun: chunks === 1 ? 'chunk' : 'chunks' },
  });
  const { id: taskId, logPath } = started.task;
  emit(`FUNNEL_TASK id=${taskId} log=${logPath}`);
  // process.exit doesn't run pending finally blocks, so this way out skips whatever the run would
  // still have done on unwinding.
  const hardExit = () => process.exit(INTERRUPTED_EXIT_CODE);
  const onInterrupt = makeHeadlessInterruptHandler({ taskId, cancel: cancelTask, emit, hardExit });
  process.on('SIGINT', onInterrupt);
  try {
    const outcome = await recordedIngestRun(
      { task: started.task, provider },
      { filePath, book, force, keepPriorReadings, readerModels },
      engines,
      echoedProgress(started, emit),
    );
    // The outcome is spread first, so the preflight, id and log path set here win over fields of
    // the same name.
    return { ...outcome, preflight, taskId, logPath };
  } finally {
    // off needs the very function that was given to on. A listener left behind would go on
    // swallowing Ctrl-C after the run.
    process.off('SIGINT', onInterrupt);
  }
}
