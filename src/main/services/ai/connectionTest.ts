import { AI_PROVIDER_LABELS, type AiProvider, providerNeedsApiKey } from '../../../shared/ai/constants';
import { counted } from '../../../shared/common/counted';
import { asList, asRecord, asText, messageOf, parseJson } from '../../../shared/common/unknownValues';
import type { KeyTestResult, ListedModel } from '../../../shared/types/ai/ai';
import {
  assertProvider,
  keySourceOf,
  maskKey,
  missingKeyMessage,
  resolveApiKey,
  resolveProviderHost,
  sendableKey,
  unlockKeyOf,
} from './apiKey';
import { geminiApiRoot } from './gemini/geminiClient';
import { batchCapable } from './modelLinks/families';
import { withServerWords } from './ollama/localServer';
import { claudeClient } from './providerClients';
import { ledElsewhereSentence, providerFetch } from './providerFetch';
import { serverWords } from './serverWords';

/** A provider is tested by asking for its list of models, which costs nothing. */

const KEYED_LIMIT_SECONDS = 10;
const LOCAL_LIMIT_SECONDS = 4;
const MOST_QUOTED = 300;

/** The entries of `models` in a JSON body; none when it is anything else. */
const modelEntriesOf = (body: string) => asList(asRecord(parseJson(body)).models).map(asRecord);

const wordsOf = async (response: Response): Promise<string> =>
  serverWords(await response.text().catch(() => '')).slice(0, MOST_QUOTED);

async function listClaudeModels(signal: AbortSignal): Promise<ListedModel[]> {
  const client = claudeClient({ timeout: KEYED_LIMIT_SECONDS * 1000, maxRetries: 0 });
  // The client's own limit ends with the headers; the signal covers the body as well.
  const page = await client.models.list({ limit: 1000 }, { signal });
  return page.data
    .filter(({ id }) => asText(id))
    .map(({ id, created_at: created }) => (asText(created) ? { id, created } : { id }));
}

async function listGeminiModels(key: string, signal: AbortSignal): Promise<ListedModel[]> {
  const address = `${geminiApiRoot()}/v1beta/models?pageSize=200`;
  const headers = { 'x-goog-api-key': sendableKey('google', key) };
  const response = await providerFetch('google', address, { headers, signal });
  if (!response.ok) throw Object.assign(new Error(await wordsOf(response)), { status: response.status });
  return modelEntriesOf(await response.text())
    .map(({ name, supportedGenerationMethods: methods }) => ({
      id: asText(name).replace(/^models\//, ''),
      methods: asList(methods).filter((method) => typeof method === 'string'),
    }))
    .filter(({ id }) => id !== '');
}

/** The usual failures get a sentence; any other is told in the words that it came with. */
function explainFailure(provider: AiProvider, key: string, failure: unknown, timedOut: boolean): string {
  const label = AI_PROVIDER_LABELS[provider];
  // A server may repeat the key.
  const message = messageOf(failure).replaceAll(key, () => maskKey(key));
  const status = Number(asRecord(failure).status ?? 0);
  // Google answers a wrong key with 400.
  if (status === 401 || (status === 400 && /API[ _]key/i.test(message))) {
    return `${label} did not accept this key (${status}). Copy it from the provider again, save it, then test again.`;
  }
  if (status === 429 || status >= 500) {
    return `${label} is too busy or out of order just now (${status}). Wait a moment, then test again.`;
  }
  if (status) {
    // Anthropic's client quotes the whole body behind the status.
    const words = serverWords(message.replace(/^\d{3} /, ''));
    return `${label} refused the check (${words ? `${status}: ${words}` : status}). Look at your account there, then test again.`;
  }
  if (timedOut) return `${label} did not answer within ${KEYED_LIMIT_SECONDS} seconds. Wait a moment, then test again.`;
  const unreached = asRecord(failure).cause
    ? `${label} could not be reached. Check the internet connection, then test again.`
    : message;
  return ledElsewhereSentence(label, failure) ?? unreached;
}

export async function testKeyedProvider(provider: AiProvider): Promise<KeyTestResult> {
  await unlockKeyOf(provider);
  const key = resolveApiKey(provider);
  if (!key) {
    const isLocked = keySourceOf(provider) === 'stored';
    return { ok: false, detail: isLocked ? missingKeyMessage(provider) : 'No key is set for this provider yet.' };
  }
  const signal = AbortSignal.timeout(KEYED_LIMIT_SECONDS * 1000);
  try {
    const listed = provider === 'google' ? await listGeminiModels(key, signal) : await listClaudeModels(signal);
    if (listed.length === 0) {
      const detail = `${AI_PROVIDER_LABELS[provider]} gave no list of its models. Something on the way, such as a proxy or a hotel's sign-in page, may have answered in its place.`;
      return { ok: false, detail };
    }
    const models = listed.filter((model) => batchCapable(provider, model)).map(({ id }) => id);
    return {
      ok: true,
      detail: 'This key works. No tokens were spent.',
      ...(models.length > 0 && { models: models.sort() }),
      listed,
    };
  } catch (failure) {
    return { ok: false, detail: explainFailure(provider, key, failure, signal.aborted) };
  }
}

export async function testLocalDaemon(provider: AiProvider): Promise<KeyTestResult> {
  const label = AI_PROVIDER_LABELS[provider];
  const host = resolveProviderHost(provider);
  const signal = AbortSignal.timeout(LOCAL_LIMIT_SECONDS * 1000);
  try {
    const response = await providerFetch(provider, `${host}/api/tags`, { signal });
    if (!response.ok) {
      const head = `${label} answered at ${host} but returned ${response.status} ${response.statusText}`;
      const detail = `${withServerWords(head, await wordsOf(response), MOST_QUOTED)}. Restart ${label}, then test again.`;
      return { ok: false, detail };
    }
    const models = modelEntriesOf(await response.text())
      .flatMap(({ name, model }) => asText(name) || asText(model) || [])
      .sort();
    if (models.length === 0) {
      const detail = `${label} is running at ${host}, but no models have been downloaded yet. Pull one first — for example \`ollama pull llama3.1:8b\` — then test again.`;
      return { ok: false, detail };
    }
    const detail = `${label} is running at ${host} with ${counted(models.length, 'model')} available. Nothing was spent.`;
    return { ok: true, detail, models, listed: models.map((id) => ({ id })) };
  } catch {
    const detail = signal.aborted
      ? `${label} did not answer at ${host} within ${LOCAL_LIMIT_SECONDS} seconds. Is it running?`
      : `${label} is not running at ${host}. Start it, then test again. (Set OLLAMA_HOST if it listens somewhere else.)`;
    return { ok: false, detail };
  }
}

/** Never fails for a provider that exists: what went wrong is the `detail`. */
export async function testApiKey(provider: AiProvider): Promise<KeyTestResult> {
  assertProvider(provider);
  return providerNeedsApiKey(provider) ? testKeyedProvider(provider) : testLocalDaemon(provider);
}
