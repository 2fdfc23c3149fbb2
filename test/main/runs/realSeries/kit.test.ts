import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { closeDatabase, openReadOnlyDatabase } from '../../../../src/main/db/database';
import {
  listCharacterNames,
  upsertCharacterProfile,
} from '../../../../src/main/db/queries/records/characters/characterProfiles';
import {
  copySeries,
  inOneTransaction,
  isIntact,
  watchDatabases,
  withOpenedSeries,
} from '../../../../src/main/runs/kit/realSeries';
import { withEmptySeries, withSeriesFile } from '../../../../src/main/runs/kit/series';
import { HEADLESS_RUNS } from '../../../../src/main/runs/runTable';

test('a copy is one file, with what the original still has in its log', () =>
  withSeriesFile(async (dbPath) => {
    upsertCharacterProfile({ name: 'Mara' });
    await copySeries(dbPath, `${dbPath}.copy`);
    closeDatabase();
    expect(existsSync(`${dbPath}.copy-wal`)).toBe(false);
    expect(await withOpenedSeries(`${dbPath}.copy`, listCharacterNames)).toEqual(['Mara']);
  }));

test('a write counts as a change, and what a reader leaves behind does not', () =>
  withSeriesFile(async (dbPath) => {
    closeDatabase();
    const watch = await watchDatabases([dbPath]);
    openReadOnlyDatabase(dbPath).exec('SELECT * FROM books').close();
    expect([existsSync(`${dbPath}-shm`), isIntact(await watch.compare())]).toEqual([true, true]);
    await withOpenedSeries(dbPath, async () => {
      upsertCharacterProfile({ name: 'Mara' });
      expect(isIntact(await watch.compare())).toBe(false);
    });
  }));

test('a repair that fails after a wait keeps nothing', () =>
  withEmptySeries(async () => {
    const repair = inOneTransaction(async () => {
      upsertCharacterProfile({ name: 'Mara' });
      await Promise.reject(new Error('the disk is full'));
    });
    await expect(repair).rejects.toThrow('the disk is full');
    expect(listCharacterNames()).toEqual([]);
  }));

test('every run that is no self-check has its row in the table of runs', () => {
  const table = readFileSync(join(import.meta.dirname, '../../../../docs/runs.md'), 'utf8');
  const tools = Object.values(HEADLESS_RUNS).flatMap((runs) => runs.filter(({ isSelfCheck }) => !isSelfCheck));
  expect(tools.map(({ variable }) => variable).filter((variable) => !table.includes(`| \`${variable}\``))).toEqual([]);
});
