import { afterEach, expect, test, vi } from 'vitest';
import { resolveProviderHost } from '../../../../src/main/services/ai/apiKey';

afterEach(() => vi.unstubAllEnvs());

test.each([
  ['  ', 'http://127.0.0.1:11434'],
  ['0.0.0.0', 'http://0.0.0.0:11434'],
  ['[::1]/', 'http://[::1]:11434'],
  ['studio:8080/', 'http://studio:8080'],
  ['studio/ollama', 'http://studio/ollama'],
  ['HTTPS://studio//', 'HTTPS://studio'],
])('OLLAMA_HOST="%s" leads to %s', (named, address) => {
  vi.stubEnv('OLLAMA_HOST', named);
  expect(resolveProviderHost('ollama')).toBe(address);
});
