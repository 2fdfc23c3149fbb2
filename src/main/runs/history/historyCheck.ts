import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { RecordSave, SavedForm } from '../../../shared/types/history';
import type { GraphClient } from '../../services/graph/GraphClient';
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
