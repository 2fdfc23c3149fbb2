import { eq } from 'drizzle-orm';
import type { AiProvider } from '../../../../shared/ai/constants';
import { getTypedRegistry } from '../../registry';
import { appCredentials } from '../../tables/registry';

/** The provider's key as the system's secret store has sealed it. */
export function getSealedKey(provider: AiProvider): Uint8Array | null {
  const saved = getTypedRegistry().select().from(appCredentials).where(eq(appCredentials.service, provider)).get();
  return saved ? Buffer.from(saved.encryptedData, 'base64') : null;
}
