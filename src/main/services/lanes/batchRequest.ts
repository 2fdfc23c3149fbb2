import type Anthropic from '@anthropic-ai/sdk';
import { runClaudeBatch } from '../ai/anthropic/claudeBatch';
import { isCutOff, toolInputOf } from '../ai/anthropic/claudeRequest';
import type { BatchJob } from '../ai/batchRun';
import { runGeminiBatch } from '../ai/gemini/geminiBatch';
import { isCompleteAnswer } from '../ai/gemini/geminiClient';
import { readStructuredJson } from '../ai/structuredOutput';

export type LaneBatch = Omit<BatchJob, 'onRows'>;

/** One result of a batch, whoever ran it. A request that failed has no `answer`. */
export interface BatchAnswer {
  key: string;
  answer?: unknown;
  /** The answer did not reach its end. */
  cut?: boolean;
}

/** For a lane whose result has no place for a failure: when every request failed, it would pass for "nothing found". */
export function requireSomeAnswer(label: string, answers: BatchAnswer[]): BatchAnswer[] {
  if (answers.some((each) => 'answer' in each)) return answers;
  throw new Error(`Every request of the ${label} batch failed at the provider. Nothing was changed; try again later.`);
}

export async function askClaudeBatch(client: Anthropic, batch: LaneBatch): Promise<BatchAnswer[]> {
  const entries = await runClaudeBatch(client, batch);
  return entries.map(({ custom_id: key, result }) =>
    result.type === 'succeeded' ? { key, answer: toolInputOf(result.message), cut: isCutOff(result.message) } : { key },
  );
}

export async function askGeminiBatch(apiKey: string, displayName: string, batch: LaneBatch): Promise<BatchAnswer[]> {
  const rows = await runGeminiBatch(apiKey, { ...batch, displayName });
  return rows
    .filter(({ key }) => key !== '')
    .map(({ key, body }) => (body ? { key, answer: readStructuredJson(body), cut: !isCompleteAnswer(body) } : { key }));
}
