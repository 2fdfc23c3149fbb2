import { getTableName, sql } from 'drizzle-orm';
import { check } from 'drizzle-orm/sqlite-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closeDatabase, getDatabase, getRawDatabase, schema } from '../../../src/main/db/database';
import { insertedRow } from '../../../src/main/db/queries/common/returnedRows';
import { SCENE_QUOTED_AT } from '../../../src/main/db/queries/timeline/sceneProfiles';
import { seriesTables } from '../../../src/main/db/schema';
import { createTableStatement, prose, table } from '../../../src/main/db/tables/table';
import { openEmptySeries } from '../emptySeries';

beforeAll(openEmptySeries);
afterAll(closeDatabase);

const insert = (table: string, row: object) =>
  getRawDatabase()
    .prepare(
      `INSERT INTO ${table} (${Object.keys(row).map((column) => `"${column}"`)}) VALUES (${Object.keys(row).map(() => '?')})`,
    )
    .run(Object.values(row));

const WHOSE_NAME =
  'A new table? Does it hold the name of a character, a location or a prop? Then it belongs in SITES of src/shared/identity/nameSites.ts, or a rename and a merge leave the old name in it. After that, count it here.';

test('a new series holds every table that series files travel with', () => {
  const stored = getRawDatabase()
    .prepare(`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'search\\_index\\_%' ESCAPE '\\'`)
    .pluck()
    .all();
  expect(Object.keys(schema), WHOSE_NAME).toHaveLength(101);
  expect(stored.sort()).toEqual([...seriesTables.map(getTableName), 'search_index'].sort());
  expect(stored, WHOSE_NAME).toHaveLength(107);
});

test('a record written through the typed handle gets an id and its defaults', () => {
  const book = insertedRow(
    getDatabase().insert(schema.books).values({ number: 1, title: 'The Salt Road' }).returning(),
  );
  expect(book).toMatchObject({ title: 'The Salt Road', status: 'draft', titleBeforeDetect: null });
  expect(book.id).toMatch(/^[0-9a-f-]{36}$/);
});

const fact = { id: 'age', subject_kind: 'character', subject_ref: 'Mara', field: 'age', origin: 'revealed' };
const replaced = { id: 's', subject_kind: 'lexicon', subject_ref: 'glim', field: 'usage', superseded_by: 'human' };
const claim = { id: 'q', claim_key: 'k', subject_kind: 'prop', subject_ref: 'Chart', field: 'origin', claim: 'Old.' };
const place = { id: 'p', name: 'Harbour', place_kind: 'unknown', position_source: 'registered' };

test.each([
  { table: 'bible_facts', row: fact, column: 'subject_kind', word: 'dialog' },
  { table: 'bible_facts', row: { ...fact, id: 'role', field: 'role' }, column: 'unwritten_source', word: 'hearsay' },
  { table: 'bible_fact_evidence', row: { id: 'e', fact_id: 'age' }, column: 'locator', word: 'somewhere' },
  { table: 'superseded_records', row: replaced, column: 'superseded_by', word: 'nobody' },
  { table: 'citation_review_queue', row: claim, column: 'verdict', word: 'perhaps' },
  { table: 'ingestion_candidates', row: { id: 'c', candidate_type: 'prop' }, column: 'status', word: 'lost' },
  { table: 'story_events', row: { id: 'v', seq_index: 1.5, anchor_kind: null }, column: 'anchor_kind', word: 'guess' },
  { table: 'map_places', row: place, column: 'place_kind', word: 'swamp' },
  { table: 'collection_info', row: { id: 1, settings_json: '{}', saved_at: '' }, column: 'id', word: 2 },
])('$table refuses the $column $word', ({ table, row, column, word }) => {
  insert(table, row);
  expect(() => getRawDatabase().prepare(`UPDATE ${table} SET ${column} = ?`).run(word)).toThrow(
    'CHECK constraint failed',
  );
});

test('a thing is inside another once, and once more for every range of scenes', () => {
  const edge = { child_kind: 'prop', child_ref: 'Chart', parent_kind: 'frame', parent_ref: 'Mermaid', source: 'human' };
  insert('containment_edges', { id: 'always', ...edge });
  insert('containment_edges', { id: 'once', ...edge, from_event_id: 'storm' });
  expect(() => insert('containment_edges', { id: 'again', ...edge })).toThrow('UNIQUE constraint failed');
});

test('a deleted fact takes its passages along', () => {
  insert('bible_facts', { ...fact, id: 'gone', field: 'build' });
  insert('bible_fact_evidence', { id: 'gone too', fact_id: 'gone' });
  getRawDatabase().prepare(`DELETE FROM bible_facts WHERE id = 'gone'`).run();
  expect(getRawDatabase().prepare(`SELECT id FROM bible_fact_evidence WHERE id = 'gone too'`).get()).toBeUndefined();
});

test('the quotations of a scene are found by its facts, not among those of a whole book', () => {
  const steps = getRawDatabase()
    .prepare(
      `EXPLAIN QUERY PLAN ${getDatabase().select({ at: SCENE_QUOTED_AT }).from(schema.sceneProfiles).toSQL().sql}`,
    )
    .all();
  expect(steps).toContainEqual(
    expect.objectContaining({ detail: 'SEARCH quote USING INDEX idx_bible_fact_evidence_fact (fact_id=?)' }),
  );
});

test('a check that stands with no column is refused, not dropped', () => {
  const shelves = table('shelves', { kind: prose() }, () => [check('shelf_kind', sql`kind <> ''`)]);
  expect(() => createTableStatement(shelves)).toThrow('"shelf_kind"');
});
