import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { asRecord, asText, parseJson } from '../../../../shared/common/unknownValues';
import type { StandIn } from './server';

export interface Listener {
  /** "http://127.0.0.1:" and a port. It is the base address of all three providers. */
  host: string;
  /** The model of each request whose answer has ended or was broken off, in that order. */
  closed: string[];
  stop(): Promise<void>;
}

/** Serves a stand-in on the loopback address, for other processes and for what only a real connection shows. */
export async function listenOnLoopback(standIn: StandIn): Promise<Listener> {
  const closed: string[] = [];

  async function relay(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const body = await text(incoming);
    const hangUp = new AbortController();
    outgoing.on('close', () => {
      closed.push(asText(asRecord(parseJson(body)).model));
      hangUp.abort();
    });
    const response = await standIn.fetch(`${host}${incoming.url}`, {
      method: incoming.method,
      headers: Object.entries(incoming.headers).map(([name, value]): [string, string] => [name, String(value)]),
      body: body || undefined,
      signal: hangUp.signal,
    });
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    for await (const piece of response.body ?? []) {
      if (hangUp.signal.aborted) return;
      await new Promise((written) => outgoing.write(piece, written));
    }
    outgoing.end();
  }

  const server = createServer((incoming, outgoing) => void relay(incoming, outgoing).catch(() => outgoing.destroy()));
  // Left to the client: on a busy machine the server would hang up just as the next request sets out.
  server.keepAliveTimeout = 0;
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    host,
    closed,
    async stop() {
      server.closeAllConnections();
      await once(server.close(), 'close');
    },
  };
}
