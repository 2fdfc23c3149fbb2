/*
 * Prices each row of the matrix on paper, sends the ones that may go to the local model, and turns
 * every answer into a record, a stored size and, if there is prose, a file. makeCalls walks the
 * rows in order and lets planCall price each; sendCall then spreads the plan's unsent record and
 * overwrites the fields that the answer settles. A row that isn't sent keeps that record as it
 * stands, so the list that comes back has one entry for each row, in row order. The row's index
 * doubles as the call index, which goes into both the file name and the stored size.
 */
import { join } from 'node:path';
import type { WritingRunCall, WritingVerdict } from '../../../../shared/types/writing/writingRun';
import { type ModelIdentity, recordWritingSize } from '../../../db/queries/writing/modelWritingSizes';
import { measuredCharsPerToken } from '../../../services/ai/ollama/localLane';
import { callOllamaProse } from '../../../services/ai/ollama/ollamaClient';
import { PROSE_TEMPERATURE } from '../../../services/lanes/proseWriter';
import {
  CAST_DEPTH_ORDER,
  refusalMessage,
  unitOutputTokens,
  writingContextDemand,
  writingFit,
  writingPrompt,
} from '../../../services/writing/runs/writingLane';
import { siteComment, slug, writeGenerationFile } from '../../../services/writing/runs/writingRuns';
import { verdictLine, writingVerdict } from '../../../services/writing/runs/writingVerdict';
import { fmt, INSTRUCTION, type MatrixRow, MODEL_CEILING, print, rowTag } from './settings';
import type { FoundSite } from './site';

export interface Run extends FoundSite {
  runId: string;
  outDir: string;
  model: ModelIdentity;
  targetWords: number;
  probeRefused: boolean;
  rows: MatrixRow[];
}

/**
 * A sent call has a verdict even when no prose came back, so the code that prints it needs no null
 * check.
 */
type SentCall = WritingRunCall & { verdict: WritingVerdict };

/**
 * As wide as "  [ 1/5] ", so the second line starts under the row tag while the total has one
 * digit.
 */
const UNDER_HEAD = ' '.repeat(9);

/** A row on paper: its prompt, whether that fits, and its record for as long as it isn't sent. */
function planCall({ briefs, targetWords }: Run, row: MatrixRow) {
  const { depth, unit } = row;
  const prompt = writingPrompt({ brief: briefs[depth].text, instruction: INSTRUCTION, unit, targetWords });
  const instructionChars = INSTRUCTION.length;
  const sizes = { briefChars: briefs[depth].report.characters, systemChars: prompt.system.length, instructionChars };
  const fit = writingFit({
    demand: writingContextDemand({ ...sizes, unit }),
    window: MODEL_CEILING,
    castDepth: depth,
    instructionChars,
    briefCharsByDepth: Object.fromEntries(CAST_DEPTH_ORDER.map((one) => [one, briefs[one].report.characters])),
  });
  // A complete record for the case that nothing is sent. The report tells sent from unsent by
  // `truncation` alone, so sendCall must replace 'not-sent' as well as the error text.
  const unsent: WritingRunCall = {
    ...row,
    probe: false,
    ...sizes,
    floor: fit.floor,
    fitsOnPaper: fit.fits,
    numCtx: MODEL_CEILING,
    numPredict: unitOutputTokens(unit),
    promptChars: 0,
    promptEvalCount: null,
    evalCount: null,
    truncation: 'not-sent',
    outputTruncated: false,
    durationMs: 0,
    charsPerToken: null,
    error: 'refused on paper; not sent',
    file: null,
    verdict: null,
  };
  return { prompt, fit, unsent };
}

/** Answers the file's name. */
function keepProse({ runId, outDir, site, model }: Run, index: number, call: SentCall, prose: string): string {
  const { depth, unit, rep } = call;
  // Index 0 at depth last, unit scene, rep 1 gives 01-last-scene-r1- and then the book's slug. The
  // padding keeps a listing by name in call order up to 99 calls.
  const file = `${String(index + 1).padStart(2, '0')}-${depth}-${unit}-r${rep}-${slug(site.book)}.md`;
  const comments = [
    `31-04 writing run ${runId}`,
    siteComment(site),
    `depth=${depth} unit=${unit} rep=${rep}${call.probe ? ' PROBE(refused-on-paper)' : ''}`,
    `model=${model.tag} temperature=${PROSE_TEMPERATURE} num_ctx=${call.numCtx} num_predict=${call.numPredict}`,
    `floor(est)=${call.floor} promptChars=${call.promptChars} prompt_eval_count=${call.promptEvalCount}`,
    `chars/token=${call.charsPerToken?.toFixed(4) ?? 'n/a'} eval_count=${call.evalCount} ms=${call.durationMs}`,
    verdictLine(call.verdict),
  ];
  const heading = `${site.book} — ${unit} (${depth}, rep ${rep})`;
  writeGenerationFile(join(outDir, file), { comments, heading, writtenBy: 'a local model' }, prose);
  return file;
}

async function sendCall(run: Run, callIndex: number, { prompt, fit, unsent }: ReturnType<typeof planCall>) {
  const { runId, model, briefs, targetWords } = run;
  // Replaces the plan's figure, so that the request, the record and the file's header carry the
  // same budget.
  const numPredict = unitOutputTokens(unsent.unit, targetWords);
  const settings = { model: model.tag, numCtx: MODEL_CEILING, numPredict, temperature: PROSE_TEMPERATURE };
  const answer = await callOllamaProse({ ...prompt, ...settings });
  const { text: prose, promptChars, outputTruncated, durationMs, error } = answer;
  const { promptEvalCount, evalCount, verdict: truncation } = answer.truncation;
  // Made even when prose is null. It has to come before keepProse, which writes the verdict into
  // the file's header.
  const verdict = writingVerdict({ brief: briefs[unsent.depth].text, prose, targetWords, outputTruncated });
  const call: SentCall = {
    ...unsent,
    probe: !fit.fits,
    numPredict,
    promptChars,
    promptEvalCount,
    evalCount,
    truncation,
    outputTruncated,
    durationMs,
    charsPerToken: measuredCharsPerToken(promptChars, answer.usage),
    error,
    verdict,
  };
  // `refused` here means that the model gave no prose, not that the row failed on paper. The size
  // is stored before the file is written, so a failing write doesn't lose it.
  recordWritingSize(model, {
    runId,
    callIndex,
    wordsWritten: verdict.wordsWritten,
    wordsAsked: targetWords,
    truncated: outputTruncated,
    refused: prose === null,
  });
  // Only null counts as no prose; an empty text would still get a file.
  return { ...call, file: prose === null ? null : keepProse(run, callIndex, call, prose) };
}

function measuresOf({ probe, floor, promptEvalCount, evalCount, durationMs, truncation, charsPerToken }: SentCall) {
  const seconds = durationMs / 1000;
  // 400 tokens in 8000 ms print as 50.0 tok/s. A null or zero count, or no elapsed time, prints
  // n/a instead of a division by zero. The six blanks are as wide as 'PROBE ', which keeps the
  // columns aligned.
  return [
    `${probe ? 'PROBE ' : '      '}floor ${fmt(floor).padStart(7)}`,
    `in ${String(promptEvalCount ?? 0).padStart(6)}`,
    `out ${String(evalCount ?? 0).padStart(5)}`,
    `${seconds.toFixed(1).padStart(6)}s`,
    `${evalCount && seconds ? (evalCount / seconds).toFixed(1) : 'n/a'} tok/s`,
    truncation,
    ...(charsPerToken === null ? [] : [`${charsPerToken.toFixed(3)} c/t`]),
  ].join('  ');
}

/** One after another. A call that fails is recorded, and the next is made. */
export async function makeCalls(run: Run): Promise<WritingRunCall[]> {
  const calls: WritingRunCall[] = [];
  for (const [index, row] of run.rows.entries()) {
    const head = `  [${String(index + 1).padStart(2)}/${run.rows.length}] ${rowTag(row)}`;
    const plan = planCall(run, row);
    // A row over the window goes out only in probe mode, and sendCall then marks it as a probe.
    if (plan.fit.fits || run.probeRefused) {
      const call = await sendCall(run, index, plan);
      print(head + measuresOf(call), UNDER_HEAD + (call.error ? `🔴 ${call.error}` : verdictLine(call.verdict)));
      calls.push(call);
    } else {
      print(`${head} REFUSED on paper — floor ${fmt(plan.fit.floor)} > window ${fmt(MODEL_CEILING)}`);
      print(UNDER_HEAD + refusalMessage(plan.fit));
      calls.push(plan.unsent);
    }
  }
  return calls;
}
