import { isDeepStrictEqual } from 'node:util';
import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { DeletedRecord, HistoryKind, RecordSave, SavedForm } from '../../../shared/types/facts/history';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import type { GraphClient } from '../../services/graph/GraphClient';
import { listDeletedRecords } from '../../services/history/readHistory';
import { savedWrite } from '../../services/history/savedWrites';
import { createCharacterRows } from '../../services/records/characters/characters';

/** What the groups of the record-history check share. */
export interface HistoryCheck {
  graph: GraphClient;
  /** The folder of the series' pictures, and the one that the author's files lie in. */
  media: string;
  incoming: string;
  /** One assertion: whether it holds, and what was found instead. */
  attempt(label: string, body: () => Promise<[holds: boolean, found?: string]>): Promise<void>;
}

/** The answer of an attempt that compares what it found with what it expected. */
export const finds = (found: unknown, expected: unknown): [holds: boolean, found: string] => [
  isDeepStrictEqual(found, expected),
  JSON.stringify(found),
];

/** Each entry of a History as its act, or the source of a save, and its method. */
export const entriesOf = (kind: HistoryKind, ref: string): string[] =>
  listRecordSaves(kind, ref).map(({ act, source, method }) => `${act ?? source}/${method}`);

export const listedAs = (name: string): DeletedRecord[] => listDeletedRecords().filter(({ ref }) => ref === name);

/** Under which a record that was deleted today is set aside. */
export const markedName = (name: string): string => `${name} (deleted ${new Date().toISOString().slice(0, 10)})`;

/** A History in a line, as a failed assertion shows it. */
export const describeSaves = (saves: readonly RecordSave[]): string =>
  saves.map(({ source, changedFields }) => `${source}[${changedFields.join()}]`).join(' · ') || '(none)';

/** Whether an entry holds the record as it is stored, and nothing else. */
export function sameAsRow(save: RecordSave | undefined, row: SavedForm | null): boolean {
  if (!save || !row) return false;
  const { createdAt, updatedAt, ...fields } = row;
  return (
    Object.keys(save.snapshot).length === Object.keys(fields).length &&
    Object.entries(fields).every(
      ([key, value]) => serializeFieldValue(save.snapshot[key]) === serializeFieldValue(value),
    )
  );
}

/** A character with the first entry of its History. */
export const makeCharacter = (graph: GraphClient, name: string, fields: { occupation?: string } = {}): Promise<void> =>
  savedWrite('character', name, () => createCharacterRows(graph, { name, ...fields }));
