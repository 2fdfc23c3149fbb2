/*
 * Reads and writes knowledge drafts through a shared record store, with the filename as key. The
 * episodeNumber of a draft is kept in the column chapterNumber.
 */
import type { KnowledgeDraft } from '../../../shared/types/records';
import { schema } from '../database';
import { GENEROUS, numberWritten, recordStore } from './recordStore';

export const {
  get: getDraft,
  list: listDrafts,
  upsert: upsertDraft,
  remove: deleteDraft,
} = recordStore<KnowledgeDraft>({
  table: schema.drafts,
  key: 'filename',
  fields: {
    episodeNumber: { write: numberWritten, column: 'chapterNumber' },
    version: { write: numberWritten },
    stage: { write: GENEROUS.text },
    content: { write: GENEROUS.text },
  },
  shown: ['createdAt', 'updatedAt'],
});
