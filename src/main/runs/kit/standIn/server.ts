import type { AiProvider } from '../../../../shared/ai/constants';
import { asRecord, parseJson } from '../../../../shared/common/unknownValues';
import { anthropic } from './anthropic';
import { gemini } from './gemini';
import { ollama } from './ollama';
import { defaultScript, type Fault, type Question, type Script, type SeenRequest } from './script';
import { type Batch, Refusal, refusalOf, respond, respondRefusal, type Service, type ServiceState } from './service';

export interface StandIn {
  script: Script;
  /** Every request, in the order of arrival. */
  seen: SeenRequest[];
  /** Those that reached a model: no refusals, no releases, and one for each row of a batch. */
  questions: Question[];
  batches: Batch[];
  /** The most requests that were ever open at once. */
  mostInFlight: number;
  /** Answers a request to any address, and fails as the real `fetch` does. */
  fetch: typeof fetch;
  /** Forgets all that happened, and goes back to the first script with these changes. */
  reset(changes?: Partial<Script>): void;
}

const SERVICES: Record<AiProvider, Service> = { anthropic, google: gemini, ollama };

/** By the path alone, so that one address serves all three. */
function providerOf(path: string): AiProvider {
  if (path.includes('/v1beta/')) return 'google';
  return path.startsWith('/v1/') ? 'anthropic' : 'ollama';
}

async function readRequest(address: Parameters<typeof fetch>[0], init?: RequestInit): Promise<SeenRequest> {
  const request = new Request(address, { ...init, signal: null });
  const { method, url, headers } = request;
  const path = new URL(url).pathname;
  // A long series sends so much that decoding it once more would be measured as the application's work.
  const text = typeof init?.body === 'string' ? init.body : await request.text();
  return { provider: providerOf(path), method, url, path, headers, text, body: asRecord(parseJson(text)) };
}

const lostConnection = (): Error => new TypeError('fetch failed', { cause: new Error('other side closed') });

const noServer = (): Error =>
  new TypeError('fetch failed', { cause: Object.assign(new Error('getaddrinfo ENOTFOUND'), { code: 'ENOTFOUND' }) });

async function* firstHalfOf(response: Response): AsyncGenerator<Uint8Array> {
  const whole = Buffer.from(await response.arrayBuffer());
  yield whole.subarray(0, whole.length / 2);
  throw lostConnection();
}

async function answer(request: SeenRequest, state: ServiceState, fault: Fault): Promise<Response> {
  const service = SERVICES[request.provider];
  const refuse = (refusal: Refusal) => respondRefusal(refusal, service);
  if (fault.connection === 'offline') throw noServer();
  if (fault.connection === 'dropped') throw lostConnection();
  if (fault.response) return fault.response;
  if (fault.status) return refuse(new Refusal(fault.status, undefined, fault.retryAfter));
  const response = await service.serve(request, state).catch((failure) => refuse(refusalOf(failure)));
  if (fault.connection === 'dropped afterwards') throw lostConnection();
  return fault.connection === 'cut' ? respond(firstHalfOf(response), 'application/json') : response;
}

/** Ends with the signal's reason when that comes first. */
function wait({ delayMs, connection }: Fault, signal?: AbortSignal | null): Promise<void> {
  signal?.throwIfAborted();
  if (!delayMs && connection !== 'hangs') return Promise.resolve();
  return new Promise((resolve, reject) => {
    const timer = connection === 'hangs' ? undefined : setTimeout(resolve, delayMs);
    signal?.addEventListener('abort', () => {
      clearTimeout(timer);
      reject(signal.reason);
    });
  });
}

/** Claude, Gemini and Ollama in one, answering by a script. */
export function createStandIn(first: Partial<Script> = {}): StandIn {
  let inFlight = 0;
  const start = (changes?: Partial<Script>): Omit<StandIn, 'fetch' | 'reset'> => ({
    script: { ...defaultScript(), ...first, ...changes },
    seen: [],
    questions: [],
    batches: [],
    mostInFlight: 0,
  });

  const standIn: StandIn & ServiceState = {
    ...start(),
    reset: (changes) => void Object.assign(standIn, start(changes)),
    async ask(question) {
      const reply = await standIn.script.answer(question, standIn.questions.push(question));
      if (reply.error) throw new Refusal(500, reply.error);
      return reply;
    },
    async fetch(url, init) {
      const signal = standIn.script.ignoresCancel ? null : init?.signal;
      signal?.throwIfAborted();
      const request = await readRequest(url, init);
      standIn.seen.push(request);
      inFlight += 1;
      standIn.mostInFlight = Math.max(standIn.mostInFlight, inFlight);
      try {
        const fault = standIn.script.fault(request) ?? {};
        await wait(fault, signal);
        const response = await answer(request, standIn, fault);
        signal?.throwIfAborted();
        // A cancel also ends an answer that has begun to arrive.
        return signal
          ? new Response(response.body?.pipeThrough(new TransformStream(), { signal }), response)
          : response;
      } finally {
        inFlight -= 1;
      }
    },
  };
  return standIn;
}

/** Puts a stand-in in the place of `fetch` while the job runs. */
export async function withStandIn<T>(script: Partial<Script>, job: (standIn: StandIn) => T | Promise<T>): Promise<T> {
  const standIn = createStandIn(script);
  const real = globalThis.fetch;
  globalThis.fetch = standIn.fetch;
  try {
    return await job(standIn);
  } finally {
    globalThis.fetch = real;
  }
}
