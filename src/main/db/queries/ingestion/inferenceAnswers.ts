import { eq, sql } from 'drizzle-orm';
import { decodeList } from '../../../../shared/common/storedValues';
import { getDatabase, schema } from '../../database';

const { inferenceAnswers: answers } = schema;

/** The fields about which a model has been asked on this evidence. */
export function listAnsweredFields(evidenceKey: string): unknown[] {
  const answer = getDatabase().select().from(answers).where(eq(answers.evidenceKey, evidenceKey)).get();
  return decodeList(answer?.fields);
}

export function noteAnsweredFields(evidenceKey: string, askedFields: readonly string[]): void {
  const fields = JSON.stringify([...new Set([...listAnsweredFields(evidenceKey), ...askedFields])]);
  const values = { fields, answeredAt: sql`datetime('now')` };
  getDatabase()
    .insert(answers)
    .values({ evidenceKey, ...values })
    .onConflictDoUpdate({ target: answers.evidenceKey, set: values })
    .run();
}
