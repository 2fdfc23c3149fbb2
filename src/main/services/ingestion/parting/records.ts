import { decodeList } from '../../../../shared/common/storedValues';
import { asList, asText } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS, fieldNames } from '../../../../shared/facts/bibleFields';
import {
  CARRIED_SITES,
  columnOfField,
  fieldOfColumn,
  KIND_OF_NAMING_TABLE,
  PROFILE_TABLE,
  SITES,
} from '../../../../shared/identity/nameSites';
import type { FactField } from '../../../db/queries/facts/factEvidence';
import { rowOf, updateRows } from '../../../db/queries/identity/tableRows';
import { restateFact } from '../../identity/identityMerge/restatedFacts';
import type { Joined, Told } from './names';

/**
 * After an undo, a scene may still name Beth where its findings mean Ruth, who was one with her. This puts the right names into such a
 * record.
 */
export function restoreNames(
  { subjectKind, subjectRef: name }: FactField,
  { kind, names }: Joined,
  findings: Told[],
): void {
  const isJoined = (entry: unknown): boolean => names.includes(entry as string);
  for (const { table, column, kinds, shape } of [...SITES, ...CARRIED_SITES]) {
    if (KIND_OF_NAMING_TABLE[table] !== subjectKind || !kinds.includes(kind)) continue;
    const values = findings.flatMap(({ finding }) => finding.payload[fieldOfColumn(column)]);
    const subjects = [...new Set(values.filter(isJoined))];
    const oldValue = asText(rowOf(table, { name })?.[column]);
    const isList = shape === 'json-array';
    const entries = isList ? decodeList(oldValue) : [oldValue];
    const at = entries.findIndex(isJoined);
    if (at < 0 || subjects.length === 0 || (!isList && subjects.length > 1)) continue;
    const renamed = entries.toSpliced(at, 1, ...subjects).filter((entry, place, all) => all.indexOf(entry) === place);
    const newEntries = renamed.filter((entry) => !isJoined(entry) || subjects.includes(entry));
    const newValue = isList ? JSON.stringify(newEntries) : asText(newEntries[0]);
    updateRows(table, { name }, { [column]: newValue });
    restateFact({ subject_kind: subjectKind, subject_ref: name }, { column, oldValue, newValue });
  }
}

/**
 * Gives each of those who were one the entries back that were told of it in a list, such as its aliases. Lists have no facts, so the
 * findings tell. `listAll` has all of them. To be called before the undo, and what this answers after it.
 */
export function partLists({ kind, standing, names }: Joined, findings: Told[], listAll: () => Told[]): () => void {
  const table = PROFILE_TABLE[kind];
  const listIn = (name: string, column: string): unknown[] => decodeList(rowOf(table, { name })?.[column]);
  const entriesAbout = (name: string, field: string, findings: Told[]): unknown[] =>
    findings
      .filter((one) => one.finding.candidateType === kind && one.names.includes(name))
      .flatMap(({ finding }) => asList(finding.payload[field]));
  const fields = fieldNames(BIBLE_FIELDS[kind], 'array').map((field) => {
    const list = listIn(standing, columnOfField(field));
    const toldOf = names.map((name) => ({
      name,
      // What she has taken out since was wrong for the one that was left.
      entries: entriesAbout(name, field, findings).filter((entry) => name !== names[0] || list.includes(entry)),
    }));
    return { field, toldOf };
  });
  return () => {
    for (const { field, toldOf } of fields) {
      const column = columnOfField(field);
      for (const { name, entries } of toldOf) {
        const otherList = toldOf.filter((one) => one.name !== name).flatMap((one) => one.entries);
        if (otherList.length + entries.length === 0) continue;
        const ownList = otherList.length > 0 ? entriesAbout(name, field, listAll()) : [];
        const list = listIn(name, column).filter((entry) => !otherList.includes(entry) || ownList.includes(entry));
        updateRows(table, { name }, { [column]: JSON.stringify([...new Set([...list, ...entries])]) });
      }
    }
  };
}
