/*
 * Works out how much of a series' stored text is wording from its own manuscripts, and how far the
 * gzipped database would shrink without it. `judgeColumns` builds the book from
 * `documents.content` and gives each text column a share and a kind. Those rows then drive both
 * remaining steps: `sizeLine` strips the columns whose kind is not `THE READ`, and `classLines`
 * groups the printout by kind. Dropping and emptying happen in a copy at `strippedPath`, so the
 * connection passed to `census` serves as the source of the judgement and of that copy.
 */
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { messageOf } from '../../../../../shared/common/unknownValues';
import { openWritableDatabase, type RawDatabase } from '../../../../db/database';
import { identifier } from '../../../../db/identifier';
import { listTables, storedSql } from '../../../../db/upgrade/probes';
import {
  columnLabel,
  megabytes,
  percentOf,
  printLines,
  startClock,
  type TextColumn,
  textColumnsOf,
  textsIn,
} from '../../../kit/realSeries';
import { type Book, bookOf, verbatim } from './bookText';

/** How much of the book itself each column of a series carries. */

export const SAMPLE = 400;
/**
 * Both thresholds are inclusive floors on the share: 0.9 exactly is `BOOK TEXT`, 0.1 exactly is
 * `CARRIES QUOTES`, and 0.09 falls through to `THE READ`.
 */
export const BOOK_TEXT = 0.9;
export const CARRIES = 0.1;

export interface CensusRow extends TextColumn {
  series: string;
  virtual: boolean;
  rows: number;
  bytes: number;
  sampled: number;
  found: number;
  units: number;
  /**
   * Null when the sampled values gave no verdicts, which keeps "nothing to judge" apart from a
   * measured 0. Both end up as `THE READ`.
   */
  share: number | null;
  kind: 'BOOK TEXT' | 'CARRIES QUOTES' | 'THE READ';
}

function kindOf(share: number): CensusRow['kind'] {
  if (share >= BOOK_TEXT) return 'BOOK TEXT';
  return share >= CARRIES ? 'CARRIES QUOTES' : 'THE READ';
}

function judgeValues(values: string[], book: Book) {
  const sampled = Math.min(SAMPLE, values.length);
  // Spreads the picks over the whole column instead of taking its head. With 1000 values the step
  // is 2.5, giving indexes 0, 2, 5, 7 and so on up to 997; with 400 or fewer, every value is taken
  // once.
  const sample = Array.from({ length: sampled }, (_, k) => values[Math.floor((k * values.length) / sampled)] ?? '');
  // One value can yield several verdicts or none, so `units` counts verdicts and not values. If
  // 400 values give 1200 verdicts and 150 are true, the share is 0.125 and the column is `CARRIES
  // QUOTES`.
  const verdicts = sample.flatMap((value) => verbatim(value, book));
  const [found, units] = [verdicts.filter(Boolean).length, verdicts.length];
  const share = units === 0 ? null : found / units;
  // Bytes cover all values, not just the sample, and count UTF-8 length, so accented text weighs
  // more than its character count.
  const bytes = values.reduce((sum, value) => sum + Buffer.byteLength(value), 0);
  return { rows: values.length, bytes, sampled, found, units, share, kind: kindOf(share ?? 0) };
}

/** A search table of another build may be of a kind that this one can't open. */
function unlessUnreadable<T>(read: () => T[]): T[] {
  // Any failure becomes an empty list, so the table or column adds no rows to the census and the
  // error itself is not reported.
  try {
    return read();
  } catch {
    return [];
  }
}

function judgeColumns(series: string, raw: RawDatabase): CensusRow[] {
  const book = bookOf(textsIn(raw, { table: 'documents', column: 'content' }));
  return listTables(raw).flatMap((table) => {
    const virtual = /^CREATE\s+VIRTUAL/i.test(storedSql(raw, 'table', table) ?? '');
    return unlessUnreadable(() => textColumnsOf(raw, table, /TEXT|CHAR|CLOB/i)).flatMap((column) => {
      const values = unlessUnreadable(() => textsIn(raw, column));
      // A column without values is left out, so a row that reaches the printout has at least one
      // value behind it.
      return values.length === 0 ? [] : [{ series, ...column, virtual, ...judgeValues(values, book) }];
    });
  });
}

/** Answers why the column can't be emptied, or nothing. */
function emptyColumn(raw: RawDatabase, column: TextColumn): string[] {
  let refusal = '';
  // NULL is tried first and the empty string second, because a NOT NULL column refuses the former.
  // The first success returns; if both fail, the reported message is that of the second attempt.
  for (const nothing of [null, '']) {
    try {
      raw.prepare(`UPDATE ${identifier(column.table)} SET ${identifier(column.column)} = ?`).run(nothing);
      return [];
    } catch (failure) {
      refusal = messageOf(failure);
    }
  }
  return [`${columnLabel(column)} (${refusal})`];
}

/** Takes the book and its quotes out of a copy, and tells what it did. */
function stripBook(copyPath: string, carrying: CensusRow[]): string {
  const raw = openWritableDatabase(copyPath);
  try {
    // Triggers go first, since the updates below would otherwise fire them, and one that writes to
    // a dropped search table would make its update fail. `all()` finishes reading `sqlite_master`
    // before the first DROP changes it.
    const triggers = raw.prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'trigger'").pluck().all();
    for (const trigger of triggers) raw.exec(`DROP TRIGGER ${identifier(trigger)}`);
    const dropped = [...new Set(carrying.filter(({ virtual }) => virtual).map(({ table }) => table))];
    for (const table of dropped) raw.exec(`DROP TABLE ${identifier(table)}`);
    // Dropping a virtual table also removes its shadow tables, so their columns must not be
    // updated afterwards. The added underscore limits the match to whole name parts: a dropped
    // `notes_fts` covers `notes_fts` and `notes_fts_data`, but not `notes_ftsx`.
    const left = carrying.filter(({ table }) => !dropped.some((gone) => `${table}_`.startsWith(`${gone}_`)));
    const refused = left.flatMap((column) => emptyColumn(raw, column));
    // Emptied values leave their old bytes in free pages; without this rewrite the second gzip
    // would still count them.
    raw.exec('VACUUM');
    const refusals = refused.length > 0 ? `; REFUSED: ${refused.join(', ')}` : '';
    return `${left.length - refused.length} column(s) emptied, ${dropped.length} search table(s) dropped${refusals}`;
  } finally {
    raw.close();
  }
}

function sizeLine(raw: RawDatabase, rows: CensusRow[], copyPath: string): string {
  const gzippedBytes = () => gzipSync(readFileSync(copyPath)).length;
  // The copy comes out compacted, so both measurements compare vacuumed files. SQLite refuses this
  // statement when the target exists and is not empty. The first size has to be taken before
  // `stripBook` alters the same file.
  raw.prepare('VACUUM INTO ?').run(copyPath);
  const today = gzippedBytes();
  const done = stripBook(
    copyPath,
    rows.filter(({ kind }) => kind !== 'THE READ'),
  );
  const bare = gzippedBytes();
  return `  SIZE: database gzipped today ${megabytes(today)} → with no book text and no quotes ${megabytes(bare)} (${percentOf(bare, today)} of today; ${done})`;
}

function classLines(rows: CensusRow[], kind: CensusRow['kind']): string[] {
  // `filter` returns a new array, so the sort leaves the order of the caller's rows alone.
  const members = rows.filter((row) => row.kind === kind).sort((one, other) => other.bytes - one.bytes);
  const total = `  ${kind}: ${members.length} column(s), ${megabytes(members.reduce((sum, row) => sum + row.bytes, 0))}`;
  if (kind === 'THE READ') {
    const largest = members
      .filter(({ units }) => units > 0)
      .slice(0, 8)
      .map((row) => `${columnLabel(row)} ${megabytes(row.bytes)} (${percentOf(row.found, row.units)})`);
    return [`${total}; the largest with prose: ${largest.join(' · ')}`];
  }
  return [
    total,
    ...members.map(
      (row) =>
        `    ${columnLabel(row)}${row.virtual ? ' (search)' : ''} · ${row.rows} rows · ${megabytes(row.bytes)} · ${percentOf(row.found, row.units)} of ${row.units} units in ${row.sampled} sampled`,
    ),
  ];
}

/** Prints the census of one series. The estimate of its size leaves a file at `strippedPath`. */
export function census(slug: string, raw: RawDatabase, strippedPath: string): CensusRow[] {
  const elapsedMs = startClock();
  const rows = judgeColumns(slug, raw);
  // Done before the heading is built, so the milliseconds printed there include the copying, the
  // stripping and both gzips.
  const size = sizeLine(raw, rows, strippedPath);
  printLines([
    `\n── ${slug} · ${rows.length} text columns · ${elapsedMs()} ms`,
    ...(['BOOK TEXT', 'CARRIES QUOTES', 'THE READ'] as const).flatMap((kind) => classLines(rows, kind)),
    size,
  ]);
  return rows;
}
