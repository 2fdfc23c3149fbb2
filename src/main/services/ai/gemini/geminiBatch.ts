import { asList, asText, parseJson, valueAt } from '../../../../shared/common/unknownValues';
import { CANCEL_TIMEOUT_MS, type PollOptions, pollOnce, readPatiently } from '../batchPolling';
import { assertBatchKeys, type BatchJob, type BatchService, lostBatch, runBatches } from '../batchRun';
import { abortError } from '../laneProgress';
import { withoutKey } from '../serverWords';
import { usageFromGeminiResponse } from '../tokenUsage';
import {
  type GeminiRequestBody,
  geminiBody,
  geminiRefusal,
  googleFetch,
  googleJson,
  outgoingBody,
} from './geminiClient';

export interface GeminiBatchRequest {
  key: string;
  body: GeminiRequestBody;
}

/** Has a response as its `body`, or an `error`. */
export interface GeminiBatchResult {
  key: string;
  body?: unknown;
  error?: string;
}

type TerminalState = 'succeeded' | 'failed' | 'cancelled' | 'expired';
interface EndedBatch {
  state: TerminalState;
  batch: unknown;
}

/** Some two million tokens: Google refuses a batch with more than an account may have waiting, which begins at three. */
const MAX_BATCH_BYTES = 8_000_000;
const ILLEGAL_KEY = 'gemini batch: illegal request key';

const TERMINAL = new Map<string, TerminalState>([
  ['SUCCEEDED', 'succeeded'],
  ['FAILED', 'failed'],
  ['CANCELLED', 'cancelled'],
  ['CANCELED', 'cancelled'],
  ['EXPIRED', 'expired'],
]);

function terminalStateOf(raw: unknown): TerminalState | null {
  const word = asText(raw).replace(/^[A-Z]+_STATE_/, '');
  return TERMINAL.get(word.toUpperCase()) ?? null;
}

/** Answers the batch's name, or an empty text when Google gave none. */
export async function createGeminiBatch(
  apiKey: string,
  model: string,
  requests: readonly GeminiBatchRequest[],
  displayName: string,
): Promise<string> {
  const entries = requests.map(({ key, body }) => ({ request: body, metadata: { key } }));
  const body = { batch: { display_name: displayName, input_config: { requests: { requests: entries } } } };
  const created = await googleJson(`/v1beta/models/${model}:batchGenerateContent`, apiKey, { method: 'POST', body });
  return asText(valueAt(created, 'name'));
}

const submitGeminiBatch: typeof createGeminiBatch = async (apiKey, model, requests, displayName) => {
  assertBatchKeys(requests, ILLEGAL_KEY);
  const name = await createGeminiBatch(apiKey, model, requests, displayName);
  if (!name) throw new Error('gemini batch: create returned no batch name');
  return name;
};

export async function cancelGeminiBatch(apiKey: string, name: string): Promise<void> {
  await googleJson(`/v1beta/${name}:cancel`, apiKey, { method: 'POST', body: {}, timeoutMs: CANCEL_TIMEOUT_MS }).catch(
    () => {},
  );
}

/** Waits for a batch to end. A cancel only ends the waiting: `runBatches` cancels this batch with its sisters. */
async function pollGeminiBatch(apiKey: string, name: string, options: PollOptions): Promise<EndedBatch> {
  for (;;) {
    const batch = await pollOnce(() => googleJson(`/v1beta/${name}`, apiKey), options);
    const raw = valueAt(batch, 'metadata', 'state') ?? valueAt(batch, 'state');
    options.onPoll?.(typeof raw === 'string' ? raw : 'JOB_STATE_UNSPECIFIED');
    const state = terminalStateOf(raw);
    if (state) return { state, batch };
  }
}

function toResult(row: unknown, apiKey: string): GeminiBatchResult {
  const key = asText(valueAt(row, 'metadata', 'key') ?? valueAt(row, 'key'));
  const error = valueAt(row, 'error');
  if (error) return { key, error: withoutKey(asText(valueAt(error, 'message')) || JSON.stringify(error), apiKey) };
  const body = valueAt(row, 'response');
  return body ? { key, body } : { key, error: 'result row carried neither a response nor an error' };
}

const inlinedIn = (holder: unknown): unknown =>
  valueAt(holder, 'inlinedResponses') ?? valueAt(holder, 'inlined_responses');

/** Google puts the results in either of two places, under either spelling, in the batch itself or in a file. */
async function readGeminiResults(apiKey: string, batch: unknown): Promise<GeminiBatchResult[]> {
  for (const holder of [valueAt(batch, 'response'), valueAt(batch, 'metadata', 'output')]) {
    const inlined = inlinedIn(holder);
    const rows = asList(inlinedIn(inlined) ?? inlined);
    if (rows.length > 0) return rows.map((row) => toResult(row, apiKey));
    const file = asText(valueAt(holder, 'responsesFile') ?? valueAt(holder, 'responses_file'));
    if (!file) continue;
    const download = await googleFetch(`/download/v1beta/${file}:download?alt=media`, apiKey);
    const lines = (await download.text()).split('\n');
    return lines.map((line) => toResult(parseJson(line), apiKey)).filter(({ key }) => key !== '');
  }
  return [];
}

async function collect(apiKey: string, label: string, name: string, options: PollOptions) {
  const { state, batch } = await pollGeminiBatch(apiKey, name, options);
  const subject = `${label} batch ${name}`;
  if (state === 'cancelled') throw abortError(`${subject} was cancelled`);
  if (state === 'failed') throw lostBatch(`${subject} failed on Gemini's side.`);
  if (state === 'expired') {
    throw lostBatch(
      `${subject} expired before Gemini finished it (Gemini batches may take up to 24h; the limit is 48h).`,
    );
  }
  const rows = await readPatiently(() => readGeminiResults(apiKey, batch), options);
  if (rows.length === 0) throw lostBatch(`${subject} ended on Gemini's side without any results.`);
  for (const reason of new Set(rows.flatMap(({ error, body }) => error ?? geminiRefusal(body) ?? []))) {
    console.warn(`[${label}] a request of the batch failed: ${reason}`);
  }
  return rows;
}

/** The batches of one model. Google lists a new one under `displayName`. */
export const geminiBatches = (
  apiKey: string,
  { label, model, displayName = '' }: Pick<BatchJob, 'label' | 'model'> & { displayName?: string },
): BatchService<GeminiBatchRequest, GeminiBatchResult> => ({
  provider: 'google',
  maxBytes: MAX_BATCH_BYTES,
  toRequest: (ask) => ({ key: ask.key, body: outgoingBody(model, geminiBody(ask)) }),
  create: (requests) => submitGeminiBatch(apiKey, model, requests, displayName),
  collect: (name, options) => collect(apiKey, label, name, options),
  cancel: (name) => cancelGeminiBatch(apiKey, name),
  usageOf: ({ body }) => usageFromGeminiResponse(body),
  isAnswered: ({ body }) => body !== undefined,
  failedRow: (key, error) => ({ key, error }),
});

/** Runs a job as a batch, from its creation to its results. */
export async function runGeminiBatch(
  apiKey: string,
  job: BatchJob<GeminiBatchResult> & { displayName: string },
): Promise<GeminiBatchResult[]> {
  assertBatchKeys(job.asks, ILLEGAL_KEY);
  return runBatches(geminiBatches(apiKey, job), job);
}
