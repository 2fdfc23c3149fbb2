import { type HistoryKind, isPictured, type RecordSave } from '../../../shared/types/facts/history';
import { hasSeries } from '../../db/database';
import { byActor } from '../../db/queries/facts/factHistory';
import {
  anySaveUnder,
  latestRecordSave,
  listLatestDeletedNotes,
  moveRecordSaves,
} from '../../db/queries/history/recordSaves';
import { savedNameOf } from '../../db/queries/history/savedChanges';
import { recordExists } from '../../db/queries/history/savedForms';
import { disownedRunOf } from '../../db/queries/identity/disownedNames';
import { moveRecordLinks } from '../../db/queries/identity/recordLinks';
import { moveLeftoverTieAndSkillFacts, moveSubjectFacts } from '../../db/queries/identity/subjectFacts';

/** The note that ends the History of a deleted record. */
export function deletedNoteOf(kind: HistoryKind, ref: string): RecordSave | null {
  const latest = hasSeries() ? latestRecordSave(kind, ref) : null;
  return latest?.act === 'deleted' ? latest : null;
}

/** A name of its own for a deleted record whose name is used again: "Wren (deleted 2026-12-21)". */
export function markedNameFor(kind: HistoryKind, ref: string, note: RecordSave, isDisowned: boolean): string {
  const marked = `${ref} (${isDisowned ? 'disowned' : 'deleted'} ${note.savedAt.slice(0, 10)})`;
  const isTaken = (name: string) => recordExists(kind, name) || anySaveUnder(kind, name);
  let name = marked;
  for (let number = 2; isTaken(name); number += 1) name = `${marked} ${number}`;
  return name;
}

const BY_SETTING_ASIDE = byActor('tool', 'rename');

/** Gives another name to what a deleted record left behind. */
export function moveDeleted(kind: HistoryKind, from: string, to: string): void {
  moveRecordSaves(kind, from, to);
  // Where a record has the name already, its facts and links can't be told from the deleted one's, and stay with it.
  if (recordExists(kind, from)) return;
  if (isPictured(kind)) moveRecordLinks(kind, from, to);
  moveSubjectFacts(kind, from, to, BY_SETTING_ASIDE);
  if (kind === 'character') moveLeftoverTieAndSkillFacts(from, to, BY_SETTING_ASIDE);
}

/**
 * Makes way for a record under the name of a deleted one, so that it begins with a History and facts of its own: the old
 * ones move to a marked name, which is the answer. Null when nothing had to move.
 */
export function setAsideDeleted(kind: HistoryKind, ref: string): string | null {
  const note = deletedNoteOf(kind, ref);
  if (!note) return null;
  const marked = markedNameFor(kind, ref, note, disownedRunOf(kind, savedNameOf(note)) !== null);
  moveDeleted(kind, ref, marked);
  return marked;
}

/** Takes back what `setAsideDeleted` did, unless the record has been brought back since or the name is in use. */
export function returnSetAside(kind: HistoryKind, marked: string, ref: string): void {
  if (deletedNoteOf(kind, marked) && !anySaveUnder(kind, ref)) moveDeleted(kind, marked, ref);
}

/** Fetches the History and facts of a record that is about to return, if its name was used again since it went. */
export function reclaimSetAside(kind: HistoryKind, name: string, goneAt: string): void {
  const note = listLatestDeletedNotes().findLast(
    (note) => note.subjectKind === kind && savedNameOf(note) === name && note.savedAt >= goneAt,
  );
  if (!note || note.subjectRef === name) return;
  setAsideDeleted(kind, name);
  moveDeleted(kind, note.subjectRef, name);
}
