/*
 * Scores series whose schema lacks columns or tables and compares the results with the verdict of
 * a complete one. Single columns are hidden one at a time behind temporary views on one read-only
 * handle, while the combined cases really drop columns or tables from a newly seeded series.
 * Either way a metric that can't be computed has to be named and left out of the comparison, and
 * an error of another sort has to escape.
 */
import { getRawDatabase, type RawDatabase } from '../../../../db/database';
import { DECLARED_TABLES } from '../../../../db/upgrade/declared';
import { columnsOf } from '../../../../db/upgrade/probes';
import {
  assembleBibleVerdict,
  type BibleVerdict,
  diffVerdicts,
  readerFromSqlite,
  readMissingColumn,
} from '../../../../services/facts/bibleVerdict';
import type { Expectations } from '../../../kit/expectations';
import { seedEveryKindOfRow } from './figures';
import { deltaOn, says, verdictOf, withSandbox } from './fixture';

/** A file that lags behind the schema is still scored, and what it can't tell is never taken for zero. */

/** Every `table.column` that an older file may lack: the upgrade adds any that is no key and needs no value. */
const deriveMigrationAddedColumns = (): string[] =>
  DECLARED_TABLES.flatMap(({ name, columns }) =>
    columns
      .filter(({ definition }) => !/PRIMARY KEY|UNIQUE/.test(definition))
      .filter(({ definition }) => !definition.includes('NOT NULL') || definition.includes('DEFAULT'))
      .map((column) => `${name}.${column.name}`),
  );

/** Columns that earlier versions are known to have been without. */
const MUST_FIND = [
  'ingestion_runs.chunks_submitted',
  'ingestion_runs.chunks_failed',
  'ingestion_candidates.promoted_at',
  'ingestion_candidates.run_id',
  'bible_fact_evidence.locator',
  'documents.non_canonical',
  'bible_facts.in_canon',
];

/** A temporary view takes the table's place, whatever indexes and rules would keep the column from being dropped. */
function verdictWithout(handle: RawDatabase, table: string, column: string): BibleVerdict {
  const others = [...columnsOf(handle, table)].filter((name) => name !== column).map((name) => `"${name}"`);
  // SQLite looks in the temp schema first, so the verdict's unqualified queries meet the view;
  // `main.` keeps the view from selecting from itself.
  handle.exec(`CREATE TEMP VIEW ${table} AS SELECT ${others} FROM main.${table}`);
  try {
    // The name has to be the one `v` was assembled under, because checkEveryColumn compares the
    // whole JSON texts.
    return assembleBibleVerdict(readerFromSqlite(handle), 'fixture');
  } finally {
    // Dropped even when the assembly throws: a view left behind would hide its column from the
    // next round and block another view of that name.
    handle.exec(`DROP VIEW temp.${table}`);
  }
}

function checkEveryColumn({ equal }: Expectations, v: BibleVerdict, handle: RawDatabase): void {
  const columns = deriveMigrationAddedColumns();
  // Without this, a census that came out empty would let the check below pass with nothing tried.
  equal(
    '8c. ★★ the census knows the columns that were added later',
    MUST_FIND.filter((name) => !columns.includes(name)),
    [],
  );
  // Two outcomes are accepted for a hidden column. If the verdict calls itself complete, it must
  // equal `v` to the letter; otherwise it must name exactly that column, and no delta may differ
  // from 0, as one would if a missing count were taken for zero.
  const mishandled = columns.filter((name) => {
    const [table, column] = name.split('.') as [string, string];
    const verdict = verdictWithout(handle, table, column);
    const { complete, behind } = verdict.schemaCurrency;
    if (complete) return JSON.stringify(verdict) !== JSON.stringify(v);
    return behind.join() !== column || diffVerdicts(v, verdict).deltas.some(({ delta }) => delta !== 0);
  });
  equal(
    '8h3. ★★★ without any one of them the verdict is the same, or names it and scores nothing wrongly',
    mishandled,
    [],
  );
}

const verdictAfter = (seriesId: string, sql: string): Promise<BibleVerdict> =>
  verdictOf(seriesId, () => {
    // The rows go in first, since seeding needs the full schema.
    seedEveryKindOfRow();
    getRawDatabase().exec(sql);
  });

export async function checkOlderSeries(expectations: Expectations, v: BibleVerdict): Promise<void> {
  const { ok, equal, refuses } = expectations;
  equal('8h. ★ a current file leaves nothing unmeasured', v.schemaCurrency, {
    unmeasured: {},
    behind: [],
    complete: true,
  });
  await withSandbox(seedEveryKindOfRow, (handle) => checkEveryColumn(expectations, v, handle));

  // SQLite refuses to drop a column that an index uses, so both indexes go before promoted_at
  // does.
  const behind = await verdictAfter(
    'schema-behind',
    `DROP INDEX idx_ingestion_candidates_promotable;
     ALTER TABLE ingestion_runs DROP COLUMN chunks_submitted;
     DROP INDEX idx_ingestion_candidates_review;
     ALTER TABLE ingestion_candidates DROP COLUMN promoted_at`,
  );
  equal('8f. ★★ each metric that could not be asked is named with its column', behind.schemaCurrency, {
    unmeasured: {
      'compliance.doneAfterEveryRequestFailed': 'chunks_submitted',
      'compliance.doneWithNothingToRead': 'chunks_submitted',
      'honesty.approvedUnpromoted': 'promoted_at',
      'honesty.byStatus': 'promoted_at',
      'honesty.promoted': 'promoted_at',
    },
    behind: ['chunks_submitted', 'promoted_at'],
    complete: false,
  });
  // Without chunks_submitted, a reading whose requests all failed can't be told from one with
  // nothing to read. Both counts fall to 0, the four readings move to the unknown ones, and
  // recordsWhatWasAsked marks those zeros as not measured.
  equal('8h2. ★★ every reading that created nothing is then of unknown outcome', behind.compliance, {
    ...v.compliance,
    recordsWhatWasAsked: false,
    doneOutcomeUnknown: 4,
    doneAfterEveryRequestFailed: 0,
    doneAfterEveryRequestFailedRuns: [],
    doneWithNothingToRead: 0,
  });
  const diff = diffVerdicts(v, behind);
  ok(
    '8i. ★★★ a comparison skips such a metric and says why',
    !deltaOn(diff, 'promoted') && says(diff, 'honesty.promoted', "on 'schema-behind' (no column promoted_at)"),
    diff.incomparableReasons,
  );

  // A missing table is reported in missingTables and not as a missing column, which is why
  // schemaCurrency stays complete.
  for (const tables of [['ingestion_candidates'], ['ingestion_runs', 'ingestion_candidates']]) {
    const legacy = await verdictAfter('legacy', tables.map((table) => `DROP TABLE ${table};`).join(''));
    equal(
      `8l. a file without ${tables.join(' and ')} has its citations scored`,
      [legacy.missingTables, legacy.fabrication, legacy.schemaCurrency.complete, legacy.repeatability.reason],
      [tables, v.fabrication, true, `legacy schema — no ${tables.join(', ')}, so no reading can be identified`],
    );
  }

  // This reader finds every other query empty, so the assembly gets as far as the evidence and
  // fails there.
  const withoutEvidence = (sql: string) => {
    if (sql.includes('bible_fact_evidence')) throw new Error('no such table: bible_fact_evidence');
    return [];
  };
  refuses(
    '8j. ★★ any other error ends the assembly',
    () => assembleBibleVerdict({ all: withoutEvidence }, 'not-a-corpus'),
    'no such table',
  );
  // The column is taken as the message has it, alias included, and any other message gives null.
  const messages = ['no such column: chunks_submitted', 'no such column: c.run_id', 'database is locked'];
  equal(
    '8k. only a missing column is taken for one',
    messages.map((message) => readMissingColumn(new Error(message))),
    ['chunks_submitted', 'c.run_id', null],
  );
}
