import { eq, sql } from 'drizzle-orm';
import type { AiProvider } from '../../../../shared/ai/constants';
import { getTypedRegistry } from '../../registry';
import { appCredentials } from '../../tables/registry';

/** The provider's key as the system's secret store has sealed it. */
export function getSealedKey(provider: AiProvider): Uint8Array | null {
  const saved = getTypedRegistry().select().from(appCredentials).where(eq(appCredentials.service, provider)).get();
  return saved ? Buffer.from(saved.encryptedData, 'base64') : null;
}

export function setSealedKey(provider: AiProvider, sealed: Uint8Array): void {
  const encryptedData = Buffer.from(sealed).toString('base64');
  getTypedRegistry()
    .insert(appCredentials)
    .values({ service: provider, encryptedData })
    .onConflictDoUpdate({ target: appCredentials.service, set: { encryptedData, updatedAt: sql`datetime('now')` } })
    .run();
}

export function deleteSealedKey(provider: AiProvider): void {
  getTypedRegistry().delete(appCredentials).where(eq(appCredentials.service, provider)).run();
}
