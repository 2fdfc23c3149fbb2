import { expect, test } from 'vitest';
import { openSecretStore } from '../../desktop';

// Its own file, since the address of the session holds for the whole process.
test.runIf(process.platform === 'linux')('nothing is kept where there is no keychain', async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere';
  const store = openSecretStore('taleweft-test');
  await store.unlock();
  expect([store.isAvailable(), store.isLocked(), store.backend()]).toEqual([false, false, 'unknown']);
  expect(() => store.seal('sk-1')).toThrow('nothing was saved');
});
