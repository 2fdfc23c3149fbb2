/*
 * Turns a priced ladder into lines of text and computes no footprint of its own. The blocks come
 * in a fixed order: the ask, the state of the server, the table, the models that could run, and
 * the closing notes. Each part takes the whole ladder and picks what it needs, and a missing
 * number becomes a dash, so an unpulled model still fills its row.
 */
import { when } from '../../kit/realSeries';
import type { Ladder, LadderRow } from './anchorModelLadder';

/**
 * Zero is printed as 0; only a missing count becomes a dash.
 */
const grouped = (count: number | null): string => count?.toLocaleString() ?? '—';
/**
 * Takes undefined too, because an unpulled model has no footprint to read a total from. Sizes are
 * in units of 1024³ bytes, so 12884901888 bytes give "12.00 GB".
 */
const size = (bytes?: number | null): string =>
  typeof bytes === 'number' ? `${(bytes / 1024 ** 3).toFixed(2)} GB` : '     —';
/**
 * Both numbers are needed: 32 blocks with 8 heads give 32×8, and if either is missing or zero the
 * shape is a dash.
 */
const shapeOf = ({ geometry }: LadderRow): string =>
  geometry?.blockCount && geometry.headCountKv ? `${geometry.blockCount}×${geometry.headCountKv}` : '—';

const askLines = ({ demand, standardWindow, ...ladder }: Ladder): string[] => [
  "  THE ASK, MEASURED — the floor is this corpus's, not an estimate of one",
  `    window                    : ${ladder.windowLabel}`,
  `    passage                   : ${grouped(ladder.windowChars)} cp`,
  `    rendered ask (renderAsk)  : ${grouped(ladder.askChars)} chars   ← the string that would be SENT`,
  `    + schema ${demand.schemaChars} · system ${demand.systemChars} · output budget ${demand.outputTokens} tokens`,
  `    🔴 CONTEXT FLOOR          : ${grouped(ladder.floorTokens)} tokens   (num_predict is spent INSIDE num_ctx)`,
  `    servable window needed    : ${standardWindow ? grouped(standardWindow) : '🔴 above every standard window'}`,
];

/**
 * The text given to when is built before its condition is tested, so without an error a line
 * ending in "null" is made and then dropped.
 */
const serverLines = ({ daemonError, resident, coTenancy }: Ladder): string[] => [
  ...when(daemonError, `  🔴 daemon: ${daemonError}`),
  `  resident right now          : ${resident.map(({ model }) => model).join(', ') || 'nothing'}`,
  ...when(coTenancy, `  ⚠️ ${coTenancy}`),
];

/**
 * One list serves both the heading and the rows, so a column added here appears in both, at the
 * same width. The six widths come to 57, and with the indent and the name the verdicts start after
 * 105 characters.
 */
const COLUMNS: { head: string; width: number; cell(row: LadderRow): string }[] = [
  { head: 'blk×kv', width: 8, cell: shapeOf },
  { head: 'ceiling', width: 10, cell: (row) => grouped(row.trainedContext) },
  { head: 'numCtx', width: 9, cell: (row) => grouped(row.numCtx) },
  { head: 'weights', width: 10, cell: (row) => size(row.weightsBytes) },
  { head: 'KV', width: 10, cell: (row) => size(row.kvBytes) },
  { head: 'TOTAL', width: 10, cell: (row) => size(row.footprint?.totalBytes) },
];

/**
 * Padding does not cut: a name longer than 46 characters is printed whole and pushes the rest of
 * its own line to the right.
 */
const tableLine = (model: string, cellOf: (column: (typeof COLUMNS)[number]) => string, fits: string[]): string =>
  [
    `  ${model.padEnd(46)}`,
    ...COLUMNS.map((column) => cellOf(column).padStart(column.width)),
    ...fits.map((fit) => fit.padStart(18)),
  ].join('');

/**
 * The verdicts of a row stand in the order of the budgets, and that order alone puts each under
 * its heading. A row with a note takes a second line.
 */
function tableLines({ budgets, rows }: Ladder): string[] {
  const labels = budgets.map(({ label }) => label);
  return [
    tableLine('model', ({ head }) => head, labels),
    ...rows.flatMap((row) => [
      tableLine(row.model, ({ cell }) => cell(row), row.fits),
      ...when(row.note, `      ↳ ${row.note}`),
    ]),
  ];
}

const bullet = (row: LadderRow, remark?: string): string =>
  `     • ${row.model.padEnd(34)} ${size(row.footprint?.totalBytes)}  (${remark})   blk×kv ${shapeOf(row)}`;

/** By the first budget. */
function runnableLines({ rows, floorTokens, budgets: [{ label, bytes }] }: Ladder): string[] {
  // Unpulled models drop out here because their rows say that they cannot complete. An unknown
  // ceiling counts as 0 and fails the floor, while a ceiling equal to the floor passes. With a
  // floor of 9,000, a model trained on 8,192 tokens is out however small it is.
  const admissible = rows.filter(
    (row) => row.canComplete && !row.floatingTag && (row.trainedContext ?? 0) >= floorTokens,
  );
  // An unknown fit stays in this group, since only a spill moves a model to the other; its bullet
  // then shows the word "unknown".
  const runnable = admissible.filter(({ fits }) => fits[0] !== 'spills');
  // For these the bullet gives the excess over the budget: a total of 14 GB against 12 GB reads
  // ~2.00 GB. The total is known here, because a model without one is not marked as spilling.
  const offloaded = admissible.filter(({ fits }) => fits[0] === 'spills');
  return [
    `  ★★ RUNNABLE AT THIS SEAM ON ${label} — pulled · completion-capable · pinned tag ·`,
    '     ceiling above the floor · does not spill:',
    ...when(
      runnable.length === 0,
      '     🔴 NONE. Every pulled model is disqualified by one of the four filters above.',
    ),
    ...runnable.map(
      (row) => bullet(row, row.fits[0]) + (row.capabilities.length ? '' : '   ⚠️ capability UNDECLARED — not verified'),
    ),
    ...when(
      offloaded.length > 0,
      '',
      `  ★ RUNNABLE WITH CPU OFFLOAD — admissible, but over ${label}.`,
      '    Ollama runs these; it puts the remainder on the CPU and gets SLOWER. How much',
      '    slower is not knowable from here — only a run measures it.',
    ),
    ...offloaded.map((row) => bullet(row, `~${size((row.footprint?.totalBytes ?? bytes) - bytes)} on the CPU`)),
  ];
}

const CLOSING_NOTES = [
  '  ⚠️ EVERY FOOTPRINT IS AN ESTIMATE. It excludes compute buffers, so it reads LOW; and',
  '     NOT FITTING IS NOT NOT RUNNING — Ollama offloads the remainder to CPU and gets slow.',
  '     "Slower than you expect" and "does not run" are different answers and this cannot tell them apart.',
  '  🔑 RANK BY `blk×kv`, NEVER BY PARAMETER COUNT — KV geometry dominates, and a smaller',
  '     model with more KV heads can cost MORE. An unpulled model is refused, not guessed.',
  "  🔴 THIS TABLE RANKS. IT DOES NOT CHOOSE — the model is the author's to pick.",
];

/**
 * Puts an empty line before each block, the first included. The closing notes are printed even
 * when the table has no rows.
 */
export const ladderLines = (ladder: Ladder): string[] =>
  [askLines(ladder), serverLines(ladder), tableLines(ladder), runnableLines(ladder), CLOSING_NOTES].flatMap((block) => [
    '',
    ...block,
  ]);
