import { listOf } from '../../../shared/common/storedValues';
import { CARRIED_SITES, fieldOfColumn, KIND_OF_NAMING_TABLE, SITES } from '../../../shared/identity/nameSites';
import { survivingNames } from '../../../shared/identity/survivingNames';
import type { HistoryKind, RecordSave, SavedForm } from '../../../shared/types/facts/history';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import { listRefsByNameAt } from '../../db/queries/history/recordSaves';
import { recordExists } from '../../db/queries/history/savedForms';
import { listMergeCanonicals } from '../../db/queries/map/containmentEdges';
import { type NameThenAndNow, nameAfterSteps, tellMergesOfCell } from './mergesSince';

/** An entry names others as they were called then. Since, a name may have changed, or have passed to somebody else. */

type NameNow = (name: string) => string;

/** Where nobody has the name any longer, and nobody took it over, it stays as it was saved. */
export function namesSince(entry: RecordSave, kind: MergeSubjectKind): NameNow {
  const bearers = listRefsByNameAt(entry, kind);
  const [afterSteps, survivors] = [nameAfterSteps(entry, kind), survivingNames(listMergeCanonicals(kind))];
  return (name) => {
    const [bearer, renamed] = [bearers.get(name), afterSteps(name)];
    // One that was deleted since is meant, and nobody who has its name by now.
    if (bearer !== undefined && !recordExists(kind, bearer)) return bearer;
    // What was undone since has given the note of a deletion its names back, so nobody bore them when it was made.
    if (renamed !== name || (entry.act === 'deleted' && recordExists(kind, name))) return renamed;
    return bearer ?? (recordExists(kind, name) ? name : (survivors.get(name) ?? name));
  };
}

/** The fields of a record that hold the names of others, and of which kind those are. */
const namingFieldsOf = (kind: HistoryKind) =>
  [...SITES, ...CARRIED_SITES]
    .filter(({ table }) => KIND_OF_NAMING_TABLE[table] === kind)
    .flatMap((site) => {
      const [namedKind] = site.kinds;
      return namedKind
        ? [{ site, field: fieldOfColumn(site.column), isList: site.shape === 'json-array', namedKind }]
        : [];
    });

/** Reads the names of an entry as they are now. Words that are nobody's name stay. */
export function namesNowReader(entry: RecordSave): (kind: MergeSubjectKind, name: string) => string {
  const readers = new Map<MergeSubjectKind, NameNow>();
  return (kind, name) => {
    const reader = readers.get(kind) ?? namesSince(entry, kind);
    readers.set(kind, reader);
    const nameNow = reader(name);
    return recordExists(kind, nameNow) ? nameNow : name;
  };
}

/** What an entry holds, with the names that they have now. */
export function snapshotWithNamesNow(entry: RecordSave): SavedForm {
  const { subjectKind, snapshot } = entry;
  const readName = namesNowReader(entry);
  const nameNow = (kind: MergeSubjectKind, name: unknown): unknown =>
    typeof name === 'string' && name !== '' ? readName(kind, name) : name;
  const renamed = namingFieldsOf(subjectKind as HistoryKind)
    .filter(({ field }) => field in snapshot)
    .map(({ field, isList, namedKind }) => {
      const saved = snapshot[field];
      if (!isList) return [field, nameNow(namedKind, saved)];
      return [field, [...new Set(listOf(saved).map((name) => nameNow(namedKind, name)))]];
    });
  return { ...snapshot, ...Object.fromEntries(renamed) };
}

/** Tells the merges since an entry of the names in the fields of its record, which is back under `name`. */
export function tellMergesOfFields(entry: RecordSave, name: string): void {
  const { subjectKind, snapshot } = entry;
  const readName = namesNowReader(entry);
  for (const { site, field, isList, namedKind: kind } of namingFieldsOf(subjectKind as HistoryKind)) {
    const saved = snapshot[field];
    const names = (isList ? listOf(saved) : [saved]).filter((one) => typeof one === 'string' && one !== '') as string[];
    const namesThenAndNow = names.map((then): NameThenAndNow => [then, readName(kind, then)]);
    tellMergesOfCell(
      { entry, kind, names: namesThenAndNow, record: name },
      site,
      isList ? JSON.stringify(names) : (names[0] ?? ''),
    );
  }
}
