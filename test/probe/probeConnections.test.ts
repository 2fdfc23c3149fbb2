import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { closeDatabase, getRawDatabase, initDatabase, readSeriesFile } from '../../src/main/db/database';
import { columnsOf, listTables, storedSql } from '../../src/main/db/upgrade/probes';
import { seedDocument } from '../../src/main/runs/ingestion/kit';

const SCRIPT = join(import.meta.dirname, '../../out/probe/probe-connections.js');

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'taleweft-probe-'));
});
afterEach(() => {
  closeDatabase();
  rmSync(folder, { recursive: true, force: true });
});

const sourceOf = (name: string): string => join(folder, 'taleweft', 'series', name, 'taleweft.db');
const copyOf = (name: string): string => join(folder, 'copies', `${name}-probe.db`);

function plant(name: string, bytes: string): void {
  mkdirSync(dirname(sourceOf(name)), { recursive: true });
  writeFileSync(sourceOf(name), bytes);
}

const probe = (names: string[], more = {}) =>
  spawnSync(process.execPath, [SCRIPT, ...names], {
    encoding: 'utf8',
    env: { APPDATA: folder, PROBE_DIR: join(folder, 'copies'), ...more },
  });

const namesOf = (kind: string) =>
  getRawDatabase().prepare('SELECT name FROM sqlite_master WHERE type = ? ORDER BY name').pluck().all(kind);

test('reports on a series that the application has open, from a copy that the application can open again', () => {
  initDatabase(sourceOf('salt'));
  getRawDatabase().exec(`
    INSERT INTO character_profiles (name) VALUES ('Mara'), ('Tobin'), ('Kessa');
    INSERT INTO character_relationships (from_ref, to_ref, rel_type) VALUES ('Tobin', 'Mara', 'FAMILY_OF')`);
  seedDocument('Salt', '# One\n\nMara met Tobin and Kessa.\n\n# Two\n\nKessa wrote to Mara.\n');
  const tables = namesOf('table');

  const { stdout, stderr, status } = probe(['gone', 'salt'], { SHOW_BLOCK: '1' });
  const [report, block] = stdout.split('\n--- RENDERED BLOCK');
  expect({ stderr, status }).toEqual({ stderr: '', status: 0 });
  expect(report).toBe(`skip gone (no db)

=== salt ===
  charactersScanned=3 chunksScanned=2
  tied=1 untied=2 pairsOmitted=0
  DETERMINISTIC: true
  untied ∩ tied = 0 (must be 0)
  top 8 targets:
       2  Kessa <-> Mara
       1  Kessa <-> Tobin
  first 4 ties (keys only):
    Tobin -RELATIVE_OF-> Mara
  KEYS ONLY? tie objects have exactly: ["from","to","relType"]
`);
  expect(block).toMatch(/^ \(\d+ chars\) ---\n.*Kessa.*\n--- \(truncated\) ---\n$/s);
  expect(getRawDatabase().prepare('SELECT rel_type FROM character_relationships').pluck().all()).toEqual(['FAMILY_OF']);

  closeDatabase();
  const added = readSeriesFile(copyOf('salt'), () => namesOf('table').filter((name) => !tables.includes(name)));
  expect(added).toEqual(['entity_version_reasons', 'version_mints']);
  initDatabase(copyOf('salt'));
  expect(namesOf('table')).toEqual(tables);
  expect(columnsOf(getRawDatabase(), 'map_places')).not.toContain('frame_id');
});

test('gives an empty file the older tables, and stops at a file that is no database', () => {
  plant('empty', '');
  plant('broken', 'not a database, though long enough to be taken for one');
  const { stdout, stderr, status } = probe(['empty', 'broken', 'never']);
  expect(stdout).toMatch(/^\n=== empty ===\n {2}charactersScanned=0 .* exactly: \[\]\n$/s);
  expect({ stderr, status }).toEqual({ stderr: 'FATAL file is not a database\n', status: 1 });

  readSeriesFile(copyOf('empty'), () => {
    const raw = getRawDatabase();
    expect(listTables(raw).filter((name) => !name.startsWith('search_index'))).toHaveLength(85);
    expect(namesOf('trigger')).toHaveLength(41);
    expect(storedSql(raw, 'table', 'bible_facts')).toMatch(/'skill'\)\).*UNIQUE \(subject_kind, subject_ref, field\)/s);
    expect(storedSql(raw, 'table', 'bible_fact_evidence')).toContain('REFERENCES bible_facts(id) ON DELETE CASCADE');
    expect([...columnsOf(raw, 'graph_layout')]).toEqual(['node_id', 'x', 'y', 'updated_at']);
  });
});
