/*
 * Builds the sentences shown when a record is missing, its name is taken or no name was given.
 */
import type { BibleSubjectKind } from '../../../shared/types/bible';

/**
 * Kinds not listed are called by their own key, so "prop" stays "prop".
 */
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
/**
 * The first "a" is the article's own, so "an arc" becomes "An arc needs a name."
 */
export const nameMissingMessage = (kind: BibleSubjectKind): string =>
  `${withArticle(nounOf(kind)).replace('a', 'A')} needs a name.`;
