/*
 * Rewrites the saved notes of deleted records so that they name what they named before a merge.
 * revertDeletedNotes reads the payload of one decision, turns its rows into pairs of before and
 * after, and passes them to the steps for ties and participants, then reverts the texts of single
 * fields. Each step first looks for the live row and leaves the note alone if that is still there.
 * The changes go through rewriteNote, which touches a record's latest save if that is a deletion.
 */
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
  // Tables without a kind here have no note of this sort, and a record that still exists isn't
  // read from its note.
  if (!kind || !name || hasRow(table, { name })) return;
  rewriteNote(kind, name, (snapshot) => {
    const saved = snapshot[field];
    if (typeof saved === 'string') return { ...snapshot, [field]: revertCell(saved, { oldValue, newValue }) };
    // A list is reverted in its JSON form and parsed again, so the note keeps a list. A missing
    // field counts as an empty one.
    return { ...snapshot, [field]: JSON.parse(revertCell(JSON.stringify(saved ?? []), { oldValue, newValue })) };
  });
}

/** Gives an entry of a list its old form. One that had become the same as another stands beside that one again. */
const revertEntry = <Entry>(entries: Entry[], isMeant: (entry: Entry) => boolean, oldEntry: Entry, isTwin: boolean) =>
  entries.flatMap((entry) => (isMeant(entry) ? (isTwin ? [entry, oldEntry] : [oldEntry]) : [entry]));

/**
 * One row as it stood before the merge and after it. For a twin, rowBefore was deleted because
 * rowAfter already said the same, so undoing it means two entries instead of one.
 */
interface ChangedRow {
  table: string;
  rowBefore: TableRow;
  rowAfter: TableRow;
  isTwin: boolean;
}

function revertTie({ table, rowBefore, rowAfter, isTwin }: ChangedRow): void {
  if (table !== TIES.table || hasRow(table, rowAfter)) return;
  // A tie is noted with the records at both of its ends, and either may have been deleted.
  for (const end of TIES.ends) {
    rewriteNote('character', rowAfter[end], (snapshot) => {
      const ties = (snapshot.relationships ?? []) as CharacterTie[];
      const isMeant = ({ from, to, type }: CharacterTie) =>
        from === rowAfter.from_ref && to === rowAfter.to_ref && type === rowAfter.rel_type;
      const { from_ref, to_ref, rel_type, ...details } = rowBefore;
      const filledDetails = Object.entries(details).filter(([, value]) => typeof value === 'string' && value !== '');
      // A twin takes its details from its own deleted row, since the entry in the note belongs to
      // the other one. Otherwise the entry keeps the details it has, and just its ends and type go
      // back.
      const tieFields = isTwin
        ? Object.fromEntries(filledDetails.map(([column, value]) => [fieldOfColumn(column), value]))
        : ties.find(isMeant);
      const tie = { ...tieFields, from: String(from_ref), to: String(to_ref), type: String(rel_type) };
      return { ...snapshot, relationships: revertEntry(ties, isMeant, tie, isTwin) };
    });
  }
}

/**
 * An entry is compared as a whole text, so it is tried with each ending. "character:Anna
 * (present)" goes back to "character:Ann (present)" with its role kept.
 */
const PARTICIPANT_ROLES = ['', ' (present)', ' (mentioned)'];

function revertParticipant({ table, rowBefore, rowAfter, isTwin }: ChangedRow): void {
  if (table !== 'event_participants' || hasRow('story_events', { id: rowAfter.event_id ?? null })) return;
  const [oldName, newName] = [rowBefore, rowAfter].map(({ entity_kind, entity_ref }) => `${entity_kind}:${entity_ref}`);
  rewriteNote('event', rowAfter.event_id, (snapshot) => {
    let participants = (snapshot.participants ?? []) as string[];
    for (const role of PARTICIPANT_ROLES) {
      participants = revertEntry(participants, (text) => text === newName + role, oldName + role, isTwin);
    }
    return { ...snapshot, participants };
  });
}

export function revertDeletedNotes({ payload: { rowOps, deletedRows } }: Decision): void {
  // Twins go first, while the note still holds the entry they fell together with. The other
  // changes run backwards: after A became B and B became C, the note says C, and the step from A
  // to B finds its match once C is B again.
  const changedRows: ChangedRow[] = [
    ...deletedRows.flatMap(({ table, row, duplicateOf }) =>
      duplicateOf ? [{ table, rowBefore: row, rowAfter: duplicateOf, isTwin: true }] : [],
    ),
    ...rowOps.toReversed().map(({ table, keyBefore, keyAfter }) => {
      return { table, rowBefore: keyBefore, rowAfter: keyAfter, isTwin: false };
    }),
  ];
  for (const row of changedRows) {
    revertTie(row);
    revertParticipant(row);
  }
  rowOps.toReversed().forEach(revertField);
}
