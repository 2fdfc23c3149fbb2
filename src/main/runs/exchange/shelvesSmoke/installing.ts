import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getRawDatabase, runInSeriesContext } from '../../../db/database';
import { replaceForeignCode, viewsAndTriggersOfThisBuild } from '../../../db/queries/exchange/foreignCode';
import { importBundle } from '../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../services/exchange/bundle/writeBundle';
import { alreadyHaveIn } from '../../../services/exchange/shelves/alreadyHave';
import type { Recorder } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { countIn, failureOf, plantSeries, valueIn } from '../fixtures';
import { BOOK_HASH, BOOK_ROWS, type ShelfFixture } from './shelfFixture';

export function checkHeldTexts({ ok }: Recorder, { root, book }: ShelfFixture): void {
  writeFileSync(join(root, 'garbage.db'), 'not a database at all');
  const { byHash, unread } = alreadyHaveIn(
    [BOOK_HASH.toUpperCase(), 'f'.repeat(64)],
    [
      { name: 'Mine', dbPath: book.sourceDbPath },
      { name: 'Gone', dbPath: join(root, 'nowhere.db') },
      { name: 'Broken', dbPath: join(root, 'garbage.db') },
    ],
  );
  ok('6a. a text is found in the series that holds it', JSON.stringify(byHash) === `{"${BOOK_HASH}":["Mine"]}`, byHash);
  ok(
    '6b. a broken series is named, a missing one is not',
    unread.map(({ series }) => series).join() === 'Broken',
    unread,
  );
}

/** The last would fire during the upgrade, which puts back the kinds of tie that a file lacks. */
const FOREIGN_TRIGGERS = `
  CREATE TRIGGER evil_wipe AFTER INSERT ON documents BEGIN DELETE FROM documents; END;
  DROP TRIGGER superseded_records_ai;
  CREATE TRIGGER superseded_records_ai AFTER INSERT ON superseded_records BEGIN DELETE FROM documents; END;
  DELETE FROM relationship_types;
  CREATE TRIGGER evil_upgrade AFTER INSERT ON relationship_types BEGIN DELETE FROM documents; END;`;

async function checkTypedNames({ ok }: Recorder, file: string, userDataDir: string): Promise<void> {
  const importAs = async (nameOverride?: string) =>
    (await importBundle({ file, userDataDir, nameOverride })).series.name;
  const taken = await failureOf(importAs(' evil '));
  const names = [await importAs(), await importAs('Evil (second copy)')];
  ok(
    "8. a typed name has to be new, the file's own does not",
    taken.includes('already have a series') && names.join() === 'Evil,Evil (second copy)',
    [taken, ...names],
  );
}

export async function checkForeignCode(recorder: Recorder, root: string): Promise<void> {
  const { ok } = recorder;
  const evil = await plantSeries(root, 'Evil', 'evil', BOOK_ROWS + FOREIGN_TRIGGERS);
  const { destFile: file } = await writeBundle({ ...evil, destFile: join(root, 'evil.kelmobundle') });
  const { series, foreignCode } = await importBundle({ file, userDataDir: root });
  const sqlOf = (name: string) => valueIn(series.dbPath, `SELECT sql FROM sqlite_master WHERE name = '${name}'`);

  ok('7a. a foreign trigger is gone', sqlOf('evil_wipe') === undefined);
  const own = viewsAndTriggersOfThisBuild().find(({ name }) => name === 'superseded_records_ai');
  ok('7b. superseded_records_ai is this build’s own', own !== undefined && sqlOf(own.name) === own.sql);
  await runInSeriesContext(series.dbPath, () =>
    getRawDatabase().exec("INSERT INTO documents (id, title, content, content_hash) VALUES ('d2', 'Two', 'x', 'h2')"),
  );
  const documents = countIn(series.dbPath, 'documents');
  ok(
    '7c. none of them ran, during the import or after it, and each is reported',
    documents === 2 &&
      foreignCode.notOurs.join() === 'trigger evil_wipe,trigger superseded_records_ai,trigger evil_upgrade',
    { documents, ...foreignCode },
  );
  const honest = await withEmptySeries(() => replaceForeignCode(getRawDatabase()));
  ok('7d. an honest series has nothing foreign', honest.replaced > 0 && honest.notOurs.length === 0, honest);
  await checkTypedNames(recorder, file, root);
}
