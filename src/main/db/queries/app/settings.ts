import { eq } from 'drizzle-orm';
import { getTypedRegistry } from '../../registry';
import { registryMeta } from '../../tables/registry';

/** The settings of the installation, each a text under its key. */

export function getSetting(key: string): string | null {
  return getTypedRegistry().select().from(registryMeta).where(eq(registryMeta.key, key)).get()?.value ?? null;
}

/** For settings that have a default: null also when the registry can't be read. */
export function getSettingIfReadable(key: string): string | null {
  try {
    return getSetting(key);
  } catch {
    return null;
  }
}

export function setSetting(key: string, value: string): void {
  getTypedRegistry()
    .insert(registryMeta)
    .values({ key, value })
    .onConflictDoUpdate({ target: registryMeta.key, set: { value } })
    .run();
}

export function deleteSetting(key: string): void {
  getTypedRegistry().delete(registryMeta).where(eq(registryMeta.key, key)).run();
}

/**
 * A setting that is always one of its possible values: `coerce` turns any text into one, and null into the default.
 * Reading never fails.
 */
export const storedSetting = <T extends string | number | boolean>(key: string, coerce: (raw: unknown) => T) => ({
  resolve: (): T => coerce(getSettingIfReadable(key)),
  set(raw: unknown): T {
    const value = coerce(raw);
    setSetting(key, String(value));
    return value;
  },
});
