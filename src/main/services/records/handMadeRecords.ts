import { nameTakenMessage } from '../../../shared/records/recordRefusals';
import type { HistoryKind } from '../../../shared/types/facts/history';
import { SUBJECT_ROWS } from '../../db/queries/facts/subjectRows';
import { recordExists } from '../../db/queries/history/savedForms';
import type { TransactionJob } from '../../db/transaction';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import { savedWrite } from '../history/savedWrites';
import { requireRecordName } from './recordInput';

/** Makes a record in its editor. Made over one that has its name, it would empty that one. */
export async function createNew<T>(kind: HistoryKind, name: string, createRows: TransactionJob<T>): Promise<T> {
  if (recordExists(kind, requireRecordName(kind, name))) throw new Error(nameTakenMessage(kind, name));
  return savedWrite<T>(kind, name, createRows);
}

/** As `createNew`, for the kinds whose fields carry facts: what the author typed is her word from the start. */
export function createByHand<T>(
  kind: 'character' | 'location' | 'prop' | 'secret' | 'story_arc',
  name: string,
  createRows: TransactionJob<T>,
): Promise<T> {
  return createNew<T>(kind, name, () => {
    const outcome = createRows();
    recordAuthoredWrite(kind, name, null, SUBJECT_ROWS[kind]?.(name) ?? {}, 'human');
    return outcome;
  });
}
