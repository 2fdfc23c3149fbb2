/*
 * Turns a set of pairwise diffs into printable lines: two lines for each series, then one block
 * per pair with its reasons and figures. Whether a pair is comparable decides between the full
 * list of deltas and a single line that withholds them. Metrics without a score are printed next
 * to the scored metric they accompany. Nothing is printed here; the caller gets an array of
 * strings.
 */
import type {
  UnscoredDifference,
  VerdictDelta,
  VerdictDiff,
  VerdictDiffSet,
  VerdictLabel,
} from '../../../../services/facts/bibleVerdict';
import { percent } from '../../../kit/realSeries';
import { listOrDash, RULE } from './format';

const LABEL_WIDTH = 28;
const KEY_WIDTH = 40;
/**
 * Blanks as wide as the indent, the padded key and the space after it, 3 + 40 + 1 = 44 columns, so
 * that a second line starts under the a= of its row.
 */
const BELOW_FIGURES = `   ${' '.repeat(KEY_WIDTH)} `;
const ARROWS = { tie: ' =  ', b: '→ b ', a: '→ a ' };

const verdictLabelLines = (labels: VerdictLabel[]): string[] =>
  labels.flatMap(({ seriesId, providers, models, attributionCoverage, perProviderMeaningful }) => [
    `   ${seriesId.padEnd(LABEL_WIDTH)} providers [${listOrDash(providers)}]  attributed ${percent(attributionCoverage)}  per-provider meaningful: ${perProviderMeaningful}${perProviderMeaningful ? '' : '  ⚠ SCORE IT, DO NOT ATTRIBUTE IT'}`,
    `   ${' '.repeat(LABEL_WIDTH)} models    [${listOrDash(models)}]`,
  ]);

const keyOf = ({ axis, metric }: VerdictDelta | UnscoredDifference): string => `${axis}.${metric}`;
/**
 * Whole numbers print without decimals and others with two, so 3 stays 3 and 0.8 becomes 0.80.
 */
const figure = (value: number): string => value.toFixed(Number.isInteger(value) ? 0 : 2).padStart(9);

const figures = (row: VerdictDelta | UnscoredDifference): string =>
  `   ${keyOf(row).padEnd(KEY_WIDTH)} a=${figure(row.a)}  b=${figure(row.b)}  Δ=${figure(row.delta)}`;

function deltaLines(delta: VerdictDelta): string[] {
  const line = `${figures(delta)}  ${ARROWS[delta.better]} (${delta.polarity})`;
  if (!delta.noiseFloor) return [line];
  const { relativeSpread, from, threshold, withinNoise } = delta.noiseFloor;
  const outcome = withinNoise
    ? '  🔴 WINNER WITHHELD — a gap this size is what ONE provider produces re-reading ONE book'
    : '  ✓ outside the floor';
  return [
    line,
    `${BELOW_FIGURES}noise floor ${percent(relativeSpread)} from '${from}' ⇒ needs Δ > ${threshold.toFixed(1)}${outcome}`,
  ];
}

const unscoredLines = (entry: UnscoredDifference, note = ''): string[] => [
  `${figures(entry)}   —   (NOT SCORED${note})`,
  `${BELOW_FIGURES}${entry.reason}`,
];

function scoreLines({ comparable, deltas, unscored }: VerdictDiff): string[] {
  // An incomparable diff still carries its deltas, so they have to be held back here; the unscored
  // entries are left out with them.
  if (!comparable) {
    return [
      `   ${deltas.length} deltas were computed and are WITHHELD — they would describe the corpora, not the providers.`,
    ];
  }
  // Companions are matched on the text axis.metric, so keyOf must yield exactly what companionTo
  // holds.
  const beside = (delta: VerdictDelta) => unscored.filter(({ companionTo }) => companionTo === keyOf(delta));
  // An entry whose scored companion has no delta would drop out of the output, so it goes to the
  // end with a note that names the companion.
  const alone = unscored.filter(({ companionTo }) => !deltas.map(keyOf).includes(companionTo));
  return [
    ...deltas.flatMap((delta) => [...deltaLines(delta), ...beside(delta).flatMap((entry) => unscoredLines(entry))]),
    ...alone.flatMap((entry) => unscoredLines(entry, `; its scored companion ${entry.companionTo} was skipped above`)),
  ];
}

export const comparisonLines = ({ labels, pairs }: VerdictDiffSet): string[] => [
  RULE,
  `DIFF SET  ${labels.length} series, ${pairs.length} pair(s)`,
  ...verdictLabelLines(labels),
  ...pairs.flatMap((diff) => [
    RULE,
    `DIFF  ${diff.a}  vs  ${diff.b}     comparable: ${diff.comparable}`,
    RULE,
    ...diff.incomparableReasons.map((reason) => `   ⚠ ${reason}`),
    ...scoreLines(diff),
  ]),
];
