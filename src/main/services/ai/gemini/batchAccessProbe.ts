import { asRecord, messageOf } from '../../../../shared/common/unknownValues';
import type { BatchAccessProbe } from '../../../../shared/types/ai/ai';
import { structuredConfig } from '../structuredOutput';
import { cancelGeminiBatch, createGeminiBatch } from './geminiBatch';
import type { GeminiRequestBody } from './geminiClient';
import { WRONG_KEY } from './googleErrors';

const MINIMAL: GeminiRequestBody = { contents: [{ role: 'user', parts: [{ text: 'hi' }] }] };
const STRUCTURED: GeminiRequestBody = {
  ...MINIMAL,
  systemInstruction: { parts: [{ text: 'Reply in JSON.' }] },
  generationConfig: {
    maxOutputTokens: 64,
    ...structuredConfig({ type: 'object', properties: { ok: { type: 'string' } }, required: ['ok'] }),
  },
};

/** No network, a busy server, a wrong key or a model that is gone says nothing about the account or about our request. */
function isRefusalOfBatch(failure: unknown): boolean {
  const { status } = asRecord(failure);
  return (status === 400 || status === 403) && !WRONG_KEY.test(messageOf(failure));
}

async function attempt(apiKey: string, model: string, body: GeminiRequestBody): Promise<BatchAccessProbe['minimal']> {
  try {
    const name = await createGeminiBatch(apiKey, model, [{ key: 'probe-1', body }], 'taleweft-access-probe');
    if (!name) return { ok: true, detail: 'accepted' };
    await cancelGeminiBatch(apiKey, name);
    return { ok: true, detail: `accepted (${name}, cancelled)` };
  } catch (failure) {
    if (!isRefusalOfBatch(failure)) throw failure;
    return { ok: false, detail: messageOf(failure) };
  }
}

/** Two tiny batches, cancelled at once, tell an account that may not run batches from a request that Google refuses. */
export async function probeGeminiBatchAccess(apiKey: string, model: string): Promise<BatchAccessProbe> {
  const minimal = await attempt(apiKey, model, MINIMAL);
  if (!minimal.ok) {
    const structured = { ok: false, detail: 'not attempted — the minimal batch was refused first' };
    return { minimal, structured, verdict: 'account' };
  }
  const structured = await attempt(apiKey, model, STRUCTURED);
  return { minimal, structured, verdict: structured.ok ? 'ok' : 'our-request' };
}
