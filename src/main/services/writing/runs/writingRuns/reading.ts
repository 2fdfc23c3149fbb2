import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { byCodeUnits } from '../../../../../shared/common/collator';
import { asRecord, asText, messageOf, numberOrNull, textOrNull } from '../../../../../shared/common/unknownValues';
import type {
  WritingGenerationSummary,
  WritingGenerationText,
  WritingRunListing,
  WritingRunReading,
} from '../../../../../shared/types/writing/writingRun';
import { isFolder } from '../../../../files/isFolder';
import { isSafeRunId, WRITING_RUN_MANIFEST_FILE } from './folders';

/** Nothing here writes or throws: what can't be read is answered with its reason. */

export const UNSAFE_RUN_ID = 'that run id is not a directory name';

function readGeneration(entry: unknown, callIndex: number): WritingGenerationSummary {
  const call = asRecord(entry);
  const verdict = asRecord(call.verdict);
  const file = asText(call.file) || null;
  return {
    callIndex,
    depth: textOrNull(call.depth) ?? '?',
    unit: textOrNull(call.unit) ?? '?',
    rep: numberOrNull(call.rep) ?? 1,
    probe: call.probe === true,
    file,
    wordsWritten: numberOrNull(verdict.wordsWritten),
    targetWords: numberOrNull(verdict.targetWords),
    deliveryRatio: verdict.noProse === true ? null : numberOrNull(verdict.deliveryRatio),
    outputTruncated: call.outputTruncated === true,
    truncation: textOrNull(call.truncation),
    durationMs: numberOrNull(call.durationMs),
    error: asText(call.error) || null,
    refused: file === null,
    aliasHitsTotal: numberOrNull(verdict.aliasHitsTotal),
    castNamed: numberOrNull(verdict.castNamed),
    castTotal: numberOrNull(verdict.castTotal),
  };
}

/** The caller has tested the run id. */
export function readWritingRun(root: string, runId: string): WritingRunReading {
  const unreadable = (reason: string): WritingRunReading => ({ runId, readable: false, reason });
  const path = join(root, runId, WRITING_RUN_MANIFEST_FILE);
  if (!existsSync(path)) return unreadable('no run.json — this directory was not written by a writing run');
  let manifest: Record<string, unknown>;
  try {
    manifest = asRecord(JSON.parse(readFileSync(path, 'utf8')));
  } catch (failure) {
    return unreadable(`run.json could not be parsed: ${messageOf(failure)}`);
  }
  if (!Array.isArray(manifest.calls)) return unreadable('run.json has no calls[] — the run did not finish writing it');

  const site = asRecord(manifest.site);
  const generations = manifest.calls.map(readGeneration);
  const refused = generations.filter((one) => one.refused).length;
  return {
    runId,
    readable: true,
    model: textOrNull(manifest.model) ?? 'unknown',
    temperature: numberOrNull(manifest.temperature),
    numCtx: numberOrNull(manifest.numCtx),
    wallMs: numberOrNull(manifest.wallMs),
    instruction: asText(manifest.instruction),
    site: {
      series: textOrNull(site.series) ?? 'unknown',
      seriesId: asText(site.seriesId) || null,
      book: textOrNull(site.book) ?? 'unknown',
      sectionTitle: asText(site.sectionTitle),
      sectionId: asText(site.sectionId) || null,
      sections: numberOrNull(site.sections),
      order: textOrNull(site.order),
    },
    counts: {
      generations: generations.length,
      withProse: generations.length - refused,
      refused,
      truncated: generations.filter(({ outputTruncated }) => outputTruncated).length,
      errored: generations.filter(({ error }) => error !== null).length,
    },
    generations,
  };
}

/** A folder that is no run stays in the list, with its reason. */
export function listWritingRuns(root: string): WritingRunListing {
  if (!existsSync(root)) return { root, exists: false, runs: [] };
  try {
    const names = readdirSync(root).filter((name) => isFolder(join(root, name)));
    const newestFirst = names.sort(byCodeUnits).reverse();
    return { root, exists: true, runs: newestFirst.map((name) => readWritingRun(root, name)) };
  } catch (failure) {
    return { root, exists: true, runs: [{ runId: '', readable: false, reason: messageOf(failure) }] };
  }
}

function splitAtRule(text: string): { header: string; body: string } {
  const lines = text.split('\n');
  const rule = lines.findIndex((line) => line.trim() === '---');
  if (rule < 0) return { header: '', body: text };
  const below = lines.slice(rule + 1).join('\n');
  return { header: lines.slice(0, rule).join('\n'), body: below.replace(/^\s*\n/, '').trimEnd() };
}

export function readWritingGeneration(root: string, runId: string, callIndex: number): WritingGenerationText {
  const without = (missing: string, file: string | null = null): WritingGenerationText => ({
    runId,
    callIndex,
    file,
    header: '',
    body: '',
    missing,
  });
  if (!isSafeRunId(runId)) return without(UNSAFE_RUN_ID);
  if (!Number.isInteger(callIndex) || callIndex < 0) return without('that generation number is not valid');
  const run = readWritingRun(root, runId);
  if (!run.readable) return without(run.reason);
  const generation = run.generations[callIndex];
  if (!generation) return without(`this run has ${run.generations.length} generations; there is no #${callIndex}`);
  const { file } = generation;
  if (file === null) return without('the model returned no prose for this generation, so no file was written');
  if (!isSafeRunId(file)) return without('the recorded filename is not a plain file name', file);
  const path = join(root, runId, file);
  if (!existsSync(path)) return without(`${file} is recorded in run.json but is no longer on disk`, file);
  try {
    return { runId, callIndex, file, ...splitAtRule(readFileSync(path, 'utf8')), missing: null };
  } catch (failure) {
    return without(`${file} could not be read: ${messageOf(failure)}`, file);
  }
}
