import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { createBook } from '../../../../src/main/db/queries/sections/books';
import { createAuthoredSection, updateSectionBody } from '../../../../src/main/db/queries/sections/sections';
import { withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { plantScene, who } from '../../../../src/main/runs/map/movementFixtures';
import { changeSeries, type Scratch, testRuns } from './harness';

const reportIn = (at: Scratch, ...path: string[]) =>
  JSON.parse(readFileSync(join(at.cwd, '.charter-run', ...path), 'utf8'));

const on = (variable: string, more = {}) => ({ variables: () => ({ [variable]: '1', ...more }) });
const damageThird = (at: Scratch) => writeFileSync(at.third, 'no database, but long enough to be looked at');

/** A later reading of the same text, by another hand, which cites Mara once more. */
const SECOND_READING = [
  `INSERT INTO ingestion_runs (id, document_id, kind, hand, started_at, chunks_submitted, output_tokens)
    SELECT 'later', id, 'ingest', 'ai', '2999', 1, 500 FROM documents`,
  "UPDATE ingestion_candidates SET run_id = 'later' WHERE title = 'Tomas Voss'",
  `UPDATE bible_facts SET subject_ref = 'Mara Voss', field = 'role'
    WHERE subject_ref = 'Tomas Voss' AND field = 'occupation'`,
];

function writeBooks(): void {
  createBook({ title: 'Empty', number: 1 });
  const section = createAuthoredSection(createBook({ title: 'Long', number: 2 }).id, 'The end');
  updateSectionBody(section.id, 'salt '.repeat(30_000));
}

testRuns([
  {
    name: 'a text that was changed by hand and a series that is damaged are both named',
    ...on('KELMO_REREAD_MEASURE'),
    says: 'REREAD_FINGERPRINT 2/2 hold · 0 series unread',
    next: [
      {
        prepare: (at) =>
          changeSeries(at.second, "UPDATE documents SET content = content || 'x'").then(() => damageThird(at)),
        ...on('KELMO_REREAD_MEASURE'),
        code: 1,
        says: ['  DIFFERS second-series · "The Salt Ledger"', '  UNREAD third-series: ', '1/2 hold · 1 series unread'],
        check: (at) => expect(reportIn(at, '89-01', 'fingerprint.json')).toMatchObject({ ok: 1, total: 2 }),
      },
      {
        // An empty file opens as a database, and must not pass for a series that was read.
        prepare(at) {
          for (const dbPath of [at.main, at.second, at.third, at.demo]) writeFileSync(dbPath, '');
        },
        ...on('KELMO_REREAD_MEASURE'),
        code: 1,
        says: 'There is no series',
      },
      { ...on('KELMO_JUMP_PACE_CENSUS'), code: 1, says: 'is not the database of a series' },
      { ...on('KELMO_READING_PACKET_MEASURE'), code: 1, says: /"documents":\[\].*"ollama":\[\{"error"/ },
    ],
  },
  {
    name: 'the sizes of packets',
    model: { localModels: { 'qwen2.5:7b': { context: 32768 } } },
    async prepare(at) {
      await changeSeries(at.main, ...SECOND_READING);
      await changeSeries(at.second, 'ALTER TABLE ingestion_runs DROP COLUMN output_tokens');
    },
    ...on('KELMO_READING_PACKET_MEASURE'),
    says: 'READING_PACKET_MEASURE {',
    check(_, output) {
      const report = JSON.parse(/^READING_PACKET_MEASURE (.*)/m.exec(output)?.[1] ?? '');
      const [{ passages, passageTokens }] = report.documents;
      expect(report).toMatchObject({
        skipped: [{ series: 'second-series' }],
        documents: [{ history: [{ at: '2999' }, { state: 'done' }] }, { history: [] }],
        ratioMedian: 500 / Math.round(passageTokens / passages),
        ollama: [{ model: 'qwen2.5:7b', trainedContext: 32768 }],
        roundTrip: { itemsIn: 4, itemsOut: 4, fieldsIn: 4, fieldsOut: 4, titlesEqual: true, payloadsEqual: true },
      });
    },
  },
  {
    name: 'a record from two readings is told from one of a single reading',
    prepare: (at) => changeSeries(at.second, ...SECOND_READING),
    ...on('KELMO_INGEST_WHO_MEASURE', { KELMO_INGEST_WHO_MEASURE_SERIES: 'second-series,gone' }),
    says: ['hands author/ai', '(no gone on this machine)', 'live files before = after: YES'],
    check(at) {
      const series = reportIn(at, '94-03', 'ingest-who-second-series_gone.json')['second-series'];
      expect(series).toMatchObject({
        documents: { disagree: 1, undeclared: 0 },
        records: { character: { records: 2, manyRuns: 1, manyDocs: 0 }, location: { records: 2, oneRun: 2 } },
        arrival: { written: 5, recordSavesAfterRollback: series.historyRows },
      });
    },
  },
  {
    name: 'the small writes leave their History, in a full series and in an empty one',
    async prepare(at) {
      await withOpenedSeries(at.second, () => plantScene(1, [who('Mara Voss'), who('Tomas Voss')]));
      await changeSeries(
        at.second,
        "INSERT INTO entity_variants (kind, ref_a, ref_b, linked_by) VALUES ('location', 'Halloway', 'Salt Tower', 'human')",
        "INSERT INTO character_relationships (from_ref, to_ref, rel_type) VALUES ('Mara Voss', 'Tomas Voss', 'SIBLING_OF')",
        'DELETE FROM prop_profiles',
      );
    },
    ...on('KELMO_SMALL_DOORS_MEASURE', { KELMO_SMALL_DOORS_MEASURE_SERIES: 'second-series,third-series' }),
    says: ['said: minted 2', 'said: rows removed 2', '── ties: none on this copy', 'live files before = after: YES'],
    check(at, output) {
      const { doors, orphansAsIs } = reportIn(at, '94-04', 'small-doors-second-series_third-series.json')[
        'second-series'
      ];
      const grew = doors.map(({ history: [before, after] }: { history: [number, number] }) => after > before);
      expect(output).not.toContain('THREW');
      expect(orphansAsIs).toMatchObject({ character: 0, prop: 1 });
      // All but the two links that aren't there, the personas that aren't linked, and the fact.
      expect([...grew.keys()].filter((door) => !grew[door])).toEqual([0, 2, 7, 8]);
    },
  },
  {
    name: 'a brief that is too long for the local window says what it needs',
    prepare: (at) => withOpenedSeries(at.third, writeBooks),
    ...on('KELMO_WRITING_LANE_SMOKE', { KELMO_WRITING_LANE_BASELINE_BOOK: 'Long' }),
    says: ['Empty — no positioned sections', /last .* scene=\d+ needs 65536/, 'at 31-02: 89979c', 'WRITING_LANE_OK 5'],
    next: [
      { prepare: damageThird, ...on('KELMO_WRITING_LANE_SMOKE'), code: 1, says: 'WRITING_LANE — 1 of 5 FAILED: 2' },
      {
        ...on('KELMO_WRITING_LANE_SMOKE', { KELMO_WRITING_LANE_TREE: 'fresh' }),
        code: 1,
        says: 'WRITING_LANE — 1 of 5 FAILED: 1',
      },
    ],
  },
]);
