import { statSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { classifyTable, orderTables } from '../../../../shared/exchange/readable/format';
import { headingText, headText, jsonColumnsOf, recordText } from '../../../../shared/exchange/readable/write';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type { ReadableExportOutcome, ReadableRow } from '../../../../shared/types/exchange/readable';
import { type SeriesSnapshot, withSeriesSnapshot } from '../../../db/queries/exchange/readableRows';
import { streamWhole } from '../../../files/writeWhole';
import { exportInTurn } from '../exportQueue';
import { mapInSlices } from './mapInSlices';

export interface ReadableOptions {
  series: Pick<SeriesRecord, 'name' | 'description'>;
  sourceDbPath: string;
  destFile: string;
  madeBy: string;
  now?: () => Date;
}

/** `excluded` gives, by table, the reason why it was left out. */
export type WrittenReadable = ReadableExportOutcome & { excluded: Record<string, string> };

/** The names of this computer's folders never travel. */
const withoutFolders = (table: string, row: ReadableRow): ReadableRow =>
  table === 'documents' && typeof row.source_path === 'string'
    ? { ...row, source_path: row.source_path.split(/[/\\]/).at(-1) }
    : row;

async function readSections({ tables, rowsOf }: SeriesSnapshot) {
  const pieces: string[][] = [];
  const records: Record<string, number> = {};
  const jsonColumns: Record<string, string[]> = {};
  const excluded: Record<string, string> = {};
  for (const table of orderTables([...tables.keys()])) {
    const verdict = classifyTable(table);
    if (!verdict.carried) {
      excluded[table] = verdict.reason;
      continue;
    }
    const rows = await mapInSlices(rowsOf(table), (row) => withoutFolders(table, row));
    if (rows.length === 0) continue;
    const { columns = [], key = [] } = tables.get(table) ?? {};
    const section = { table, key, jsonColumns: jsonColumnsOf(columns, rows) };
    records[table] = rows.length;
    if (section.jsonColumns.length > 0) jsonColumns[table] = section.jsonColumns;
    pieces.push([headingText(table)], await mapInSlices(rows, (row, index) => recordText(section, row, index)));
  }
  return { pieces: pieces.flat(), records, jsonColumns, excluded };
}

/** Writes a series as one Markdown file. The series is only read, and a failure leaves the destination as it was. */
export function writeReadable(options: ReadableOptions): Promise<WrittenReadable> {
  const { series, sourceDbPath, destFile, madeBy, now = () => new Date() } = options;
  return exportInTurn(options, async () => {
    const { pieces, records, jsonColumns, excluded } = await withSeriesSnapshot(sourceDbPath, readSections);
    const { name, description } = series;
    const header = { series: name, description, madeBy, exportedAt: now().toISOString(), jsonColumns };
    const text = [headText(header, records, excluded), ...pieces.map((piece) => `\n${piece}`)];
    await streamWhole(destFile, (file) => pipeline(text, file));
    return { destFile, bytes: statSync(destFile).size, records, excluded };
  });
}
