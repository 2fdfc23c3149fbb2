/*
 * Turns measurements into one text table, with a summary and the reasons for long holds beneath
 * it. formatTable makes a row of cells for each figure, under a row that holds only the
 * measurement's name, and then pads the columns to a common width. The marks in the cells and the
 * counts in the summary come from the same two tests, so they can't disagree.
 */
import { type Figure, MOST_HOLD_MS } from './figures';

export interface Measurement {
  name: string;
  figures: Figure[];
  /** It ended before it had all of its figures. */
  hasFailed: boolean;
}

const HEADINGS = ['', 'measured', 'goal', 'longest hold', 'beside'];
const MISSED = ' !';

/**
 * Milliseconds get coarser as they grow: 3.14 becomes "3.1 ms", 42.4 becomes "42 ms" and 1234
 * becomes "1.23 s". The trim drops the space that an empty unit would leave.
 */
function amount(value: number, unit: Figure['unit']): string {
  if (unit !== 'ms') return `${Math.round(value)} ${unit}`.trim();
  return value >= 1000 ? `${(value / 1000).toFixed(2)} s` : `${value.toFixed(value < 10 ? 1 : 0)} ms`;
}

// Written so that a figure which is no number counts as missed.
const missesGoal = ({ value, goal }: Figure): boolean => goal !== undefined && !(value <= goal);
const holdsTooLong = ({ holdMs = 0 }: Figure): boolean => holdMs > MOST_HOLD_MS;
/**
 * The two blanks are as wide as the mark, so the numbers of a right-aligned column stay in line
 * whether marked or not.
 */
const marked = (text: string, isMissed: boolean): string => text + (isMissed ? MISSED : '  ');

function cellsOf(figure: Figure): string[] {
  const { what, value, unit, goal, holdMs, beside } = figure;
  return [
    `  ${what}`,
    marked(amount(value, unit), missesGoal(figure)),
    goal === undefined ? '' : amount(goal, unit),
    holdMs === undefined ? '' : marked(amount(holdMs, 'ms'), holdsTooLong(figure)),
    beside ? `${amount(beside.value, unit).padStart(7)}  ${beside.name}` : '',
  ];
}

/** Each hold over the limit, with the reason why it stays. */
const reasonsIn = ({ name, figures }: Measurement): string[] =>
  figures
    .filter(holdsTooLong)
    .map(({ what, holdsBecause = 'not looked into yet' }) => `  ${name}, ${what}: ${holdsBecause}`);

function summaryOf(figures: Figure[]): string {
  // Figures without a goal, or without a hold, are left out of the totals as well as of the
  // misses.
  const goals = figures.filter(({ goal }) => goal !== undefined);
  const holds = figures.filter(({ holdMs }) => holdMs !== undefined);
  return (
    `Marked with${MISSED}: ${goals.filter(missesGoal).length} of ${goals.length} goals are missed, and ` +
    `${holds.filter(holdsTooLong).length} of ${holds.length} holds of the main loop are over ${MOST_HOLD_MS} ms.`
  );
}

export function formatTable(measurements: Measurement[]): string {
  const rows = [
    HEADINGS,
    ...measurements.flatMap(({ name, figures, hasFailed }) => [
      [hasFailed ? `${name}: FAILED, see above` : name],
      ...figures.map(cellsOf),
    ]),
  ];
  // A name row has a single cell, so it widens the first column and counts as 0 in the others.
  const widths = HEADINGS.map((_, column) => Math.max(...rows.map((row) => row[column]?.length ?? 0)));
  const isText = (column: number): boolean => column === 0 || column === HEADINGS.length - 1;
  const padded = (cell: string, column: number): string =>
    isText(column) ? cell.padEnd(widths[column] ?? 0) : cell.padStart(widths[column] ?? 0);
  const lines = rows.map((row) => row.map(padded).join('  ').trimEnd());
  const summary = summaryOf(measurements.flatMap(({ figures }) => figures));
  return [...lines, '', summary, ...measurements.flatMap(reasonsIn)].join('\n');
}
