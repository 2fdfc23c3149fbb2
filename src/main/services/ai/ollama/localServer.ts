import { resolveProviderHost } from '../apiKey';
import { providerFetch } from '../providerFetch';

export const LOCAL_PROVIDER = 'ollama';

export interface ServerOptions {
  /** Absent: the address that this computer's settings give. */
  host?: string;
  signal?: AbortSignal;
}

export const localHost = (host?: string): string => host ?? resolveProviderHost(LOCAL_PROVIDER);

/** One request to the local server: a POST of the body as JSON, or a GET when there is none. */
export function askLocalServer(url: string, signal: AbortSignal, body?: object): Promise<Response> {
  const post = body && { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
  return providerFetch(LOCAL_PROVIDER, url, { ...post, signal });
}

export const bodyTextOf = (response: Response): Promise<string> => response.text().catch(() => '');

export const statusOf = ({ status, statusText }: Pick<Response, 'status' | 'statusText'>): string =>
  `${status} ${statusText}`;

/** A sentence, and after it the beginning of what the server said, if anything. */
export const withServerWords = (sentence: string, words: string, atMost = 200): string =>
  words ? `${sentence} — ${words.slice(0, atMost)}` : sentence;
