import { expect, test } from 'vitest';
import { openSecretStore } from '../../desktop';
import { hasKeychain, NEEDS_KEYCHAIN, startKeychain } from './keychain';

test('a sealed secret opens after the next start, and only as it was', async ({ skip }) => {
  skip(!hasKeychain(), NEEDS_KEYCHAIN);
  await startKeychain();
  const first = openSecretStore('taleweft-test');
  expect([first.isAvailable(), first.isLocked()]).toEqual([false, true]);
  await first.unlock();
  const sealed = first.seal('sk-Ångström');
  const store = openSecretStore('taleweft-test');
  expect(store.open(sealed)).toBeNull();
  await store.unlock();
  expect(store.open(sealed)).toBe('sk-Ångström');
  expect(Buffer.from(sealed).includes('sk-')).toBe(false);
  for (const at of [0, 5, 20, sealed.length - 1]) {
    const spoilt = Uint8Array.from(sealed, (byte, place) => (place === at ? byte ^ 1 : byte));
    expect(store.open(spoilt), `with byte ${at} changed`).toBeNull();
  }
  expect(store.open(sealed.subarray(0, 10))).toBeNull();
});
