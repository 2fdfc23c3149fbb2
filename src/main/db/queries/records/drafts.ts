import type { KnowledgeDraft } from '../../../../shared/types/records';
import { schema } from '../../database';
import { coerceNumber, LENIENT, recordStore } from './recordStore';

export const {
  get: getDraft,
  list: listDrafts,
  upsert: upsertDraft,
  remove: deleteDraft,
} = recordStore<KnowledgeDraft>({
  table: schema.drafts,
  key: 'filename',
  fields: {
    episodeNumber: { write: coerceNumber, column: 'chapterNumber' },
    version: { write: coerceNumber },
    stage: { write: LENIENT.text },
    content: { write: LENIENT.text },
  },
  shown: ['createdAt', 'updatedAt'],
});
