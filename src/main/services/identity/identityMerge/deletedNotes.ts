import { revertCell } from '../../../../shared/identity/nameRewrites';
import { fieldOfColumn, KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { SavedForm } from '../../../../shared/types/facts/history';
import type { RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import type { CharacterTie } from '../../../../shared/types/records/character';
import { latestRecordSave, rewriteSnapshot } from '../../../db/queries/history/recordSaves';
import { TIES } from '../../../db/queries/identity/pairRows';
import { hasRow } from '../../../db/queries/identity/tableRows';
import type { Decision } from './decisions';

/**
 * What was deleted after a merge comes back as the note of its end says, which names whoever was kept. The undo of that
 * merge finds no rows of it, and gives the note the names that the rows would have got.
 */

function rewriteNote(kind: string, ref: unknown, rewrite: (snapshot: SavedForm) => SavedForm): void {
  const note = latestRecordSave(kind, String(ref));
  if (note?.act === 'deleted') rewriteSnapshot(note.id, rewrite(note.snapshot));
}

function revertField({ table, keyAfter: { name }, column, oldValue, newValue }: RowOp): void {
  const [kind, field] = [KIND_OF_NAMING_TABLE[table], fieldOfColumn(column)];
  if (!kind || !name || hasRow(table, { name })) return;
  rewriteNote(kind, name, (snapshot) => {
    const saved = snapshot[field];
    if (typeof saved === 'string') return { ...snapshot, [field]: revertCell(saved, { oldValue, newValue }) };
    return { ...snapshot, [field]: JSON.parse(revertCell(JSON.stringify(saved ?? []), { oldValue, newValue })) };
  });
}

/** Gives an entry of a list its old form. One that had become the same as another stands beside that one again. */
const replaced = <Entry>(entries: Entry[], isMeant: (entry: Entry) => boolean, before: Entry, isTwin: boolean) =>
  entries.flatMap((entry) => (isMeant(entry) ? (isTwin ? [entry, before] : [before]) : [entry]));

interface ChangedRow {
  table: string;
  before: TableRow;
  after: TableRow;
  isTwin: boolean;
}

function revertTie({ table, before, after, isTwin }: ChangedRow): void {
  if (table !== TIES.table || hasRow(table, after)) return;
  for (const end of TIES.ends) {
    rewriteNote('character', after[end], (snapshot) => {
      const ties = (snapshot.relationships ?? []) as CharacterTie[];
      const isMeant = ({ from, to, type }: CharacterTie) =>
        from === after.from_ref && to === after.to_ref && type === after.rel_type;
      const { from_ref, to_ref, rel_type, ...details } = before;
      const said = Object.entries(details).filter(([, value]) => typeof value === 'string' && value !== '');
      const own = isTwin
        ? Object.fromEntries(said.map(([column, value]) => [fieldOfColumn(column), value]))
        : ties.find(isMeant);
      const tie = { ...own, from: String(from_ref), to: String(to_ref), type: String(rel_type) };
      return { ...snapshot, relationships: replaced(ties, isMeant, tie, isTwin) };
    });
  }
}

const PARTICIPANT_ROLES = ['', ' (present)', ' (mentioned)'];

function revertParticipant({ table, before, after, isTwin }: ChangedRow): void {
  if (table !== 'event_participants' || hasRow('story_events', { id: after.event_id ?? null })) return;
  const [was, is] = [before, after].map(({ entity_kind, entity_ref }) => `${entity_kind}:${entity_ref}`);
  rewriteNote('event', after.event_id, (snapshot) => {
    let participants = (snapshot.participants ?? []) as string[];
    for (const role of PARTICIPANT_ROLES) {
      participants = replaced(participants, (text) => text === is + role, was + role, isTwin);
    }
    return { ...snapshot, participants };
  });
}

export function revertDeletedNotes({ payload: { rowOps, deletedRows } }: Decision): void {
  const changed: ChangedRow[] = [
    ...deletedRows.flatMap(({ table, row, duplicateOf }) =>
      duplicateOf ? [{ table, before: row, after: duplicateOf, isTwin: true }] : [],
    ),
    ...rowOps.toReversed().map(({ table, keyBefore, keyAfter }) => {
      return { table, before: keyBefore, after: keyAfter, isTwin: false };
    }),
  ];
  for (const row of changed) {
    revertTie(row);
    revertParticipant(row);
  }
  rowOps.toReversed().forEach(revertField);
}
