import Database from 'better-sqlite3';
import { afterEach, expect, test } from 'vitest';
import {
  createSeries,
  deleteSeries,
  getActiveSeries,
  getSeries,
  getSeriesBySlug,
  listSeries,
  setActiveSeries,
  updateSeries,
} from '../../../src/main/db/queries/series/series';
import { closeRegistry, getRegistry, initRegistry } from '../../../src/main/db/registry';
import { withTemporaryFolder } from '../../../src/main/runs/kit/series';

afterEach(closeRegistry);

test('series rows: created, renamed without moving, listed oldest first, deleted', () => {
  initRegistry(':memory:');
  const salt = createSeries('1', { name: 'The Salt Road' }, 'the-salt-road', '/s/the-salt-road/taleweft.db', '/s/w');
  createSeries('2', { name: 'Glass', description: 'Two sisters' }, 'glass', '/s/glass/taleweft.db', '/s/w');
  getRegistry().exec("UPDATE series SET created_at = '2020-01-01 00:00:00', updated_at = '2020-01-01 00:00:00'");

  expect(salt).toMatchObject({ description: '', dbPath: '/s/the-salt-road/taleweft.db', slug: 'the-salt-road' });
  expect(updateSeries('1', {})?.updatedAt).toBe('2020-01-01 00:00:00');
  expect(updateSeries('3', { name: 'Nobody' })).toBeNull();
  const renamed = updateSeries('1', { name: 'Salt' });
  expect(renamed).toMatchObject({ name: 'Salt', slug: 'the-salt-road', description: '' });
  expect(renamed?.updatedAt).not.toBe('2020-01-01 00:00:00');
  expect(listSeries().map((series) => series.id)).toEqual(['1', '2']);
  expect(() => createSeries('4', { name: 'Other glass' }, 'glass', '/x', '/x')).toThrow('UNIQUE');

  expect(getActiveSeries()).toBeNull();
  setActiveSeries('1');
  setActiveSeries('2');
  expect(getActiveSeries()).toBe('2');

  deleteSeries('2');
  expect([getSeries('2'), getSeriesBySlug('glass'), getSeries('1')?.name]).toEqual([null, null, 'Salt']);
});

test('a registry of an earlier build gains the tables it lacks and keeps its rows', () =>
  withTemporaryFolder((folder) => {
    const path = `${folder}/deeper/registry.db`;
    initRegistry(path).exec("INSERT INTO registry_meta VALUES ('appearance_theme', 'light'); DROP TABLE models_seen");
    closeRegistry();
    expect(() => getRegistry()).toThrow('Registry not initialized. Call initRegistry() first.');
    initRegistry(path);
    closeRegistry();
    const reader = new Database(path, { readonly: true });
    expect(reader.prepare('SELECT value FROM registry_meta').pluck().all()).toEqual(['light']);
    expect(reader.prepare('SELECT count(*) FROM models_seen').pluck().get()).toBe(0);
    reader.close();
  }));

test('deleting a source deletes its places', () => {
  const registry = initRegistry(':memory:');
  registry.exec(`
    INSERT INTO attributed_sources (id, title) VALUES ('towns', 'Towns');
    INSERT INTO gazetteer_entries (source_id, ext_id, name, name_norm, lat, lon) VALUES ('towns', '1', 'Ystad', 'ystad', 55.4, 13.8);
    DELETE FROM attributed_sources`);
  expect(registry.prepare('SELECT count(*) FROM gazetteer_entries').pluck().get()).toBe(0);
});

test('a shelf is a folder or an https address', () => {
  const follow = initRegistry(':memory:').prepare('INSERT INTO followed_shelves (id, address, kind) VALUES (?, ?, ?)');
  follow.run('1', '/shelf', 'folder');
  expect(() => follow.run('2', 'ftp://shelf', 'ftp')).toThrow('CHECK constraint failed');
});
