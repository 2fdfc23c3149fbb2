import type { ContestClass } from '../types/identity/identity';
import type { TableRow } from '../types/identity/identityLedger';
import { classifyContest, emptyClassCounts } from './fieldContest';

/** What the columns of records hold, as the triage and the censuses count it. */

/** The trimmed text of a value; empty where it says nothing, as an empty list doesn't. The number 0 says something. */
export function filledText(value: unknown): string {
  const text = String(value ?? '').trim();
  return text === '[]' ? '' : text;
}

export const countFilled = (row: TableRow, columns: readonly string[]): number =>
  columns.filter((column) => filledText(row[column])).length;

interface ColumnContest {
  field: string;
  /** The different values, in the order of the rows. */
  values: string[];
  klass: ContestClass;
}

/** The columns in which the rows disagree. Lists are named apart: a merge joins them, and nobody has to choose. */
export function contestsAmong(rows: readonly TableRow[], columns: readonly string[]) {
  const contested: ColumnContest[] = [];
  const arrayFields: string[] = [];
  const classCounts = emptyClassCounts();
  for (const field of columns) {
    const values = [...new Set(rows.map((row) => filledText(row[field])))].filter(Boolean);
    if (values.length < 2) continue;
    const { klass } = classifyContest(values);
    classCounts[klass] += 1;
    if (klass === 'array') arrayFields.push(field);
    else contested.push({ field, values, klass });
  }
  return { contested, classCounts, arrayFields };
}
