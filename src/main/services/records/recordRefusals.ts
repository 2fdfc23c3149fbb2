import type { HistoryKind } from '../../../shared/types/history';

const NOUNS: Partial<Record<HistoryKind, string>> = { story_arc: 'arc', reference: 'reference note' };

/** What a record of the kind is called in a sentence. */
const nounOf = (kind: HistoryKind): string => NOUNS[kind] ?? kind;
const withArticle = (noun: string): string => `${/^[aeiou]/.test(noun) ? 'an' : 'a'} ${noun}`;

export const notFoundMessage = (kind: HistoryKind, name: string): string =>
  `There is no ${nounOf(kind)} called "${name}".`;
export const nameTakenMessage = (kind: HistoryKind, name: string): string =>
  `There is already ${withArticle(nounOf(kind))} called "${name}".`;
