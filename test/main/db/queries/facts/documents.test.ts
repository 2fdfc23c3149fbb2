import { expect, test } from 'vitest';
import {
  getDocument,
  getDocumentWho,
  insertDocumentIfNew,
  isDocumentNonCanonical,
  setDocumentKind,
  setDocumentNonCanonical,
  setDocumentWho,
} from '../../../../../src/main/db/queries/facts/documents';
import { emptySeriesForEachTest } from '../../../emptySeries';

const draft = { title: 'Draft', content: 'The tide', contentHash: 'tide', byteSize: 8, codepointLength: 8 };

emptySeriesForEachTest();

test('a text that arrives twice is one document and keeps its first title', () => {
  const { id, isNew } = insertDocumentIfNew(draft);
  expect(isNew).toBe(true);
  expect(insertDocumentIfNew({ ...draft, title: 'Again', sourcePath: '/b.txt' })).toEqual({ id, isNew: false });
  expect(getDocument(id)).toMatchObject({ ...draft, sourcePath: null, kind: 'file', nonCanonical: false, who: null });
});

test('kind and canon are set on a known document only', () => {
  const { id } = insertDocumentIfNew(draft);
  expect([setDocumentKind(id, 'prose'), setDocumentKind(id, ''), setDocumentKind('none', 'prose')]).toEqual([
    true,
    false,
    false,
  ]);
  expect(getDocument(id)?.kind).toBe('prose');
  expect([setDocumentNonCanonical(id, true), setDocumentNonCanonical('none', true)]).toEqual([true, false]);
  expect([id, '', 'none', null].map(isDocumentNonCanonical)).toEqual([true, false, false, false]);
});

test.each([
  { answer: { who: 'author', whoName: 'Mara' }, kept: null },
  { answer: { who: 'person', whoName: '  ' }, kept: null },
  { answer: { who: 'llm', whoName: ' model-7 ' }, kept: 'model-7' },
  { answer: { who: 'unknown' }, kept: null },
])('who wrote a document: $answer', ({ answer, kept }) => {
  const { id } = insertDocumentIfNew(draft);
  expect(getDocumentWho(id)).toBeNull();
  expect(setDocumentWho(id, answer)).toBe(true);
  expect(getDocumentWho(id)).toEqual({ who: answer.who, whoName: kept });
});
