import type Anthropic from '@anthropic-ai/sdk';
import { CANCEL_TIMEOUT_MS, type PollOptions, pollOnce, readPatiently } from '../batchPolling';
import { assertBatchKeys, type BatchJob, type BatchService, runBatches } from '../batchRun';
import { throwIfCancelled } from '../laneProgress';
import { withoutKey } from '../serverWords';
import { type TokenUsage, usageFromEntry } from '../tokenUsage';
import { explainClaudeFailure } from './claudeErrors';
import { adaptClaudeParams, claudeParams, claudeRefusal, noteRefusal, tryForcedTool } from './claudeRequest';

export type ClaudeBatchEntry = Anthropic.Messages.MessageBatchIndividualResponse;

/** Anthropic takes 256 MB, but the window stands still while a batch is encoded. */
const MAX_BATCH_BYTES = 10_000_000;
/** A second creation would be a second bill, and failed reads have waits of their own. */
const ONE_TRY = { maxRetries: 0 };

const explained = <T>(call: Promise<T>): Promise<T> =>
  call.catch((failure: unknown) => Promise.reject(explainClaudeFailure(failure)));

type Lane = Pick<BatchJob, 'label' | 'model'>;

/** The Message Batches of one model. */
export function claudeBatches(
  client: Anthropic,
  lane: Lane,
  usageBefore?: TokenUsage,
): BatchService<Anthropic.Messages.BatchCreateParams.Request, ClaudeBatchEntry> {
  const { batches } = client.messages;
  const statusAtCreation = new Map<string, string>();
  return {
    provider: 'anthropic',
    maxBytes: MAX_BATCH_BYTES,
    toRequest: (ask) => ({ custom_id: ask.key, params: adaptClaudeParams(claudeParams(lane.model, ask)) }),
    async create(requests) {
      const { id, processing_status } = await explained(batches.create({ requests }, ONE_TRY));
      // A proxy's own page comes as a success too.
      if (!id) throw new Error('The answer came from no batch service: it names no batch.');
      statusAtCreation.set(id, processing_status);
      return id;
    },
    async collect(id, options) {
      if (statusAtCreation.get(id) !== 'ended') await waitForEnd(client, id, options);
      const entries = await readPatiently(() => explained(readEntries(client, id)), options);
      noteErrors(lane, entries);
      return entries;
    },
    async cancel(id) {
      await batches.cancel(id, undefined, { timeout: CANCEL_TIMEOUT_MS, ...ONE_TRY }).catch(() => {});
    },
    usageBefore,
    usageOf: usageFromEntry,
    isAnswered: ({ result }) => result.type === 'succeeded',
    failedRow: (custom_id, message) => ({
      custom_id,
      result: { type: 'errored', error: { type: 'error', request_id: null, error: { type: 'api_error', message } } },
    }),
  };
}

/** Runs a job as a Message Batch, from its creation to its results. */
export async function runClaudeBatch(client: Anthropic, job: BatchJob<ClaudeBatchEntry>): Promise<ClaudeBatchEntry[]> {
  const { label, model } = job;
  assertBatchKeys(job.asks, `${label}: illegal Batch custom_id`);
  throwIfCancelled(job.progress?.signal, `${label} cancelled before batch submission`);
  return runBatches(claudeBatches(client, job, await tryForcedTool(client, model)), job);
}

async function waitForEnd(client: Anthropic, id: string, options: PollOptions): Promise<void> {
  for (;;) {
    const batch = await pollOnce(() => explained(client.messages.batches.retrieve(id, undefined, ONE_TRY)), options);
    options.onPoll?.(batch.processing_status);
    if (batch.processing_status === 'ended') return;
  }
}

/** What failed is kept with its reason, and that may quote the key. */
const asKept = (entry: ClaudeBatchEntry, key: string | null): ClaudeBatchEntry =>
  entry.result.type === 'errored' ? JSON.parse(withoutKey(JSON.stringify(entry), key)) : entry;

async function readEntries(client: Anthropic, id: string): Promise<ClaudeBatchEntry[]> {
  const entries: ClaudeBatchEntry[] = [];
  const results = await client.messages.batches.results(id, undefined, ONE_TRY);
  for await (const entry of results) entries.push(asKept(entry, client.apiKey));
  return entries;
}

/** The lanes only learn that an entry failed: why goes to the log, and what a model can't take shapes the next batch. */
function noteErrors({ label, model }: Lane, entries: ClaudeBatchEntry[]): void {
  const errors = entries.flatMap(({ result }) =>
    result.type === 'errored' ? (result.error?.error?.message ?? []) : [],
  );
  const refusals = entries.flatMap(({ result }) =>
    result.type === 'succeeded' ? (claudeRefusal(result.message) ?? []) : [],
  );
  for (const reason of new Set([...errors, ...refusals])) {
    console.warn(`[${label}] a request of the batch failed: ${reason}`);
  }
  // What Claude says of a text it declined may name anything, and tells nothing of the model.
  for (const error of new Set(errors)) noteRefusal(model, error);
}
