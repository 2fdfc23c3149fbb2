import type { BibleSubjectKind } from '../../../shared/types/bible';
import type { HistoryKind } from '../../../shared/types/history';
import { recordExists } from '../../db/queries/savedForms';
import { SUBJECT_ROWS } from '../../db/queries/subjectRows';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import { savedWrite } from '../history/savedWrites';
import { alreadyCalled } from './recordRefusals';

/** Makes a record in its editor. Made over one that has its name, it would empty that one. */
export async function createNew(kind: HistoryKind, name: string, create: () => Promise<void>): Promise<void> {
  if (recordExists(kind, name)) throw new Error(alreadyCalled(kind, name));
  await savedWrite(kind, name, create);
}

/**
 * Tells the facts of a record that the author has just made. Of a field that she left empty she said nothing: what the
 * story tells of the name stays.
 */
export function recordFirstWords(kind: BibleSubjectKind, name: string, made: object): void {
  const said = Object.entries(made).filter(([, value]) => value !== '');
  recordAuthoredWrite(kind, name, null, Object.fromEntries(said), 'human');
}

/** As `createNew`, for the kinds whose fields carry facts: what the author typed is her word from the start. */
export async function createByHand(
  kind: 'character' | 'location' | 'prop' | 'secret' | 'story_arc',
  name: string,
  create: () => Promise<void>,
): Promise<void> {
  await createNew(kind, name, create);
  recordFirstWords(kind, name, SUBJECT_ROWS[kind]?.(name) ?? {});
}
