import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import type { AiProvider } from '../../../../shared/ai/constants';
import { parseJson } from '../../../../shared/common/unknownValues';
import { getDatabase, schema } from '../../database';

/** The batches whose answers have yet to be stored. */

const { sentBatches } = schema;

export interface SentBatch {
  id: string;
  taskId: string;
  provider: AiProvider;
  model: string;
  /** Null when the application ended before it had the provider's word. */
  batchId: string | null;
  purpose: unknown;
  sentAt: string;
}

/** In the order in which they were sent. */
export const listSentBatches = (): SentBatch[] =>
  getDatabase()
    .select()
    .from(sentBatches)
    .orderBy(sentBatches.sentAt)
    .all()
    .map((row) => ({ ...row, provider: row.provider as AiProvider, purpose: parseJson(row.purpose) }));

export function insertSentBatch({
  purpose,
  ...batch
}: Pick<SentBatch, 'taskId' | 'provider' | 'model' | 'purpose'>): string {
  const id = randomUUID();
  getDatabase()
    .insert(sentBatches)
    .values({ ...batch, id, purpose: JSON.stringify(purpose), sentAt: new Date().toISOString() })
    .run();
  return id;
}

export function nameSentBatch(id: string, batchId: string): void {
  getDatabase().update(sentBatches).set({ batchId }).where(eq(sentBatches.id, id)).run();
}

/** False when it was gone already. */
export const deleteSentBatch = (id: string): boolean =>
  getDatabase().delete(sentBatches).where(eq(sentBatches.id, id)).run().changes > 0;
