import type Anthropic from '@anthropic-ai/sdk';
import { runClaudeBatch } from '../ai/anthropic/claudeBatch';
import { claudeRefusal, isCutOff, toolInputOf } from '../ai/anthropic/claudeRequest';
import type { BatchJob } from '../ai/batchRun';
import { runGeminiBatch } from '../ai/gemini/geminiBatch';
import { geminiRefusal, isCompleteAnswer } from '../ai/gemini/geminiClient';
import type { OnResult } from '../ai/ollama/localLane';
import { readStructuredJson } from '../ai/structuredOutput';
import { letOthersWork } from '../tasks/inSlices';
import type { RowReaders } from './sentBatch';

export interface LaneBatch extends Omit<BatchJob, 'onRows'> {
  /** Told of each answer when its batch ends: a big job is several batches, and may be stopped between two. */
  onAnswer?: (answer: BatchAnswer) => Promise<void> | void;
}

/** One result of a batch, whoever ran it. A request that failed, or that the service declined, has no `answer`. */
export interface BatchAnswer {
  key: string;
  answer?: unknown;
  /** That the service declined, as a sentence. */
  refusal?: string;
  /** The answer did not reach its end. */
  cut?: boolean;
}

/** For a lane whose result has no place for a failure: when every request failed, it would pass for "nothing found". */
export function requireSomeAnswer(label: string, answers: BatchAnswer[]): BatchAnswer[] {
  if (answers.some((each) => 'answer' in each)) return answers;
  const refusal = answers.find((each) => each.refusal)?.refusal;
  if (refusal) throw new Error(`Nothing was changed: no request of the ${label} batch was answered. ${refusal}`);
  throw new Error(`Every request of the ${label} batch failed at the provider. Nothing was changed; try again later.`);
}

async function askBatch<Row>(
  { onAnswer, ...batch }: LaneBatch,
  run: (job: BatchJob<Row>) => Promise<Row[]>,
  readRow: (row: Row) => BatchAnswer,
): Promise<BatchAnswer[]> {
  const readAll = (rows: Row[]) => rows.map(readRow).filter(({ key }) => key !== '');
  async function onRows(rows: Row[]): Promise<void> {
    for (const answer of readAll(rows)) {
      await letOthersWork();
      await onAnswer?.(answer);
    }
  }
  return readAll(await run({ ...batch, onRows: onAnswer && onRows }));
}

/** How each provider's rows are read. */
export const READ_ANSWER: RowReaders<BatchAnswer> = {
  anthropic({ custom_id: key, result }) {
    if (result.type !== 'succeeded') return { key };
    const refusal = claudeRefusal(result.message);
    if (refusal !== null) return { key, refusal };
    return { key, answer: toolInputOf(result.message), cut: isCutOff(result.message) };
  },
  google({ key, body }) {
    if (!body) return { key };
    const refusal = geminiRefusal(body);
    if (refusal !== null) return { key, refusal };
    return { key, answer: readStructuredJson(body), cut: !isCompleteAnswer(body) };
  },
};

export const askClaudeBatch = (client: Anthropic, batch: LaneBatch): Promise<BatchAnswer[]> =>
  askBatch(batch, (job) => runClaudeBatch(client, job), READ_ANSWER.anthropic);

export const askGeminiBatch = (apiKey: string, displayName: string, batch: LaneBatch): Promise<BatchAnswer[]> =>
  askBatch(batch, (job) => runGeminiBatch(apiKey, { ...job, displayName }), READ_ANSWER.google);

/** Reads each answer once, though it is met twice: when its batch ends, where `onResult` is told of it, and at the end. */
export function answerReader<Value>(
  readAnswer: (answer: BatchAnswer) => Value | null | undefined,
  onResult?: OnResult<Value>,
) {
  const values = new Map<string, Value | null | undefined>();
  return {
    async onAnswer(answer: BatchAnswer): Promise<void> {
      const value = readAnswer(answer);
      values.set(answer.key, value);
      if (value) await onResult?.(value);
    },
    readAll: (answers: BatchAnswer[]): Value[] =>
      answers
        .map((answer) => (values.has(answer.key) ? values.get(answer.key) : readAnswer(answer)))
        .filter((value) => value !== null && value !== undefined),
  };
}
