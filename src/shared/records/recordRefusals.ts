import type { BibleSubjectKind } from '../types/facts/bible';

const NOUNS: Partial<Record<BibleSubjectKind, string>> = {
  story_arc: 'arc',
  reference: 'reference note',
  lexicon: 'term',
  setup_payoff: 'setup',
};

/** What a record of the kind is called in a sentence. */
const nounOf = (kind: BibleSubjectKind): string => NOUNS[kind] ?? kind;
const withArticle = (noun: string): string => `${/^[aeiou]/.test(noun) ? 'an' : 'a'} ${noun}`;

export const notFoundMessage = (kind: BibleSubjectKind, name: string): string =>
  `There is no ${nounOf(kind)} called "${name}".`;
export const nameTakenMessage = (kind: BibleSubjectKind, name: string): string =>
  `There is already ${withArticle(nounOf(kind))} called "${name}".`;
export const nameMissingMessage = (kind: BibleSubjectKind): string =>
  `${withArticle(nounOf(kind)).replace('a', 'A')} needs a name.`;

const COLLISION = ' already exists — if they are the same ';

export const renameCollisionMessage = (kind: BibleSubjectKind, name: string): string =>
  `a ${kind} named "${name}"${COLLISION}${kind}, merge this one into it (the offer below, or the Identity queue)`;
/** A failure crosses to the page as its sentence alone, and the editor answers this one with an offer to merge. */
export const isRenameCollision = (sentence: string): boolean => sentence.includes(COLLISION);
