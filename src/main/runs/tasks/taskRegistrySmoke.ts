/*
 * Drives the task registry through three made-up runs and asserts what it keeps, emits and logs:
 * one run completes, one is cancelled while it polls, and one is cancelled before any batch goes
 * out. The workers are local stubs, so batch ids are plain constants and no provider is called.
 * Each scenario resets the registry and collects the emitted records in its own list, which is why
 * the scenarios run strictly one after another. The emit counts of the first two end up in the
 * summary line.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { TaskStage } from '../../../shared/tasks/taskNarration';
import type { TaskRecord } from '../../../shared/types/app/task';
import { abortError } from '../../services/ai/laneProgress';
import {
  __resetTaskRegistryForTest,
  cancelTask,
  finishTask,
  getTask,
  readTaskLog,
  type StartedTask,
  startTask,
  subscribeTaskUpdates,
} from '../../services/tasks/taskRegistry';
import { CLOSINGS } from '../kit/closings';
import { selfCheck } from '../kit/selfCheck';

/** What a reading relies on while it submits batches to a provider and waits for them. */

const TRIAGE_BATCH_ID = 'msgbatch_stub_triage_111';
const EXTRACT_BATCH_ID = 'msgbatch_stub_extract_222';
const STUB_BATCH_ID = 'msgbatch_stub_777';

/**
 * The listener is attached before the task starts, because the first emit, with stage 'starting',
 * is one that completesCleanly looks for. The caller must call stopListening after its last
 * finishTask, or the terminal emit is lost.
 */
function startListened(title: string): StartedTask & { heard: TaskRecord[]; stopListening(): void } {
  __resetTaskRegistryForTest();
  const heard: TaskRecord[] = [];
  // The stage checks need each heard record to keep the stage it was emitted with; one shared,
  // mutated object would show the last stage in every entry.
  const stopListening = subscribeTaskUpdates((task) => heard.push(task));
  return { ...startTask({ kind: 'ingest', series: 'smoke', title, cancellable: true }), heard, stopListening };
}

function completesCleanly(): number {
  const { task, report, heard, stopListening } = startListened('Completes cleanly');
  report('intake', 'reading');
  report('triage-submitted', 'triage batch', { batchId: TRIAGE_BATCH_ID });
  report('triage-polling', 'triage — ended', { batchId: TRIAGE_BATCH_ID });
  // This second batch id replaces the triage one on the task itself, while the log has to keep
  // both.
  report('extraction-submitted', 'extraction batch', { batchId: EXTRACT_BATCH_ID });
  report('polling', 'extraction — ended', { batchId: EXTRACT_BATCH_ID });
  finishTask(task.id, 'done');
  stopListening();

  // The empty fallback turns a missing task into an undefined state, so the assertion below fails
  // with its own message instead of a TypeError.
  const { state, batchId } = getTask(task.id) ?? {};
  assert(state === 'done', `(A) expected state 'done', got '${state}'`);
  assert(
    batchId === EXTRACT_BATCH_ID,
    `(A) task should track the latest batch '${EXTRACT_BATCH_ID}', got '${batchId}'`,
  );
  const log = readTaskLog(task.id) ?? '';
  assert(
    log.includes(TRIAGE_BATCH_ID) && log.includes(EXTRACT_BATCH_ID),
    '(A) log must record BOTH the triage and extraction batch ids',
  );
  const last = heard.at(-1)?.state;
  assert(last === 'done', `(A) last emit was '${last}', expected 'done'`);
  assert(!heard.some((emitted) => emitted.state === 'cancelled'), '(A) a clean run must never emit cancelled');
  const stages = heard.map((emitted) => emitted.stage);
  // Presence alone is checked, not order or repetition. 'starting' is never reported here, so it
  // can only come from startTask.
  const expected: TaskStage[] = ['starting', 'intake', 'triage-submitted', 'extraction-submitted', 'polling'];
  for (const stage of expected) {
    assert(stages.includes(stage), `(A) missing stage '${stage}' in ${JSON.stringify(stages)}`);
  }
  return heard.length;
}

/**
 * Two flows overlap here: the stub worker polls every 10 ms while this function waits 35 ms and
 * then cancels. With ideal timers, ticks 0 to 2 are reported by 30 ms, the cancel lands during the
 * wait of turn 3, and the worker sees the abort at the top of turn 4.
 */
async function cancelledWhilePolling(): Promise<number> {
  const { task, signal, report, heard, stopListening } = startListened('Cancelled mid-poll');
  let cancelledAtProvider = '';

  async function submitAndPoll(): Promise<void> {
    report('intake', 'reading');
    report('extraction-submitted', 'batch submitted', { batchId: STUB_BATCH_ID });
    // The bound of 501 turns, roughly five seconds, makes a signal that never aborts end in an
    // error rather than hang the run.
    for (let turn = 0; turn <= 500; turn += 1) {
      if (signal.aborted) {
        cancelledAtProvider = STUB_BATCH_ID;
        throw abortError(`extraction cancelled; requested cancel of batch ${STUB_BATCH_ID}`);
      }
      await wait(10);
      report('polling', `tick ${turn}`);
    }
    throw new Error('poll loop never observed the abort');
  }

  // The handler is attached at once, so the rejection is never unhandled while the main flow
  // sleeps. The error's name decides the outcome: 'AbortError' ends the task as cancelled,
  // anything else as failed.
  const work = submitAndPoll().catch((failure: Error) =>
    finishTask(task.id, failure.name === 'AbortError' ? 'cancelled' : 'failed', failure.message),
  );
  await wait(35);
  const answer = cancelTask(task.id);
  assert(answer?.batchId === STUB_BATCH_ID, `(B) cancelTask should return the batch id, got ${JSON.stringify(answer)}`);
  // Cancelling only requests the stop; the state becomes final when the worker has thrown and
  // finishTask has run, so this must settle before listening stops.
  await work;
  stopListening();

  assert(
    cancelledAtProvider === STUB_BATCH_ID,
    `(B) the stub cancel hook did not fire with the batch id (got '${cancelledAtProvider}')`,
  );
  const state = getTask(task.id)?.state;
  assert(state === 'cancelled', `(B) expected state 'cancelled', got '${state}'`);
  const last = heard.at(-1)?.state;
  assert(last === 'cancelled', `(B) last emit was '${last}', expected 'cancelled'`);
  assert(
    heard.some((emitted) => emitted.stage === 'polling'),
    '(B) never observed a polling tick before abort',
  );
  assert(existsSync(task.logPath), `(B) no log file at ${task.logPath}`);
  const log = readTaskLog(task.id) ?? '';
  assert(log.includes(STUB_BATCH_ID), '(B) log is missing the batch id');
  // Two separate log lines are required, one for the request and one for the end; neither text
  // contains the other, so one line cannot satisfy both checks by accident.
  assert(log.includes('CANCEL requested'), '(B) log is missing the operator CANCEL line');
  assert(log.includes('CANCELLED'), '(B) log is missing the terminal CANCELLED line');
  return heard.length;
}

/**
 * Nothing is awaited between the cancel and the guard, so the signal has to be aborted by the time
 * cancelTask returns.
 */
function cancelledBeforeSubmitting(): void {
  const { task, signal, report, heard, stopListening } = startListened('Cancelled before submit');
  cancelTask(task.id);
  report('triage', 'classifying chunk worth');
  if (!signal.aborted) {
    report('triage-submitted', 'triage batch', { batchId: TRIAGE_BATCH_ID });
    throw new Error('(C) early abort guard did not fire — a batch would have been submitted');
  }
  finishTask(task.id, 'cancelled', 'triage cancelled before batch submission');
  stopListening();

  const { state, batchId } = getTask(task.id) ?? {};
  assert(state === 'cancelled', `(C) expected 'cancelled', got '${state}'`);
  assert(!batchId, `(C) no batch should have been submitted, got '${batchId}'`);
  assert(
    !heard.some(({ stage }) => stage === 'triage-submitted' || stage === 'polling'),
    '(C) a cancelled-before-submit run must never reach a submitted/polling stage',
  );
}

export const runTaskRegistrySmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'TASK_REGISTRY_SMOKE', closing: CLOSINGS.summary }, async () => {
    const emitsOfA = completesCleanly();
    const emitsOfB = await cancelledWhilePolling();
    cancelledBeforeSubmitting();
    assert(cancelTask('does-not-exist') === null, 'cancelTask(unknown) must return null');
    return (
      `A done: ${emitsOfA} emits, batchId overwrote triage→extraction, log kept both; ` +
      `B cancelled mid-poll: hook fired on ${STUB_BATCH_ID}, ${emitsOfB} emits, log written; ` +
      'C cancelled pre-submit: no batch spent'
    );
  });
