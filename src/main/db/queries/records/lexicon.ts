import { count, eq } from 'drizzle-orm';
import { decodeList } from '../../../../shared/common/storedValues';
import { LEXICON_FIELDS } from '../../../../shared/facts/bibleFields';
import type { LexiconTerm, LexiconTermView } from '../../../../shared/types/records/records';
import { getDatabase, inTransaction, schema } from '../../database';
import { countRows } from '../common/countRows';
import { cataloguedFields, type Field, type Given, LENIENT, recordStore } from './recordStore';

const { bibleFacts, lexiconTerms } = schema;

const wordsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((word) => typeof word === 'string' && word.trim() !== '') : [];

const words: Field = {
  write: (given) => JSON.stringify(wordsOf(typeof given === 'string' ? [given.trim()] : given)),
  read: (stored) => wordsOf(decodeList(stored)).map((word) => word.trim()),
};

const store = recordStore<LexiconTerm>()({
  table: lexiconTerms,
  fields: { ...cataloguedFields(LEXICON_FIELDS, LENIENT), variants: words, relatedTerms: words },
  readOnly: ['createdAt', 'updatedAt'],
  sorted: true,
});

export const { get: getLexiconTerm, update: updateLexiconTerm, remove: deleteLexiconTerm } = store;
const listLexiconTerms = store.list;

/** Makes a term, or adds what is given to the one that has the name already. */
export function createLexiconTerm(name: string, data: Given<LexiconTerm> = {}): void {
  const series = getDatabase();
  inTransaction(() => {
    const stamp = { updatedAt: new Date().toISOString() };
    series
      .insert(lexiconTerms)
      .values({ name, ...stamp })
      .onConflictDoUpdate({ target: lexiconTerms.name, set: stamp })
      .run();
    updateLexiconTerm(name, data);
  });
}

export const countLexiconTerms = (): number => countRows(lexiconTerms);

export function listLexiconTermViews(): LexiconTermView[] {
  const counts = getDatabase()
    .select({ name: bibleFacts.subjectRef, facts: count() })
    .from(bibleFacts)
    .where(eq(bibleFacts.subjectKind, 'lexicon'))
    .groupBy(bibleFacts.subjectRef)
    .all();
  const factsOf = new Map(counts.map(({ name, facts }) => [name, facts]));
  return listLexiconTerms().map((term) => ({ ...term, factCount: factsOf.get(term.name) ?? 0 }));
}
