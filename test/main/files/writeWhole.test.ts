/*
 * Writes real files in a temporary folder and then lists the folder to see what is left there.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { streamWhole, writeWhole } from '../../../src/main/files/writeWhole';
import { withTemporaryFolder } from '../../../src/main/runs/kit/series';

test('a file can have the longest name that the disk allows', () =>
  withTemporaryFolder((folder) => {
    // 84 characters of three UTF-8 bytes each and three for ".md" make 255 bytes, a common limit
    // for one name.
    const name = `${'東'.repeat(84)}.md`;
    writeWhole(join(folder, name), 'Rain.');
    expect(readdirSync(folder)).toEqual([name]);
  }));

test('what a killed write left beside its target goes with the next one', () =>
  withTemporaryFolder((folder) => {
    const path = join(folder, 'salt.taleweft');
    // This promise never settles, so awaiting the write would hang the test.
    void streamWhole(path, () => new Promise(() => {}));
    expect(readdirSync(folder)).toHaveLength(1);
    writeWhole(path, 'Rain.');
    expect(readdirSync(folder)).toEqual(['salt.taleweft']);
  }));
