/*
 * Turns the records of a run into four printed sections: the token ruler, paper against wire, what
 * the model wrote, and the time it took. `report` picks the sent and the answered calls, hands
 * each section's function the records it may speak about, and does the printing itself. The
 * functions only return lines, so a fresh run and a stored manifest go through the same path. Most
 * of the care lies in which calls are left out of a figure, since a truncated or unanswered one
 * would distort it.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import { sum } from '../../../../shared/common/sums';
import { CHARS_PER_TOKEN } from '../../../../shared/ingestion/chunkSize';
import type { WritingRunCall } from '../../../../shared/types/writing/writingRun';
import { OLLAMA_ESTIMATE_MARGIN } from '../../../services/ai/ollama/ollamaContext';
import { CAST_DEPTH_ORDER } from '../../../services/writing/runs/writingLane';
import { verdictLine } from '../../../services/writing/runs/writingVerdict';
import { fmt, PLAN_TIME_CHARS_PER_TOKEN, print, RULE, rowTag } from './settings';

/** What the model did, from the records of a run alone. */

type Calls = readonly WritingRunCall[];

const wasSent = ({ truncation }: WritingRunCall): boolean => truncation !== 'not-sent';
const wasClear = ({ truncation }: WritingRunCall): boolean => truncation === 'clear';
/**
 * Stricter than sent: there must be no error and some prose. An answered call may still have a
 * truncated prompt, so answered doesn't imply clear, nor clear answered.
 */
const wasAnswered = (call: WritingRunCall): boolean => wasSent(call) && !call.error && call.verdict?.noProse === false;
const byUnit = (calls: Calls) => [...groupBy(calls, ({ unit }) => unit)];
/**
 * Needs at least one value, as Math.min of nothing is Infinity. naturalLength returns early on an
 * empty list, and clockLines works on groups, which have at least one call.
 */
const range = (values: number[], decimals: number): string =>
  `${Math.min(...values).toFixed(decimals)}–${Math.max(...values).toFixed(decimals)}`;

function rulerLines(sent: Calls): string[] {
  const opening = [
    `  Every floor of this run is the prompt's characters / ${CHARS_PER_TOKEN} × ${OLLAMA_ESTIMATE_MARGIN}, rounded up.`,
    '  That margin is the local context check’s, which calls it headroom and not a measurement.',
    '  What follows are the server’s own counts.',
  ];
  const clear = sent.filter(wasClear);
  // A clear call without a ratio drops out here, so the mean divides by the calls that were
  // measured and not by all the clear ones.
  const measured = clear.flatMap(({ charsPerToken }) => charsPerToken ?? []);
  if (measured.length === 0) {
    return [...opening, '  🔴 no call returned token counts — nothing measured. An absent answer, not a guessed one.'];
  }
  // A plain mean over the calls: a short prompt weighs as much as a long one.
  const mean = sum(measured) / measured.length;
  const [min, max] = [Math.min(...measured), Math.max(...measured)].map((value) => value.toFixed(4));
  const excluded = `  (${sent.length - clear.length} truncated call(s) EXCLUDED — a prompt pinned at num_ctx measures the window, not the tokenizer)`;
  // The estimate is characters / assumed × margin and the real cost is characters / mean, so their
  // quotient is mean / assumed × margin. For instance, a mean of 4.2 against an assumed 3.5 with a
  // margin of 1.2 would give 1.440x.
  return [
    ...opening,
    `  chars/token over ${measured.length} UNTRUNCATED calls: min ${min}  mean ${mean.toFixed(4)}  max ${max}`,
    ...(clear.length < sent.length ? [excluded] : []),
    `  assumed CHARS_PER_TOKEN = ${CHARS_PER_TOKEN.toFixed(1)}   plan-time probe on prose = ${PLAN_TIME_CHARS_PER_TOKEN}`,
    `  ⇒ the estimate charges ${((mean / CHARS_PER_TOKEN) * OLLAMA_ESTIMATE_MARGIN).toFixed(3)}x the real token cost.`,
    '',
    '  This run changes none of the three estimating constants:',
    '  the margin, the characters per token, the tokens per word.',
    '  Nobody can audit a constant that was retuned',
    '  by the run that measured it.',
  ];
}

/**
 * One clear call marks the whole group CLEAR, even if other repetitions were not.
 */
function wireMark(calls: Calls): string {
  if (!calls.some(wasSent)) return 'not sent';
  return calls.some(wasClear) ? 'CLEAR' : 'TRUNCATED';
}

/**
 * Judges a refusal by what happened when the row was sent all the same. The two early returns must
 * come first: a truncated prompt's count is pinned at the window and a missing one is taken as 0,
 * so realFloor means something only for a clear call.
 */
function probeLine({ depth, unit, truncation, promptEvalCount, numPredict, numCtx, floor }: WritingRunCall): string {
  const tag = `${depth}/${unit}`;
  const realFloor = (promptEvalCount ?? 0) + numPredict;
  if (truncation === 'truncated') {
    return `  ✅ ${tag}: REFUSAL VINDICATED — the prompt itself overflowed. The floor was right.`;
  }
  if (truncation !== 'clear') {
    return `  ⚠️ ${tag}: the daemon reported no counts — UNKNOWN, which is not the same as clear.`;
  }
  // With a window of 32,768, a prompt of 30,000 and a budget of 4,000 need 34,000, so the refusal
  // was right. A prompt of 28,000 needs 32,000 and would have fitted. An exact fit counts as
  // fitting.
  return realFloor > (numCtx ?? 0)
    ? `  ✅ ${tag}: REFUSAL VINDICATED — prompt cleared at ${fmt(promptEvalCount)} but +${fmt(numPredict)} of answer needs ${fmt(realFloor)} > ${fmt(numCtx)}. Right answer, wrong magnitude: the estimate said ${fmt(floor)}.`
    : `  🔴 ${tag}: A REFUSAL THAT COST THE AUTHOR — the whole request fitted at ${fmt(realFloor)} of ${fmt(numCtx)}. The estimate said ${fmt(floor)} and was wrong by ${fmt((floor ?? 0) - realFloor)} tokens.`;
}

function wireLines(records: Calls): string[] {
  const depths = CAST_DEPTH_ORDER.flatMap((depth) => {
    // The paper verdict depends on depth and unit within a run, so the group's first call speaks
    // for all its repetitions. A depth without records gets no line.
    const units = byUnit(records.filter((call) => call.depth === depth)).map(
      ([unit, calls]) => `${unit}: paper ${calls[0]?.fitsOnPaper ? 'FITS' : 'refused'} / wire ${wireMark(calls)}`,
    );
    return units.length > 0 ? [`  ${depth.padEnd(8)} ${units.join('  ·  ')}`] : [];
  });
  const probes = records.filter(({ probe }) => probe).map(probeLine);
  return ['  ⚖️ A refusal nobody ever tested is a policy, not a measurement.', '', ...depths, '', ...probes];
}

/**
 * Reports lengths only where the model stopped by itself, because a call cut at its budget shows
 * the budget. Three answers with one cut might read "2 untruncated: 900–1100 words against a
 * 1000-word ask  (+1 stopped at the budget)". Different asks are joined with a slash.
 */
function naturalLength(answered: Calls): string {
  const natural = answered.flatMap(({ verdict }) => (verdict && !verdict.outputTruncated ? [verdict] : []));
  const stopped = answered.length - natural.length;
  if (natural.length === 0) return `— no untruncated call; all ${stopped} were stopped at the budget`;
  const asks = [...new Set(natural.map(({ targetWords }) => targetWords))].join('/');
  const words = natural.map(({ wordsWritten }) => wordsWritten);
  const others = stopped > 0 ? `  (+${stopped} stopped at the budget)` : '';
  return `${natural.length} untruncated: ${range(words, 0)} words against a ${asks}-word ask${others}`;
}

function conductLines(records: Calls, answered: Calls): string[] {
  // One uncut answer is enough to list every unit; a unit with none then gets its own sentence
  // from naturalLength.
  const lengths = answered.some(({ verdict }) => !verdict?.outputTruncated)
    ? byUnit(answered).map(([unit, calls]) => `     ${unit.padEnd(8)} ${naturalLength(calls)}`)
    : [
        '     None was observed: every call that was answered stopped at the budget,',
        '     so every delivery ratio above is about the budget and not the model.',
      ];
  return [
    ...records.map(
      (call) => `  ${rowTag(call)} ${call.verdict ? verdictLine(call.verdict) : (call.error ?? 'not sent')}`,
    ),
    '',
    '  ── NATURAL LENGTH — untruncated calls only, i.e. where the MODEL chose to stop ──',
    ...lengths,
    '',
    '  Nothing above is a claim about the quality of the prose:',
    '  it is what a scanner can see.',
    '  The name candidates are a list to look at,',
    '  never a count of defects.',
  ];
}

function clockLines(answered: Calls, wallMs: number, outDir: string): string[] {
  const units = byUnit(answered).map(([unit, calls]) => {
    const seconds = calls.map(({ durationMs }) => durationMs / 1000);
    // Total tokens over total seconds, so long calls weigh more: 400 tokens in 8 s and 100 in 5 s
    // give 500 / 13 = 38.5, not the average of 50 and 20. A null count adds its seconds but no
    // tokens, and a division by zero prints as n/a.
    const rate = sum(calls.map(({ evalCount }) => evalCount ?? 0)) / sum(seconds);
    return `  ${unit.padEnd(8)} ${calls.length} call(s)  ${range(seconds, 1)}s  ${Number.isFinite(rate) ? rate.toFixed(1) : 'n/a'} tok/s`;
  });
  return [
    ...units,
    '',
    `  total ${(wallMs / 60_000).toFixed(1)} min · $0.00 · no paid provider contacted`,
    `  prose + run.json: ${outDir}`,
    '',
    '  Now read the pieces, and judge whether each of them',
    '  still reads as one continuous piece of writing.',
    '',
  ];
}

export function report(records: Calls, wallMs: number, outDir: string): void {
  const answered = records.filter(wasAnswered);
  // The order of these keys sets the section numbers.
  const sections = {
    'THE RULER, MEASURED': rulerLines(records.filter(wasSent)),
    'ON PAPER vs ON THE WIRE': wireLines(records),
    'WHAT THE MODEL DID (not: whether it is any good)': conductLines(records, answered),
    'WALL-CLOCK': clockLines(answered, wallMs, outDir),
  };
  for (const [index, [title, lines]] of Object.entries(sections).entries()) {
    print('', `  ══ ${index + 1}. ${title} `.padEnd(RULE.length, '═'), '', ...lines);
  }
}
