import { eq, sql } from 'drizzle-orm';
import type { ChatTranscript } from '../../../../shared/types/writing/chat';
import { getDatabase, inTransaction, schema } from '../../database';
import { insertedRow } from '../common/returnedRows';

const { writingConversations } = schema;

/** A chapter's first row is its conversation. Any later one keeps a text that was set aside. */
export const getWritingConversation = (chapterId: string) =>
  getDatabase()
    .select()
    .from(writingConversations)
    .where(eq(writingConversations.chapterId, chapterId))
    .orderBy(sql`rowid`)
    .get() ?? null;

const insertRow = (chapterId: string, messages: string): string =>
  insertedRow(
    getDatabase()
      .insert(writingConversations)
      .values({ chapterId, messages })
      .returning({ id: writingConversations.id }),
  ).id;

function replaceMessages(id: string, messages: string): string {
  const updatedAt = new Date().toISOString();
  getDatabase().update(writingConversations).set({ messages, updatedAt }).where(eq(writingConversations.id, id)).run();
  return id;
}

/** Answers the id of the row. */
export function upsertWritingConversation(chapterId: string, envelope: ChatTranscript): string {
  const row = getWritingConversation(chapterId);
  const messages = JSON.stringify(envelope);
  return row ? replaceMessages(row.id, messages) : insertRow(chapterId, messages);
}

/** To a version that has no conversation of its own. */
export function passWritingConversationOn(from: string, to: string): void {
  if (getWritingConversation(to)) return;
  getDatabase()
    .update(writingConversations)
    .set({ chapterId: to })
    .where(eq(writingConversations.chapterId, from))
    .run();
}

/** Empties a chapter's conversation, and keeps what it held in a row of its own. */
export function setWritingConversationAside(chapterId: string): void {
  inTransaction(() => {
    const row = getWritingConversation(chapterId);
    if (!row) return;
    insertRow(chapterId, row.messages);
    replaceMessages(row.id, '[]');
  });
}
