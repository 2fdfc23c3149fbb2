import { expect, test } from 'vitest';
import { openSecretStore } from '../../desktop';
import { hasKeychain, NEEDS_KEYCHAIN, startKeychain } from './keychain';

// The keychain is looked for once in a process, so this one never has any other.
test('a keychain that was never used is no missing one', async ({ skip }) => {
  skip(!hasKeychain(), NEEDS_KEYCHAIN);
  await startKeychain({ isNew: true });
  const store = openSecretStore('taleweft-test');
  await store.unlock();
  expect([store.isAvailable(), store.isLocked(), store.backend()]).toEqual([false, true, 'Secret Service']);
});
