import { withListsChanged } from '../../../shared/records/listChange';
import type { SaveSource } from '../../../shared/types/facts/history';
import type { LexiconTerm } from '../../../shared/types/records/records';
import { inTransaction } from '../../db/database';
import {
  createLexiconTerm,
  deleteLexiconTerm,
  getLexiconTerm,
  updateLexiconTerm,
} from '../../db/queries/records/lexicon';
import type { Given } from '../../db/queries/records/recordStore';
import { recordAuthoredWrite } from '../facts/authoredWrites';
import { deletedWrite, savedWrite } from '../history/savedWrites';
import { requireRecordName } from './recordInput';

/** The author's own writes to the lexicon. What a tool writes goes to the rows, and is nobody's word. */

/** Makes a term or changes what is given of it. */
export function writeLexiconTerm(name: string, patch: Given<LexiconTerm>): void {
  inTransaction(() => {
    const before = getLexiconTerm(requireRecordName('lexicon', name));
    const given = withListsChanged(patch, () => before);
    if (before) updateLexiconTerm(name, given);
    else createLexiconTerm(name, given);
    const after = getLexiconTerm(name) as LexiconTerm;
    recordAuthoredWrite('lexicon', name, before, after, 'human');
  });
}

export const saveLexiconTerm = (name: string, patch: Given<LexiconTerm>, source?: SaveSource): Promise<void> =>
  savedWrite('lexicon', name, () => writeLexiconTerm(name, patch), { source });

export const removeLexiconTerm = (name: string): Promise<void> =>
  deletedWrite('lexicon', name, () => deleteLexiconTerm(name));
