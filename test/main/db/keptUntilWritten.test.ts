import { join } from 'node:path';
import { expect, test } from 'vitest';
import { closeDatabase, runInSeriesContext, switchDatabase } from '../../../src/main/db/database';
import { keptUntilWritten } from '../../../src/main/db/keptUntilWritten';
import { insertRow, listTexts } from '../../../src/main/db/queries/identity/tableRows';
import { withTemporaryFolder } from '../../../src/main/runs/kit/series';

test('an answer is kept until any connection writes, and never for another series', () =>
  withTemporaryFolder(async (folder) => {
    const names = keptUntilWritten(() => listTexts('character_profiles', 'name').sort());
    const add = (name: string) => insertRow('character_profiles', { name });
    const path = join(folder, 'one.db');
    switchDatabase(path);
    expect(names()).toBe(names());
    add('Ada');
    expect(names()).toEqual(['Ada']);
    await runInSeriesContext(path, () => add('Bram'));
    expect(names()).toEqual(['Ada', 'Bram']);
    switchDatabase(join(folder, 'other.db'));
    expect(names()).toEqual([]);

    const reads = [() => Promise.reject(new Error('Busy.')), () => Promise.resolve('read')];
    const shaky = keptUntilWritten(() => reads.shift()?.());
    await expect(shaky()).rejects.toThrow('Busy.');
    expect(await shaky()).toBe('read');
    closeDatabase();
  }));
