import { sql } from 'drizzle-orm';
import { afterEach, expect, test, vi } from 'vitest';
import { getDatabase } from '../../../../src/main/db/database';
import { failureMessage } from '../../../../src/main/services/app/failureMessage';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();
afterEach(() => vi.restoreAllMocks());

function failureOf(statement: string): unknown {
  try {
    return getDatabase().run(sql.raw(statement));
  } catch (failure) {
    return failure;
  }
}
const coded = (code: string) => Object.assign(new Error('words of its own'), { code });

test.each<[says: string, fail: () => unknown]>([
  ['already has such an entry', () => failureOf("INSERT INTO roles (name) VALUES ('Pilot'), ('Pilot')")],
  ['something it needs is missing', () => failureOf("INSERT INTO books (id) VALUES ('b')")],
  ['something that is gone', () => failureOf("INSERT INTO chapters (book_id, number, title) VALUES ('b', 1, 'Fog')")],
  ['disk could not be read or written', () => coded('SQLITE_IOERR_WRITE')],
  ['Check that its disk is connected', () => coded('SQLITE_CORRUPT_INDEX')],
  ['is damaged', () => coded('SQLITE_NOTADB')],
  ['is protected', () => coded('SQLITE_READONLY_DIRECTORY')],
  ['is busy', () => coded('SQLITE_BUSY_SNAPSHOT')],
  ['Close Taleweft and start it again', () => coded('ERR_MODULE_NOT_FOUND')],
  ['a fault in Taleweft', () => new TypeError("Cannot read properties of undefined (reading 'trim')")],
])('the author reads "%s", and the log has the original', (says, fail) => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const failure = fail();
  expect(failureMessage(failure)).toContain(says);
  expect(log.mock.calls.flat()).toContain(failure);
});

test('a sentence of our own stays, whatever caused it', () => {
  expect(failureMessage(new Error('Salt did not open.', { cause: coded('SQLITE_FULL') }))).toBe('Salt did not open.');
});
