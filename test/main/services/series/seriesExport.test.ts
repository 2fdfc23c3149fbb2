import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { withTemporaryFolder } from '../../../../src/main/runs/kit/series';
import { exportSeries } from '../../../../src/main/services/series/seriesExport';

test('the copy of a series reads well, and is whole or fails', () =>
  withTemporaryFolder(async (folder) => {
    const seriesFolder = join(folder, 'series', 'salt');
    mkdirSync(join(seriesFolder, 'media'), { recursive: true });
    writeFileSync(join(seriesFolder, 'media', 'mara.png'), 'a picture');
    const dbPath = join(seriesFolder, 'taleweft.db');
    new Database(dbPath)
      .exec(`
        CREATE TABLE documents (id TEXT, title TEXT, content TEXT);
        CREATE TABLE books (id TEXT, number INTEGER);
        CREATE TABLE chapters (id TEXT, book_id TEXT, number INTEGER, title TEXT, synopsis TEXT, body_text TEXT);
        CREATE TABLE prop_profiles (name TEXT, owner TEXT, notes TEXT, weight REAL);
        INSERT INTO documents VALUES ('d1', 'René: “Où?”', 'Là.'), ('d2', ' ', NULL);
        INSERT INTO books VALUES ('b2', 2), ('b1', 1);
        INSERT INTO chapters VALUES
          ('c1', 'b2', 1, 'Glass', '', 'The second book.'),
          ('c2', 'b1', 0, 'Fog — he stays', '', 'A variant.'),
          ('c3', 'b1', 2, 'Fog', 'Mara leaves.', 'She left.'),
          ('c4', 'b1', 1, 'Read from a document', '', '');
        INSERT INTO prop_profiles VALUES
          ('Lamp', ' ', 'made of brass,' || char(13, 10) || 'dented', 0),
          (NULL, 'Mara', NULL, 2.5)`)
      .close();
    const series = {
      id: 's1',
      name: 'Salt',
      slug: 'salt',
      description: '',
      dbPath,
      screenwritersDir: '',
      createdAt: '',
      updatedAt: '',
    };

    const { destPath, ...summary } = await exportSeries(series, join(folder, 'copies'));
    expect(summary).toEqual({ documentCount: 5, bibleFiles: ['props.md'], imageCount: 1 });
    expect(readdirSync(join(destPath, 'source'))).toEqual([
      '01-René-Où.md',
      '02-d2.md',
      '03-Fog.md',
      '04-Fog-he-stays.md',
      '05-Glass.md',
    ]);
    expect(readFileSync(join(destPath, 'source', '03-Fog.md'), 'utf8')).toBe(
      '# Fog\n\nFor: Mara leaves.\n\nShe left.\n',
    );
    expect(readFileSync(join(destPath, 'source', '01-René-Où.md'), 'utf8')).toBe('# René: “Où?”\n\nLà.\n');
    expect(readFileSync(join(destPath, 'bible', 'props.md'), 'utf8')).toBe(
      [
        '# Props\n\n_2 entries._',
        '## Lamp\n- **name**: Lamp\n- **notes**: made of brass, dented\n- **weight**: 0',
        '## Row 2\n- **owner**: Mara\n- **weight**: 2.5\n',
      ].join('\n\n'),
    );

    // The author deletes the series after this: neither a copy that goes with it nor one without its pictures will do.
    await expect(exportSeries(series, seriesFolder)).rejects.toThrow('Choose another folder');
    await expect(exportSeries(series, join(folder, 'series'))).rejects.toThrow('Choose another folder');
    symlinkSync(seriesFolder, join(folder, 'link'), 'junction');
    await expect(exportSeries(series, join(folder, 'link'))).rejects.toThrow('Choose another folder');
    mkdirSync(join(folder, 'full', 'salt'), { recursive: true });
    writeFileSync(join(folder, 'full', 'salt', 'media'), 'a file where the pictures should go');
    await expect(exportSeries(series, join(folder, 'full'))).rejects.toThrow();
  }));
