import { expect, test } from 'vitest';
import { openSecretStore } from '../../desktop';
import { hasKeychain, NEEDS_KEYCHAIN, startKeychain } from './keychain';

// Its own file, since the address of the session holds for the whole process.
test('a keychain that was never used is no missing one', async ({ skip }) => {
  skip(!hasKeychain(), NEEDS_KEYCHAIN);
  await startKeychain({ isNew: true });
  const store = openSecretStore('taleweft-test');
  await store.unlock();
  expect([store.isAvailable(), store.isLocked(), store.backend()]).toEqual([false, true, 'Secret Service']);
});
