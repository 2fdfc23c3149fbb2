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

/** What the keychain answered: its key, or why there is none. */
type MasterKey = Buffer | 'locked' | 'absent';

async function readMasterKey(applicationName: string): Promise<MasterKey> {
  // Without a keychain service, a desktop's keys would land in memory and be gone after the next start.
  const options = { linux: { store: 'secret-service' } } as const;
  const ACCOUNT = 'master key';
  try {
    const entry = new AsyncEntry(applicationName, ACCOUNT, options);
    // A desktop where nobody has ever typed a password has a keychain with nothing in it, not even a place for keys.
    const ownPlace = AsyncEntry.withTarget(applicationName, applicationName, ACCOUNT, options);
    const stored = (await entry.getSecret()) ?? (await ownPlace.getSecret());
    if (stored) return asMasterKey(stored);
    const fresh = randomBytes(KEY_BYTES);
    const kept = await entry.setSecret(fresh).then(
      () => entry,
      async (failure) => {
        if (!/no result found/i.test(String(failure))) throw failure;
        await ownPlace.setSecret(fresh);
        return ownPlace;
      },
    );
    // A keychain counts once it has shown that it keeps what it is given.
    return asMasterKey(await kept.getSecret());
  } catch (failure) {
    return (failure as { code?: string }).code === 'NoStorageAccess' ? 'locked' : 'absent';
  }
}

const asMasterKey = (secret: ArrayLike<number> | null): MasterKey =>
  secret?.length === KEY_BYTES ? Buffer.from(secret) : 'absent';

/** Keeps secrets sealed by one key that lies in the system's keychain. Nothing touches that before `unlock`. */
export const openSecretStore = (applicationName: string): SecretStore =>
  storeWith('locked', () => readMasterKey(applicationName));

/** The store that seals with this key of 32 bytes; without a key it keeps nothing. */
export const secretStoreOf = (key: Buffer | null): SecretStore =>
  storeWith(key ?? 'absent', async () => key ?? 'absent');

function storeWith(first: MasterKey, ask: () => Promise<MasterKey>): SecretStore {
  let answer = first;
  let asking: Promise<void> | null = null;
  const keyOrNull = (): Buffer | null => (typeof answer === 'string' ? null : answer);
  return {
    async unlock() {
      if (keyOrNull()) return;
      // Several may need it at once, and the system is to ask for the password once.
      asking ??= ask().then((given) => {
        answer = given;
        asking = null;
      });
      await asking;
    },
    isAvailable: () => keyOrNull() !== null,
    isLocked: () => answer === 'locked',
    backend: () => (answer !== 'absent' && KEYCHAINS[process.platform]) || 'unknown',
    seal(text) {
      const key = keyOrNull();
      if (!key) throw new Error('This computer has no keychain that could keep a secret, so nothing was saved.');
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([Buffer.of(FORM), nonce, cipher.getAuthTag(), sealed]);
    },
    open(sealed) {
      const key = keyOrNull();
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
