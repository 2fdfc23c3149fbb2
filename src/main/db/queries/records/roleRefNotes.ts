import { REFERENCE_FIELDS, ROLE_FIELDS } from '../../../../shared/facts/bibleFields';
import type { KnowledgeNote, NoteKind } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { cataloguedFields, LENIENT, recordStore } from './recordStore';

const notes = {
  role: recordStore<KnowledgeNote>()({ table: schema.roles, fields: cataloguedFields(ROLE_FIELDS, LENIENT) }),
  reference: recordStore<KnowledgeNote>()({
    table: schema.referenceNotes,
    fields: cataloguedFields(REFERENCE_FIELDS, LENIENT),
  }),
};

export const getNote = (kind: NoteKind, name: string): KnowledgeNote | null => notes[kind].get(name);
export const listNotes = (kind: NoteKind): KnowledgeNote[] => notes[kind].list();
export const upsertNote = (kind: NoteKind, name: string, content?: string): void =>
  notes[kind].upsert({ name, content });
export const deleteNote = (kind: NoteKind, name: string): void => notes[kind].remove(name);
