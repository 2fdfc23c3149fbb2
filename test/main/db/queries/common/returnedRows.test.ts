import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { enqueueCitationReview } from '../../../../../src/main/db/queries/facts/citationReviewQueue';
import { createBook, listBooks, updateBook } from '../../../../../src/main/db/queries/sections/books';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test('a write whose commit fails, as on a full disk, is never answered as saved', () => {
  const { id } = createBook({ number: 1, title: 'The Salt Road' });
  getRawDatabase().exec(`
    CREATE TABLE owner (id INTEGER PRIMARY KEY);
    CREATE TABLE debt (owner_id INTEGER REFERENCES owner (id) DEFERRABLE INITIALLY DEFERRED);
    CREATE TRIGGER inserted AFTER INSERT ON books BEGIN INSERT INTO debt VALUES (1); END;
    CREATE TRIGGER updated AFTER UPDATE ON books BEGIN INSERT INTO debt VALUES (1); END;
    CREATE TRIGGER queued AFTER INSERT ON citation_review_queue BEGIN INSERT INTO debt VALUES (1); END`);
  const claim = { claimKey: 'k', subjectKind: 'prop', subjectRef: 'Chart', field: 'origin', claim: 'Old.' } as const;

  expect(() => createBook({ number: 2, title: 'The Ford' })).toThrow('FOREIGN KEY');
  expect(() => updateBook(id, { title: 'The Ford' })).toThrow('FOREIGN KEY');
  expect(() => enqueueCitationReview(claim)).toThrow('FOREIGN KEY');
  expect(listBooks()).toMatchObject([{ title: 'The Salt Road' }]);
});
