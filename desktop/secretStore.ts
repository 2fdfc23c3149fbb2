import { spawn } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { createRequire } from 'node:module';
import { setTimeout as wait } from 'node:timers/promises';
import type { SecretStore } from './types';

const CIPHER = 'aes-256-gcm';
/** The first byte of a sealed text: how it was sealed. */
const FORM = 1;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** How long whoever needs a secret waits for a password to be typed. */
const ANSWER_MS = 60_000;

const KEYCHAINS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'macOS Keychain',
  win32: 'Windows Credential Manager',
  linux: 'Secret Service',
};

/** What the keychain answered: its key, or why there is none. */
type MasterKey = Buffer | 'locked' | 'absent';

interface Question {
  packagePath: string;
  applicationName: string;
  /** Kept from now on if the keychain has none yet; as hexadecimal digits. */
  fresh: string;
}

type Reply = { key: string } | { failure: string | undefined };

/** The whole program of that process. It is started from this function's text, so it can use nothing around it. */
function askKeychain(load: NodeJS.Require): void {
  async function readKey({ packagePath, applicationName, fresh }: Question): Promise<string> {
    const { AsyncEntry }: typeof import('@napi-rs/keyring') = load(packagePath);
    // Without a keychain service, a desktop's keys would land in memory and be gone after the next start.
    const options = { linux: { store: 'secret-service' } } as const;
    const entry = new AsyncEntry(applicationName, 'master key', options);
    // A desktop where nobody has ever typed a password has a keychain with nothing in it, not even a place for keys.
    const ownPlace = AsyncEntry.withTarget(applicationName, applicationName, 'master key', options);
    const storedSecret = (await entry.getSecret()) ?? (await ownPlace.getSecret());
    if (storedSecret) return Buffer.from(storedSecret).toString('hex');
    const secret = Buffer.from(fresh, 'hex');
    try {
      await entry.setSecret(secret);
    } catch (failure) {
      if (!/no result found/i.test(String(failure))) throw failure;
      await ownPlace.setSecret(secret);
    }
    // A keychain counts once it has shown that it keeps what it is given.
    return Buffer.from((await entry.getSecret()) ?? (await ownPlace.getSecret()) ?? []).toString('hex');
  }

  const reply = (message: Reply) => process.send?.(message);
  // An orderly exit would wait for the password.
  process.once('disconnect', () => process.kill(process.pid, 'SIGKILL'));
  process.once('message', (question: Question) => {
    readKey(question).then(
      (key) => reply({ key }),
      (failure) => reply({ failure: failure.code }),
    );
  });
}

/**
 * Asks in a process of its own. While the system's question stands on the screen, nothing can call the keychain off, and
 * the application could not end.
 */
function readMasterKey(applicationName: string): Promise<MasterKey> {
  const packagePath = createRequire(import.meta.url).resolve('@napi-rs/keyring');
  const child = spawn(process.execPath, ['-e', `(${askKeychain})(require)`], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
  });
  child.send({ packagePath, applicationName, fresh: randomBytes(KEY_BYTES).toString('hex') } satisfies Question);
  return new Promise((resolve) => {
    child.on('message', (reply: Reply) => {
      const key = 'key' in reply ? Buffer.from(reply.key, 'hex') : null;
      if (key) resolve(key.length === KEY_BYTES ? key : 'absent');
      else resolve('failure' in reply && reply.failure === 'NoStorageAccess' ? 'locked' : 'absent');
      child.disconnect();
    });
    child.on('error', () => resolve('absent'));
    child.on('close', () => resolve('absent'));
  });
}

/** Keeps secrets sealed by one key that lies in the system's keychain. Nothing touches that before `unlock`. */
export const openSecretStore = (applicationName: string): SecretStore =>
  storeWith('locked', () => readMasterKey(applicationName));

/** The store that seals with this key of 32 bytes; without a key it keeps nothing. */
export const secretStoreOf = (key: Buffer | null): SecretStore =>
  storeWith(key ?? 'absent', async () => key ?? 'absent');

function storeWith(firstAnswer: MasterKey, ask: () => Promise<MasterKey>): SecretStore {
  let answer = firstAnswer;
  let asking: Promise<void> | null = null;
  const keyOrNull = (): Buffer | null => (typeof answer === 'string' ? null : answer);
  return {
    async unlock() {
      if (keyOrNull()) return;
      // Several may need it at once, and the system is to ask for the password once.
      asking ??= ask().then((masterKey) => {
        answer = masterKey;
        asking = null;
      });
      // The question may stand on a screen that nobody looks at. It can still be answered afterwards.
      await Promise.race([asking, wait(ANSWER_MS, undefined, { ref: false })]);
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
