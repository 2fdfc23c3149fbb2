import Anthropic, { type ClientOptions } from '@anthropic-ai/sdk';
import { asRecord, asText, parseJson } from '../../../shared/common/unknownValues';
import { missingKeyMessage, resolveApiKey, sendableKey } from './apiKey';
import { modelGoneAtCallMessage } from './modelLinks/modelGone';
import { providerFetch } from './providerFetch';
import { withoutKey } from './serverWords';

type Fetch = (url: string | URL | Request, init?: RequestInit) => Promise<Response>;
export type ClaudeClientLimits = Pick<ClientOptions, 'timeout' | 'maxRetries'>;

let fetchForGates: Fetch | null = null;

/** Lets a self-check answer in Anthropic's place, until it passes null. */
export function setClaudeFetchForGates(replacement?: Fetch | null): void {
  fetchForGates = replacement ?? null;
}

/** The model that a request's JSON body names. */
const requestModel = (init?: RequestInit): string | null =>
  asText(asRecord(parseJson(asText(init?.body))).model) || null;

/** The client reports a top-level `message` as the error of the call. Any other body stays as it came. */
function withModelGoneMessage(text: string, init?: RequestInit): string {
  const body = asRecord(parseJson(text));
  const { type, message } = asRecord(body.error);
  if (type !== 'not_found_error' || typeof message !== 'string' || !/^model\b/i.test(message)) return text;
  const model = /model:\s*(\S+)/i.exec(message)?.[1] ?? requestModel(init);
  if (!model) return text;
  const words = withoutKey(message, resolveApiKey('anthropic'));
  return JSON.stringify({ ...body, message: modelGoneAtCallMessage('anthropic', model, words) });
}

/** The client's way out. It turns Anthropic's bare "not found" for a model into a sentence for the author. */
const modelNotFoundFetch = (): Fetch => async (url, init) => {
  const response = await (fetchForGates ? fetchForGates(url, init) : providerFetch('anthropic', url, init));
  if (response.status !== 404) return response;
  const text = await response.text().catch(() => '');
  const headers = new Headers(response.headers);
  // The body has been decoded, and may have grown.
  headers.delete('content-length');
  headers.delete('content-encoding');
  return new Response(withModelGoneMessage(text, init), { status: 404, statusText: response.statusText, headers });
};

const refuseWithoutKey = async (): Promise<never> => {
  throw new Error(missingKeyMessage('anthropic'));
};

export function claudeClientOptions(
  key: string | null,
  { timeout, maxRetries }: ClaudeClientLimits = {},
): ClientOptions {
  return {
    // Left to itself, the client signs in with whatever it finds on this computer, and might bill another account.
    ...(key ? { apiKey: sendableKey('anthropic', key) } : { credentials: refuseWithoutKey }),
    authToken: null,
    ...(timeout !== undefined && { timeout }),
    ...(maxRetries !== undefined && { maxRetries }),
    fetch: modelNotFoundFetch(),
  };
}

/** A client with the key that is in force now. */
export const claudeClient = (limits?: ClaudeClientLimits): Anthropic =>
  new Anthropic(claudeClientOptions(resolveApiKey('anthropic'), limits));
