import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { closeDatabase, getRawDatabase, initDatabase, type RawDatabase } from '../../src/main/db/database';
import { searchAll } from '../../src/main/db/queries/knowledge/search';
import {
  listCharacterProfiles,
  upsertCharacterProfile,
} from '../../src/main/db/queries/records/characters/characterProfiles';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show, within } from '../kit/figures';
import { COMMON_WORD, RARE_WORD } from '../kit/longSeries';
import { longWorld } from '../kit/longWorld';
import { medianMs } from '../kit/timing';

/** Opening, saving and searching in a long series. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const copyTo = (name: string): string => {
      const path = join(folder, name);
      copyFileSync(longWorld(), path);
      return path;
    };
    const [series, bare] = [copyTo('taleweft.db'), new Database(copyTo('bare.db'))];

    withoutSearch(series);
    const firstOpen = await medianMs(1, () => initDatabase(series));
    show('first open', firstOpen, await medianMs(1, () => indexAgain(bare)));
    const laterOpen = await medianMs(5, () => {
      closeDatabase();
      initDatabase(series);
    });
    show(within(2000, 'later open'), laterOpen, await medianMs(5, () => readSchema(series)));

    const people = listCharacterProfiles().slice(0, 200);
    const save = await medianMs(people.length, (at) => upsertCharacterProfile({ ...people[at], role: `pilot ${at}` }));
    dropTriggers(bare);
    const update = bare.prepare('UPDATE character_profiles SET role = ? WHERE name = ?');
    show(
      within(50, 'saving a character'),
      save,
      await medianMs(people.length, (at) => update.run(`pilot ${at}`, people[at]?.name)),
    );

    for (const word of [COMMON_WORD, RARE_WORD]) {
      const match = getRawDatabase().prepare('SELECT rowid FROM search_index(?) ORDER BY rank LIMIT 50');
      const hits = searchAll(word, { limit: 500 }).length;
      const search = await medianMs(21, () => searchAll(word));
      show(
        within(50, `searching a ${hits < 50 ? 'rare' : 'common'} word`),
        search,
        await medianMs(21, () => match.all(word)),
      );
    }
    closeDatabase();
    bare.close();
  });

function dropTriggers(raw: RawDatabase): void {
  for (const name of raw.prepare("SELECT name FROM sqlite_master WHERE type = 'trigger'").pluck().all()) {
    raw.exec(`DROP TRIGGER ${name}`);
  }
}

/** Leaves a series as it was before anything in it could be searched. */
function withoutSearch(path: string): void {
  const raw = new Database(path);
  dropTriggers(raw);
  raw.exec('DROP TABLE search_index');
  raw.close();
}

function indexAgain(raw: RawDatabase): void {
  raw.exec(`
    BEGIN;
    CREATE VIRTUAL TABLE again USING fts5(type UNINDEXED, key UNINDEXED, title, body, tokenize = 'porter unicode61');
    INSERT INTO again SELECT * FROM search_index;
    COMMIT`);
}

function readSchema(path: string): void {
  const raw = new Database(path);
  raw.prepare('SELECT sql FROM sqlite_master').all();
  raw.close();
}
