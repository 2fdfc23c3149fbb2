import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';
import type { SecretStore } from './types';

const CIPHER = 'aes-256-gcm';
/** The first byte of a sealed text: how it was sealed. */
const FORM = 1;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

const KEYCHAINS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'macOS Keychain',
  win32: 'Windows Credential Manager',
  linux: 'Secret Service',
};

async function readMasterKey(applicationName: string): Promise<Buffer | null> {
  try {
    // Without a keychain service, a desktop's keys would land in memory and be gone after the next start.
    const entry = new AsyncEntry(applicationName, 'master key', { linux: { store: 'secret-service' } });
    if (!(await entry.getSecret())) await entry.setSecret(randomBytes(KEY_BYTES));
    // A keychain counts once it has shown that it keeps what it is given.
    const key = await entry.getSecret();
    return key?.length === KEY_BYTES ? Buffer.from(key) : null;
  } catch {
    return null;
  }
}

/**
 * Keeps secrets sealed by one key that lies in the system's keychain. The keychain is asked once, here; sealing and
 * opening need no wait afterwards.
 */
export async function openSecretStore(applicationName: string): Promise<SecretStore> {
  return secretStoreOf(await readMasterKey(applicationName));
}

/** The store that seals with this key of 32 bytes; without a key it keeps nothing. */
export function secretStoreOf(key: Buffer | null): SecretStore {
  return {
    isAvailable: () => key !== null,
    backend: () => (key && KEYCHAINS[process.platform]) ?? 'unknown',
    seal(text) {
      if (!key) throw new Error('This computer has no keychain that could keep a secret, so nothing was saved.');
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([Buffer.of(FORM), nonce, cipher.getAuthTag(), sealed]);
    },
    open(sealed) {
      if (!key || sealed[0] !== FORM) return null;
      const nonceEnd = 1 + NONCE_BYTES;
      const tagEnd = nonceEnd + TAG_BYTES;
      try {
        const decipher = createDecipheriv(CIPHER, key, sealed.subarray(1, nonceEnd), { authTagLength: TAG_BYTES });
        decipher.setAuthTag(sealed.subarray(nonceEnd, tagEnd));
        return Buffer.concat([decipher.update(sealed.subarray(tagEnd)), decipher.final()]).toString('utf8');
      } catch {
        return null;
      }
    },
  };
}
