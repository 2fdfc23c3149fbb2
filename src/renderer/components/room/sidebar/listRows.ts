import type { CreateKind } from '../../../../shared/records/keyChords';
import type { ListedRecords, ListKind } from '../../../../shared/records/knowledgeSidebar';
import type { DeletableKind, OpenEditor } from '../roomActions';

export interface ListRow<Row> {
  /** What a tick and a delete know it by. */
  refOf(row: Row): string;
  empty: string;
  creates?: CreateKind;
  editorOf?(row: Row): OpenEditor;
  deletes?: DeletableKind;
}

const byName = ({ name }: { name: string }): string => name;

/** What can be done with the rows of each list. Events are made on the timeline, and a secret is never deleted. */
export const LIST_ROWS: { [Kind in ListKind]: ListRow<ListedRecords[Kind]> } = {
  character: {
    refOf: byName,
    empty: 'No characters yet.',
    creates: 'character',
    editorOf: (record) => ({ kind: 'character', record }),
    deletes: 'character',
  },
  location: {
    refOf: byName,
    empty: 'No locations yet.',
    creates: 'location',
    editorOf: (record) => ({ kind: 'location', record }),
    deletes: 'location',
  },
  prop: {
    refOf: byName,
    empty: 'No props yet.',
    creates: 'prop',
    editorOf: (record) => ({ kind: 'prop', record }),
    deletes: 'prop',
  },
  arc: {
    refOf: byName,
    empty: 'No story arcs yet.',
    creates: 'story_arc',
    editorOf: (record) => ({ kind: 'story_arc', record }),
    deletes: 'story_arc',
  },
  secret: {
    refOf: byName,
    empty: 'No secrets yet.',
    creates: 'secret',
    editorOf: (record) => ({ kind: 'secret', record }),
  },
  event: { refOf: ({ id }) => id, empty: 'No events yet.' },
  draft: {
    refOf: ({ filename }) => filename,
    empty: 'No drafts yet.',
    creates: 'draft',
    editorOf: ({ filename }) => ({ kind: 'draft', name: filename }),
    deletes: 'draft',
  },
  role: {
    refOf: byName,
    empty: 'No roles yet.',
    creates: 'role',
    editorOf: ({ name }) => ({ kind: 'role', name }),
    deletes: 'role',
  },
  reference: {
    refOf: byName,
    empty: 'No references yet.',
    creates: 'reference',
    editorOf: ({ name }) => ({ kind: 'reference', name }),
    deletes: 'reference',
  },
};
