import { asList, asText, valueAt } from '../../../../shared/common/unknownValues';
import { askUntilTaken } from '../busyProvider';
import { declinedSentence } from '../declined';
import { providerFetch } from '../providerFetch';
import { geminiOutputBudget, joinSystem, type StructuredAsk, structuredConfig } from '../structuredOutput';
import { explainGoogleError, modelNotFoundOnPath } from './googleErrors';

const API_ROOT = 'https://generativelanguage.googleapis.com';

/** Another address is named by the variable that Google's own tools read. */
export const geminiApiRoot = (): string => process.env.GOOGLE_GEMINI_BASE_URL?.trim().replace(/\/+$/, '') || API_ROOT;

const REQUEST_TIMEOUT_MS = 10 * 60_000;

export interface GeminiPart {
  text?: string;
  functionCall?: { id?: string; name: string; args: Record<string, unknown> };
  functionResponse?: { id?: string; name: string; response: Record<string, unknown> };
  thoughtSignature?: string;
}

export interface GeminiRequestBody {
  contents: { role: string; parts: GeminiPart[] }[];
  tools?: { functionDeclarations: object[] }[];
  systemInstruction?: { parts: { text: string }[] };
  generationConfig?: {
    maxOutputTokens: number;
    temperature?: number;
    responseMimeType?: string;
    responseSchema?: unknown;
  };
}

export const geminiBody = ({ system, user, tool, maxTokens }: StructuredAsk): GeminiRequestBody => ({
  systemInstruction: { parts: [{ text: joinSystem(system) }] },
  contents: [{ role: 'user', parts: [{ text: user }] }],
  generationConfig: { maxOutputTokens: geminiOutputBudget(maxTokens), ...structuredConfig(tool.input_schema) },
});

/** Answers the response unread. A refusal is thrown as a sentence, with its `status` and `headers`. */
export async function googleFetch(
  path: string,
  apiKey: string,
  {
    method = 'GET',
    body,
    timeoutMs = REQUEST_TIMEOUT_MS,
  }: { method?: string; body?: unknown; timeoutMs?: number } = {},
): Promise<Response> {
  const response = await providerFetch('google', geminiApiRoot() + path, {
    method,
    headers: { 'x-goog-api-key': apiKey, ...(body !== undefined && { 'Content-Type': 'application/json' }) },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  }).catch((cause: unknown) => {
    // Not the failure's own words: those about a header quote it, and the header is the key.
    const what = valueAt(cause, 'name') === 'TimeoutError' ? 'did not answer in time' : 'could not be reached';
    throw new Error(`Gemini ${what}. Check your connection, then try again.`);
  });
  if (response.ok) return response;
  const { status, statusText, headers } = response;
  const said = await response.text().catch(() => '');
  // Google quotes a key that it has suspended. A very short one is no secret, and would match within words.
  const text = apiKey.length >= 8 ? said.replaceAll(apiKey, '…') : said;
  const sentence = modelNotFoundOnPath(path, text) ?? explainGoogleError(status, statusText, text);
  throw Object.assign(new Error(sentence), { status, headers });
}

export async function googleJson(...request: Parameters<typeof googleFetch>): Promise<unknown> {
  const response = await googleFetch(...request);
  return response.json().catch((cause: unknown) => {
    throw new Error('Gemini’s answer did not arrive whole. Check your connection, then try again.', { cause });
  });
}

export const generateGeminiContent = (apiKey: string, model: string, body: GeminiRequestBody): Promise<unknown> =>
  askUntilTaken(() => googleJson(`/v1beta/models/${model}:generateContent`, apiKey, { method: 'POST', body }));

export const finishReasonOf = (response: unknown): unknown => valueAt(response, 'candidates', 0, 'finishReason');

/** Why Gemini blocked the question, or broke off its answer, as a sentence; null for an answer. */
export function geminiRefusal(response: unknown): string | null {
  const ending = asText(finishReasonOf(response)).replace(/^FINISH_REASON_/, '');
  const brokenOff = ['', 'STOP', 'MAX_TOKENS', 'UNSPECIFIED'].includes(ending) ? '' : ending;
  return declinedSentence('Gemini', asText(valueAt(response, 'promptFeedback', 'blockReason')) || brokenOff) || null;
}

export function isCompleteAnswer(response: unknown): boolean {
  if (asList(valueAt(response, 'candidates')).length === 0) return false;
  const reason = finishReasonOf(response);
  return !reason || reason === 'STOP' || reason === 'FINISH_REASON_STOP';
}
