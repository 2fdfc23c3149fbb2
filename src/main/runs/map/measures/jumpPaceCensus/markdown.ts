/*
 * Renders the census as Markdown, with one section for each tally in the order measured. A section
 * gives the counts and then a table of the rows with the same series and map name. Globe and frame
 * tables differ in their last four columns, so the header and the cells must be chosen by the same
 * map kind.
 */
import { tableRow } from '../../../kit/realSeries';
import type { LegRow } from './legs';
import type { Census, MapTally } from './measureCopy';

/**
 * Zero is a value and prints as `0.0` with one decimal. Null and undefined become the dash.
 */
const fixed = (value: number | null, decimals: number): string => value?.toFixed(decimals) ?? '—';

/**
 * A speed is shown only when the glide rests on story time. On any other basis the cell says
 * `none`, whatever `kmh` holds.
 */
function globeCells({ km, arcPerScene, basis, kmh, paceClass, findingKind, findingSameVessel }: LegRow): string[] {
  const pace = basis === 'story-time' ? `${fixed(kmh, 1)} km/h ${paceClass}` : 'none';
  const fired = `${findingKind ?? '—'}${findingSameVessel ? ` (same vessel: ${findingSameVessel})` : ''}`;
  return [fixed(km, 1), fixed(arcPerScene, 2), pace, fired];
}

const frameCells = (row: LegRow): string[] => [
  ...[fixed(row.frameUnits, 1), fixed(row.diagonalsPerScene, 2)],
  ...[`${row.fromOrigin}→${row.toOrigin}`, row.findingKind ?? '—'],
];

/**
 * Five shared cells and four by map kind make the nine that the header announces. The number
 * restarts at 1 in each table.
 */
const legLine = (row: LegRow, index: number): string =>
  tableRow([
    ...[index + 1, row.pairClass, row.who || '—', `${row.fromPlace || '—'} → ${row.toPlace || '—'}`],
    `${row.fromScene} "${row.fromTitle || '—'}" → ${row.toScene} "${row.toTitle || '—'}" (${row.sceneSteps})`,
    ...(row.mapKind === 'globe' ? globeCells(row) : frameCells(row)),
  ]);

/**
 * The first row decides the header for all, so the rows must come from one map.
 */
function tableLines(rows: LegRow[]): string[] {
  if (rows.length === 0) return ['_No moving or same-scene-distinct pairs._'];
  return [
    rows[0]?.mapKind === 'globe'
      ? '| # | class | who | from → to | scenes (steps) | km | °/scene | pace | fired |'
      : '| # | class | who | from → to | scenes (steps) | units | diag/scene | origin | fired |',
    '|---|---|---|---|---|---|---|---|---|',
    ...rows.map(legLine),
  ];
}

const sectionLines = ({ series, map, ...counts }: MapTally, rows: LegRow[]): string[] => [
  `## ${series} — ${map}`,
  '',
  `pairs ${counts.pairs} = moving ${counts.moving} + stationary ${counts.stationary} + same-scene ${counts.sameScene} · findings ${counts.findings} (joined ${counts.findingsJoined})`,
  '',
  ...tableLines(rows.filter((row) => row.series === series && row.map === map)),
  '',
];

export const toMarkdown = ({ rows, tallies }: Census): string =>
  [
    '# 67-01 jump-and-pace census — rows',
    '',
    `Generated ${new Date().toISOString()} by \`npm run census:jump-pace\`. One table per corpus per map.`,
    '',
    ...tallies.flatMap((counts) => sectionLines(counts, rows)),
  ].join('\n');
