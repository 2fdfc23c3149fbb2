import { counted } from '../common/counted';
import type { LexiconTerm } from '../types/records/records';

export const LEXICON_TERM_TYPES = ['coined', 'repurposed'];
export const LEXICON_PARTS_OF_SPEECH = ['noun', 'proper noun', 'verb', 'adjective', 'adverb', 'phrase'];

/** What the author can change of a term: its name is the word as the book spells it. */
export type LexiconDraft = Omit<LexiconTerm, 'name' | 'createdAt' | 'updatedAt'>;

export const TEXT_FIELDS = [
  { field: 'definition', label: 'Definition', hint: 'What the word means in this book.' },
  {
    field: 'ordinaryMeaning',
    label: 'Ordinary meaning',
    hint: 'What it means outside this book — the contrast that makes a repurposed word legible.',
  },
  { field: 'literalGloss', label: 'Literal gloss', hint: 'What it translates to, where the text says so.' },
  { field: 'usage', label: 'Usage', hint: 'Who says it, in what register.' },
  { field: 'coinedBy', label: 'Coined by', hint: undefined },
  { field: 'firstAppearance', label: 'First appearance', hint: undefined },
] as const;

export const LIST_FIELDS = [
  { field: 'variants', label: 'Also spelled' },
  { field: 'relatedTerms', label: 'Related' },
] as const;

export const evidenceLine = (factCount: number): string =>
  factCount === 0 ? 'no recorded evidence' : counted(factCount, 'cited fact');
