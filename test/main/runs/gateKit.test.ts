import { afterEach, expect, test, vi } from 'vitest';
import {
  neutraliseProviderEnv,
  providerKeyEnvNames,
  withNeutralProviderEnv,
} from '../../../src/main/runs/kit/gateEnvNeutral';

const keys = () => providerKeyEnvNames().map((name) => process.env[name]);

afterEach(() => vi.unstubAllEnvs());

test('the key variables come back as they were, also after a failure', async () => {
  const before = ['mine', '', undefined];
  for (const [at, name] of providerKeyEnvNames().entries()) vi.stubEnv(name, before[at]);
  const failing = withNeutralProviderEnv([{ provider: 'google', key: 'K' }], () => {
    throw new Error(JSON.stringify(keys()));
  });
  await expect(failing).rejects.toThrow('[null,"K","K"]');
  expect(() => neutraliseProviderEnv([{ provider: 'ollama', key: 'K' }])).toThrow('ollama has no key variables');
  expect(keys()).toEqual(before);
});
