import {
  AI_PROVIDER_ENV_VARS,
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  type AiProvider,
  providerNeedsApiKey,
} from '../../../../shared/ai/constants';
import type { KeyStatus } from '../../../../shared/types/ai/ai';
import { deleteSealedKey, getSealedKey, setSealedKey } from '../../../db/queries/ai/credentials';
import { getInstallation } from '../../app/installation';
import { assertProvider, fromEnvironment, resolveProviderHost } from './environment';

export const resolveFromEnv = (provider: AiProvider): string | null =>
  AI_PROVIDER_ENV_VARS[provider].map(fromEnvironment).find((key) => key !== null) ?? null;

function sealedKeyOf(provider: AiProvider): Uint8Array | null {
  try {
    return getSealedKey(provider);
  } catch {
    return null;
  }
}

/**
 * Whoever is about to use a key waits for this first. The keychain may ask the author for a password, so it isn't
 * touched before, and never for an author who has saved no key.
 */
export async function unlockKeyOf(provider: AiProvider): Promise<void> {
  if (sealedKeyOf(provider)) await getInstallation().secrets.unlock();
}

export const unlockSavedKeys = async (): Promise<void> => void (await Promise.all(AI_PROVIDERS.map(unlockKeyOf)));

/** The saved key. One that this computer can't read, as after a move to another, counts as none. */
export function resolveFromStore(provider: AiProvider): string | null {
  const sealed = sealedKeyOf(provider);
  const key = sealed && getInstallation().secrets.open(sealed);
  return key?.trim() ? key : null;
}

/** Saved, and out of reach as long as the keychain is locked. */
const isKeyLocked = (provider: AiProvider): boolean =>
  sealedKeyOf(provider) !== null && getInstallation().secrets.isLocked();

/** The key in force. It belongs into a request to its provider and nowhere else. */
export const resolveApiKey = (provider: AiProvider): string | null =>
  resolveFromStore(provider) ?? resolveFromEnv(provider);

export function missingKeyMessage(provider: AiProvider = 'anthropic'): string {
  const label = AI_PROVIDER_LABELS[provider];
  if (isKeyLocked(provider)) {
    return `Your saved ${label} API key is in this computer’s keyring, which stayed locked. Try again, and type the keyring’s password when your computer asks for it.`;
  }
  return providerNeedsApiKey(provider)
    ? `No ${label} API key is set. Open Settings and add your API key, then try again.`
    : `${label} is not running on this computer. Start it, then open Settings to check the connection and pick your models.`;
}

/** No request could carry such a key, and the failure of one would quote it. */
const isUnsendable = (key: string): boolean => /[^ -~]/.test(key);

/** Only a key from the environment can fail this: no such key is ever saved. */
export function sendableKey(provider: AiProvider, key: string): string {
  if (!isUnsendable(key)) return key;
  throw new Error(
    `The ${AI_PROVIDER_LABELS[provider]} key in this computer’s environment holds a line break or a character that no key has. Correct it there, or save a key in Settings.`,
  );
}

export function requireApiKey(provider: AiProvider): string {
  const key = resolveApiKey(provider);
  if (!key) throw new Error(missingKeyMessage(provider));
  return sendableKey(provider, key);
}

/** Where the key in force comes from; a saved key goes before the environment's. This alone opens no keychain. */
export function keySourceOf(provider: AiProvider): KeyStatus['source'] {
  if (resolveFromStore(provider)) return 'stored';
  if (resolveFromEnv(provider)) return 'environment';
  return isKeyLocked(provider) ? 'stored' : 'none';
}

export function keyEnvNames(): { set: string[]; unset: string[] } {
  const names = AI_PROVIDERS.flatMap((provider) => AI_PROVIDER_ENV_VARS[provider]);
  return { set: names.filter(fromEnvironment), unset: names.filter((name) => !fromEnvironment(name)) };
}

export const maskKey = (key: string): string => (key.length < 12 ? '••••••••' : `${key.slice(0, 7)}…${key.slice(-4)}`);

export function getKeyStatus(provider: AiProvider): KeyStatus {
  assertProvider(provider);
  const key = resolveApiKey(provider);
  const source = keySourceOf(provider);
  return {
    provider,
    label: AI_PROVIDER_LABELS[provider],
    source,
    hasStoredKey: source === 'stored',
    hasEnvKey: resolveFromEnv(provider) !== null,
    maskedKey: key && maskKey(key),
    envVars: [...AI_PROVIDER_ENV_VARS[provider]],
    host: providerNeedsApiKey(provider) ? null : resolveProviderHost(provider),
  };
}

export const getAllKeyStatuses = (): KeyStatus[] => AI_PROVIDERS.map(getKeyStatus);

export async function saveApiKey(provider: AiProvider, key: string): Promise<void> {
  assertProvider(provider);
  if (!providerNeedsApiKey(provider)) {
    throw new Error(`${AI_PROVIDER_LABELS[provider]} runs on this computer and has no API key to save.`);
  }
  const trimmedKey = typeof key === 'string' ? key.trim() : '';
  if (!trimmedKey) throw new Error('That key is empty. Paste the key you copied from the provider, then save again.');
  if (isUnsendable(trimmedKey)) {
    throw new Error('That key holds a line break or a character that no key has. Copy it again, then save again.');
  }
  const { secrets } = getInstallation();
  await secrets.unlock();
  if (secrets.isLocked()) {
    throw new Error(
      'This computer’s keyring stayed locked, so the key was NOT saved. Save it again, and type the keyring’s password when your computer asks for it.',
    );
  }
  if (!secrets.isAvailable()) {
    throw new Error(
      'This computer cannot encrypt saved passwords, so the key was NOT saved. Nothing was written to disk in plain text.',
    );
  }
  setSealedKey(provider, secrets.seal(trimmedKey));
}

export function deleteApiKey(provider: AiProvider): void {
  assertProvider(provider);
  deleteSealedKey(provider);
}
