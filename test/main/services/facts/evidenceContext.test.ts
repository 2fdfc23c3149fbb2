/*
 * Checks how a stored citation is shown with the text around it, or with a reason why it can't be.
 * Each test gets a fresh document, and cite() stores a fact with one piece of evidence on it and
 * returns that evidence's id for resolveEvidenceContext. An unresolved citation comes back as a
 * result with a reason, not as an error.
 */
import { beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import { upsertFact } from '../../../../src/main/db/queries/facts/bibleFacts';
import { insertDocumentIfNew, setReplacedBy } from '../../../../src/main/db/queries/facts/documents';
import { resolveEvidenceContext } from '../../../../src/main/services/facts/evidenceContext';
import { emptySeriesForEachTest } from '../../emptySeries';

/**
 * The emoji stands before the quote so that code points and string units differ: the quote starts
 * at code point 13 but at string index 14.
 */
const BOOK = 'Dawn 🚀 came. Mara took the helm. The crew slept.';
const quote = 'Mara took the helm';
/**
 * Spreading a string into an array splits it by code points, which gives 13. The quote itself is
 * plain text, so its length of 18 can be added directly, giving 31.
 */
const charStart = [...BOOK.slice(0, BOOK.indexOf(quote))].length;
const span = { charStart, charEnd: charStart + quote.length };
let documentId: string;

emptySeriesForEachTest();
beforeEach(() => {
  const text = { content: BOOK, contentHash: 'book', byteSize: 0, codepointLength: [...BOOK].length };
  documentId = insertDocumentIfNew({ title: 'The Salt Road', ...text }).id;
});

/**
 * The given fields are spread last and replace the defaults, so a case names only what is broken
 * about it.
 */
function cite(evidence: object): string {
  const fact = upsertFact({
    subjectKind: 'character',
    subjectRef: 'Mara',
    field: 'occupation',
    assertedValue: 'pilot',
    origin: 'imported',
    confidence: 'high',
    evidence: [{ documentId, quote, ...span, ...evidence }],
  });
  // Evidence with the locator "context" is no citation and may be listed apart from the rest, so
  // both lists are searched.
  return [...fact.evidence, ...fact.context][0]?.id ?? '';
}

test('a citation is shown with whole words and sentences around it', () => {
  // The text before is widened to the whole word "came." but not to its sentence, while the text
  // after runs on to the end of its sentence.
  expect(resolveEvidenceContext(cite({ locator: 'chunk' }), 3)).toMatchObject({
    documentTitle: 'The Salt Road',
    locator: 'chunk',
    before: 'came. ',
    quote,
    after: '. The crew slept.',
    resolved: true,
    unresolvedReason: '',
  });
});

// The last two cases differ: 4000 lies beyond the text, while a start of 0 gives a span from 0 to
// 31 that exists but holds other words than the quote.
test.each([
  { evidence: { locator: 'context' }, reason: 'Not a citation', title: 'The Salt Road' },
  { evidence: { documentId: null }, reason: 'records no source document', title: null },
  { evidence: { documentId: 'gone' }, reason: 'no longer in the database', title: null },
  { evidence: { charEnd: null }, reason: 'records no span', title: 'The Salt Road' },
  { evidence: { charEnd: 4000 }, reason: 'falls outside the document', title: 'The Salt Road' },
  { evidence: { charStart: 0 }, reason: 'no longer matches', title: 'The Salt Road' },
])('a citation that can not be shown says why: $reason', ({ evidence, reason, title }) => {
  const context = resolveEvidenceContext(cite(evidence));
  // The quote is stored with the evidence, so it can be shown even when its place in the document
  // can't.
  expect(context).toMatchObject({ resolved: false, documentTitle: title, before: '', quote, after: '' });
  expect(context.unresolvedReason).toContain(reason);
});

test('a passage says when it is from an earlier draft', () => {
  const citation = cite({});
  setReplacedBy([documentId], 'next');
  // The date is the day the test runs, so only its shape is compared.
  const documentTitle = expect.stringMatching(/^The Salt Road \(earlier draft, added \d{4}-\d\d-\d\d\)$/);
  expect(resolveEvidenceContext(citation)).toMatchObject({ documentTitle, resolved: true });
});

test('an unknown citation is said to be none', () => {
  getRawDatabase().exec('DELETE FROM bible_facts');
  expect(resolveEvidenceContext('gone')).toMatchObject({ locator: 'chunk', quote: '', resolved: false });
});
