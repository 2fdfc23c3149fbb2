import { STATUS_CODES } from 'node:http';
import type { AiProvider } from '../../../../shared/ai/constants';
import { asList, asRecord, asText } from '../../../../shared/common/unknownValues';
import type { Fault, Question, Reply, Script, SeenRequest } from './script';

/** What the providers' files share. */

export interface Batch {
  provider: AiProvider;
  id: string;
  /** One for each request, in the provider's own form. */
  rows: object[];
  createdAt: string;
  polls: number;
  cancelled: boolean;
  /** Gemini's: what the batch was created with. */
  model?: string;
  displayName?: string;
}

export interface ServiceState {
  script: Script;
  batches: Batch[];
  /** Records a question and has the script answer it. */
  ask(question: Question): Promise<Reply>;
}

export interface Service {
  /** Throws a `Refusal` where the real service refuses. */
  serve(request: SeenRequest, state: ServiceState): Promise<Response>;
  errorBody(refusal: Refusal): object;
  retryHeader?: true;
}

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message = STATUS_CODES[status] ?? 'Failed',
    readonly retryAfter?: Fault['retryAfter'],
  ) {
    super(message);
  }
}

/** For a row of a batch, which fails alone. */
export function refusalOf(failure: unknown): Refusal {
  if (failure instanceof Refusal) return failure;
  throw failure;
}

/** Node's `Response` takes the pieces of a stream from a generator, which the browser's types don't know. */
export const respond = (body: string | AsyncIterable<Uint8Array>, type: string, status = 200): Response =>
  new Response(body as BodyInit, { status, statusText: STATUS_CODES[status], headers: { 'Content-Type': type } });

export const respondJson = (body: unknown, status = 200): Response =>
  respond(JSON.stringify(body), 'application/json', status);

/** Only Claude names the time to wait in a header. */
export function respondRefusal(refusal: Refusal, { errorBody, retryHeader }: Service): Response {
  const response = respondJson(errorBody(refusal), refusal.status);
  if (retryHeader && refusal.retryAfter) response.headers.set('retry-after', String(refusal.retryAfter));
  return response;
}

export const jsonLines = (rows: object[]): string => rows.map((row) => `${JSON.stringify(row)}\n`).join('');

export const recordsOf = (list: unknown): Record<string, unknown>[] => asList(list).map(asRecord);

/** A text, or the texts among a list of blocks. */
export const textOf = (content: unknown): string =>
  asText(content) || joinTexts(recordsOf(content).map(({ text }) => asText(text)));

export const joinTexts = (texts: string[]): string => texts.filter(Boolean).join('\n\n');

export const replyText = ({ text, json }: Reply): string => text ?? (json === undefined ? '' : JSON.stringify(json));

export const CHARS_PER_TOKEN = 4;
export const tokensIn = (text: string): number => Math.max(1, Math.ceil(text.length / CHARS_PER_TOKEN));

export const tokensOf = ({ system, user }: Question, reply: Reply) => ({
  input: tokensIn(system + user),
  output: tokensIn(replyText(reply)),
  cached: 0,
  ...reply.tokens,
});

export function addBatch({ batches }: ServiceState, batch: Omit<Batch, 'createdAt' | 'polls' | 'cancelled'>): Batch {
  const added = { ...batch, createdAt: new Date().toISOString(), polls: 0, cancelled: false };
  batches.push(added);
  return added;
}

export const hasEnded = ({ polls, cancelled }: Batch, script: Script): boolean =>
  cancelled || polls > script.pollsWhileRunning;
