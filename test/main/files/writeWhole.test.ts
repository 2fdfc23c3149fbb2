import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeWhole } from '../../../src/main/files/writeWhole';
import { withTemporaryFolder } from '../../../src/main/runs/kit/series';

test('a file can have the longest name that the disk allows', () =>
  withTemporaryFolder((folder) => {
    const name = `${'東'.repeat(84)}.md`;
    writeWhole(join(folder, name), 'Rain.');
    expect(readdirSync(folder)).toEqual([name]);
  }));
