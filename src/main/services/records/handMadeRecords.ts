import type { HistoryKind } from '../../../shared/types/history';
import { SUBJECT_ROWS } from '../../db/queries/facts/subjectRows';
import { recordExists } from '../../db/queries/history/savedForms';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import { savedWrite } from '../history/savedWrites';
import { nameTakenMessage } from './recordRefusals';

/** Makes a record in its editor. Made over one that has its name, it would empty that one. */
export async function createNew(kind: HistoryKind, name: string, create: () => Promise<void>): Promise<void> {
  if (recordExists(kind, name)) throw new Error(nameTakenMessage(kind, name));
  await savedWrite(kind, name, create);
}

/** As `createNew`, for the kinds whose fields carry facts: what the author typed is her word from the start. */
export async function createByHand(
  kind: 'character' | 'location' | 'prop' | 'secret' | 'story_arc',
  name: string,
  create: () => Promise<void>,
): Promise<void> {
  await createNew(kind, name, create);
  recordAuthoredWrite(kind, name, null, SUBJECT_ROWS[kind]?.(name) ?? {}, 'human');
}
