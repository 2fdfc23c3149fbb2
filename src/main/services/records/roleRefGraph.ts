/*
 * Stores roles and reference notes through one factory, `notes`, called once for each kind. Writes
 * go to the row and are mirrored to the kind's own node table, and the lists and lookups read
 * those nodes. The functions ending in `Rows` are steps for a larger act; `write` and `remove` are
 * acts of their own, or touch the graph alone when no series is open.
 */
import type { KnowledgeNote, NoteKind } from '../../../shared/types/records/records';
import { deleteNote, getNote, upsertNote } from '../../db/queries/records/roleRefNotes';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import type { GraphClient } from '../graph/GraphClient';
import { deleteRecord, deleteRecordRows, putRecord, putRecordRows } from './mirroredRecords';
import { recordNodes } from './recordNodes';

/** Roles and reference notes are alike: a name with a text, which is replaced as a whole. */
function notes(kind: NoteKind, table: 'Role' | 'Reference') {
  const nodes = recordNodes<KnowledgeNote>(table);
  const records = {
    kind,
    rows: {
      // Both kinds share the same note queries, so each call has to pass `kind` to reach the right
      // notes.
      get: (name: string) => getNote(kind, name),
      upsert: ({ name, content }: KnowledgeNote) => upsertNote(kind, name, content),
      remove: (name: string) => deleteNote(kind, name),
    },
    nodes,
  };
  const writeRows = (graph: GraphClient, name: string, content: string): void =>
    putRecordRows(records, graph, name, { name, content });
  return {
    nodes,
    list: (graph: GraphClient): Promise<KnowledgeNote[]> => nodes.list(graph),
    get: (graph: GraphClient, name: string): Promise<KnowledgeNote | null> => nodes.get(graph, name),
    writeRows,
    /** As the author's own word, which no reading may write over. */
    writeByHandRows(graph: GraphClient, name: string, content: string): void {
      // Must come before the write, which replaces the old text; it is null when the note is new.
      const noteBefore = getNote(kind, name);
      writeRows(graph, name, content);
      recordAuthoredWrite(kind, name, noteBefore, { content }, 'human');
    },
    removeRows: (graph: GraphClient, name: string): void => deleteRecordRows(records, graph, name),
    write: (graph: GraphClient, name: string, content: string): Promise<void> =>
      putRecord(records, graph, name, { name, content }),
    remove: (graph: GraphClient, name: string): Promise<void> => deleteRecord(records, graph, name),
  };
}

/**
 * `createRole` and `updateRole` are the same function: a write makes the role or replaces its
 * whole text, whichever applies.
 */
export const {
  nodes: roleNodes,
  list: getRoles,
  get: getRole,
  writeRows: writeRoleRows,
  writeByHandRows: writeRoleByHandRows,
  removeRows: deleteRoleRows,
  write: createRole,
  write: updateRole,
  remove: deleteRole,
} = notes('role', 'Role');

export const {
  nodes: referenceNodes,
  list: getReferences,
  get: getReference,
  writeRows: writeReferenceRows,
  writeByHandRows: writeReferenceByHandRows,
  removeRows: deleteReferenceRows,
  write: createReference,
} = notes('reference', 'Reference');
