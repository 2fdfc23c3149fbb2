import { toSafeInteger } from '../../../../shared/common/storedValues';
import type { KnowledgeDraft } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { LENIENT, recordStore } from './recordStore';

export const {
  get: getDraft,
  list: listDrafts,
  upsert: upsertDraft,
  remove: deleteDraft,
} = recordStore<KnowledgeDraft>({
  table: schema.drafts,
  key: 'filename',
  fields: {
    episodeNumber: { write: toSafeInteger, column: 'chapterNumber' },
    version: { write: toSafeInteger },
    stage: { write: LENIENT.text },
    content: { write: LENIENT.text },
  },
  shown: ['createdAt', 'updatedAt'],
});
