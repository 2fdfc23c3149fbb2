import { expect, test } from 'vitest';
import { closeDatabase, getDatabase, initDatabase, schema } from '../../../src/main/db/database';

test('a record written through the typed handle gets an id and its defaults', () => {
  initDatabase(':memory:');
  const book = getDatabase().insert(schema.books).values({ number: 1, title: 'The Salt Road' }).returning().get();
  expect(book).toMatchObject({ title: 'The Salt Road', status: 'draft', titleBeforeDetect: null });
  expect(book.id).toMatch(/^[0-9a-f-]{36}$/);
  closeDatabase();
});
