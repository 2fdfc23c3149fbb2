import type { Dispatcher } from 'undici';

/** Where Node's `fetch`, in whichever version, finds the connections that it uses unless told otherwise. */
const GLOBAL_DISPATCHER = Symbol.for('undici.globalDispatcher.1');

/**
 * Node's `fetch` gives up after five minutes without headers, and a local model may think for ten. So requests go to
 * its own dispatcher with both time-outs off: that one always fits its version, and knows the proxy if there is one.
 */
const WITHOUT_TIMEOUTS: Pick<Dispatcher, 'dispatch'> = {
  dispatch: (options, handler) =>
    (Reflect.get(globalThis, GLOBAL_DISPATCHER) as Dispatcher).dispatch(
      { ...options, headersTimeout: 0, bodyTimeout: 0 },
      handler,
    ),
};

/**
 * Every request to a model provider leaves through here; `_provider` says whose server is called. It waits for ever:
 * the caller sets the limit with `init.signal`. `fetch` is looked up at each call, since self-checks replace it.
 */
export function providerFetch(_provider: string, url: string | URL | Request, init?: RequestInit): Promise<Response> {
  return fetch(url, { ...init, dispatcher: WITHOUT_TIMEOUTS } as RequestInit);
}
