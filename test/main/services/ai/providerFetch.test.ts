import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Agent, setGlobalDispatcher } from 'undici';
import { expect, test } from 'vitest';
import { providerFetch } from '../../../../src/main/services/ai/providerFetch';

/** Connections look at their time-outs about once a second. */
const PAUSE_MS = 2500;

test('a provider may be silent for longer than Node would wait, but a stalled download from Anthropic ends', async () => {
  setGlobalDispatcher(new Agent({ headersTimeout: 1, bodyTimeout: 1 }));
  const server = createServer((request, response) => {
    if (request.url === '/body') response.write('at ');
    setTimeout(() => response.end('last'), PAUSE_MS);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const outcomeOf = (request: Promise<Response>) =>
    request.then((response) => response.text()).catch((failure) => failure.cause.code);

  const stalled = outcomeOf(providerFetch('anthropic', `${host}/body`));
  const thinking = outcomeOf(providerFetch('anthropic', `${host}/headers`));
  const outcomes = await Promise.all(
    ['/headers', '/body'].flatMap((path) => [fetch(host + path), providerFetch('ollama', host + path)]).map(outcomeOf),
  );
  expect([await thinking, await stalled]).toEqual(['last', 'UND_ERR_BODY_TIMEOUT']);
  server.close();
  expect(outcomes).toEqual(['UND_ERR_HEADERS_TIMEOUT', 'last', 'UND_ERR_BODY_TIMEOUT', 'at last']);
});

test('neither her key nor her text follows a redirect; a question to a local model does', async () => {
  const asked: unknown[] = [];
  const server = createServer(({ url }, response) => {
    asked.push(url);
    if (url === '/elsewhere') response.end('here');
    else response.writeHead(307, { location: '/elsewhere' }).end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const ask = (provider: string) =>
    providerFetch(provider, `http://127.0.0.1:${(server.address() as AddressInfo).port}/${provider}`, {
      method: 'POST',
      body: 'Her text.',
    });
  await expect(ask('anthropic')).rejects.toThrow('another address');
  await expect(ask('google')).rejects.toThrow('another address');
  expect(await (await ask('ollama')).text()).toBe('here');
  server.close();
  expect(asked).toEqual(['/anthropic', '/google', '/ollama', '/elsewhere']);
});
