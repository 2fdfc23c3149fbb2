import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { getDatabase, schema } from '../../database';

/** What the open series keeps for an outside service, as the system's secret store has sealed it. */

const { savedCredentials } = schema;
const isOf = (service: string) => eq(savedCredentials.service, service);

export function getSealedCredential(service: string): Uint8Array | null {
  const saved = getDatabase().select().from(savedCredentials).where(isOf(service)).get();
  return saved ? Buffer.from(saved.encryptedData, 'base64') : null;
}

export function setSealedCredential(service: string, sealed: Uint8Array): void {
  const set = { encryptedData: Buffer.from(sealed).toString('base64'), updatedAt: new Date().toISOString() };
  getDatabase()
    .insert(savedCredentials)
    .values({ id: randomUUID(), service, ...set })
    .onConflictDoUpdate({ target: savedCredentials.service, set })
    .run();
}

export function deleteCredential(service: string): void {
  getDatabase().delete(savedCredentials).where(isOf(service)).run();
}
