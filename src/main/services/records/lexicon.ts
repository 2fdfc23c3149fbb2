/*
 * Writes lexicon terms that the author edits herself, to rows alone, with no graph to follow.
 * `saveLexiconTerm` and `removeLexiconTerm` hand their work to the history's write wrappers, while
 * `writeLexiconTerm` is the step inside a save.
 */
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
    // Read before anything is written: it decides between update and create, is the base for list
    // changes, and is the "before" of the authored record, null for a new term.
    const termBefore = getLexiconTerm(requireRecordName('lexicon', name));
    const changes = withListsChanged(patch, () => termBefore);
    if (termBefore) updateLexiconTerm(name, changes);
    else createLexiconTerm(name, changes);
    // Read back rather than built from the patch, which may hold only some of the fields.
    const termAfter = getLexiconTerm(name) as LexiconTerm;
    recordAuthoredWrite('lexicon', name, termBefore, termAfter, 'human');
  });
}

export const saveLexiconTerm = (name: string, patch: Given<LexiconTerm>, source?: SaveSource): Promise<void> =>
  savedWrite('lexicon', name, () => writeLexiconTerm(name, patch), { source });

export const removeLexiconTerm = (name: string): Promise<void> =>
  deletedWrite('lexicon', name, () => deleteLexiconTerm(name));
