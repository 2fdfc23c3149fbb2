import { type HistoryKind, isPictured } from '../../../shared/types/facts/history';
import { refOfSavedName } from '../../db/queries/history/recordSaves';
import { recordExists } from '../../db/queries/history/savedForms';
import { listLedgerEntries } from '../../db/queries/identity/ledger';
import { RENAME_IDENTITY_CLASS } from './rename';

/** Arcs have no place in the ledger and are never merged: their History alone says where a name went. */
function renamedTo(kind: HistoryKind, name: string): string | null {
  if (!isPictured(kind)) return refOfSavedName(kind, name);
  const newest = listLedgerEntries(null, name).findLast(({ subjectKind }) => subjectKind === kind);
  return newest?.identityClass === RENAME_IDENTITY_CLASS ? newest.canonicalRef : null;
}

/**
 * What a record is called now that an editor knows by an earlier name. The name itself, when it stands or when the record
 * was merged or deleted: whoever writes it then is refused.
 */
export function nameNow(kind: HistoryKind, name: string): string {
  const names = [name];
  for (const currentName of names) {
    if (recordExists(kind, currentName)) return currentName;
    const newName = renamedTo(kind, currentName);
    if (newName !== null && !names.includes(newName)) names.push(newName);
  }
  return name;
}
