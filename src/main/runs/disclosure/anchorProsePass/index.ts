/*
 * Runs the anchoring of a series' secrets from start to finish and turns the result into an exit
 * code. Settings are read and shown first, an objection to them stops the run before the target is
 * opened, and then the pass asks its questions while refusals, counterfactuals and progress go to
 * files. The finished pass is one object that the report, the closing of the files and the verdict
 * read in turn. Without a model in the settings no resolver is made, and the pass counts what it
 * would have asked.
 */
import { appendFileSync } from 'node:fs';
import { anchorMetricVerdict, progressOf } from '../../../../shared/disclosure/anchoring/metric';
import type { AnchorProgress, CounterfactualRecord } from '../../../../shared/types/disclosure/anchoring';
import { countDisclosures } from '../../../db/queries/disclosure/factDisclosures';
import { writeWhole } from '../../../files/writeWhole';
import { anchorProseDisclosures } from '../../../services/disclosure/proseAnchors';
import type { AnchorResolver } from '../../../services/lanes/anchorResolver';
import { anchorResolverFor } from '../../../services/lanes/ingestEngines';
import { NoAnswerError } from '../../../services/lanes/localPass';
import { overFile, printLines, refuse } from '../../kit/realSeries';
import { okLine, withTarget } from '../passFrame';
import {
  askLine,
  counterfactualLines,
  countLines,
  type FinishedPass,
  failedLines,
  metricLines,
  voidLines,
} from './reportLines';
import { bannerLines, objectionTo, readSettings, type Settings, WRITE_VARIABLE } from './settings';

const NAME = 'ANCHOR_PASS';

/**
 * Adds one line of JSON and returns once it is written, so the record is there before the pass
 * goes on. Without a path nothing is kept.
 */
function appendRecord(path: string | undefined, record: object): void {
  if (path) appendFileSync(path, `${JSON.stringify(record)}\n`);
}

/**
 * The record is spread last, so a field of its own called "at" or "db" would replace the one set
 * here.
 */
const writeRecord = (path: string, { dbPath }: Settings, record: object): void =>
  writeWhole(path, `${JSON.stringify({ at: new Date().toISOString(), db: dbPath, ...record }, null, 2)}\n`);

function writeProgress(settings: Settings, complete: boolean, counts: AnchorProgress): void {
  // An unset temperature is turned into null, because JSON leaves out undefined fields and the
  // file would then not show that none was requested.
  const { model, arm, reader, lookback, temperature = null, files } = settings;
  const requested = { model, arm, reader, lookback, temperature };
  if (files.progress) writeRecord(files.progress, settings, { requested, complete, ...counts });
}

/** One lost request doesn't end hours of asking: it is said and counted, and stands for an answer without words. */
function localResolver({ model, host, temperature }: Settings, onFailure: () => void): AnchorResolver {
  const resolver = anchorResolverFor('ollama', { model, host, temperature });
  return {
    model: resolver.model,
    temperature: resolver.temperature,
    resolve: (ask) =>
      resolver.resolve(ask).catch((failure) => {
        // Only a missing answer is absorbed. Any other error is thrown on and ends the run, since
        // it would otherwise be counted as a model that found nothing.
        if (!(failure instanceof NoAnswerError)) throw failure;
        console.log(`  🔴 ${failure.message}`);
        onFailure();
        return { found: false, quote: '' };
      }),
  };
}

/** The files are written as things happen, so a run that is broken off has kept what it learnt. */
async function makePass(settings: Settings): Promise<FinishedPass> {
  const { model, reader, lookback, arm, counterfactual, files } = settings;
  const counterfactuals: CounterfactualRecord[] = [];
  let failedRequests = 0;
  // The counter is raised from inside the resolver and read after the pass has been awaited, so
  // the finished pass holds the final number. Copying it earlier would freeze it at zero.
  const resolver = model ? localResolver(settings, () => failedRequests++) : undefined;
  const start = Date.now();
  const report = await anchorProseDisclosures('tool', resolver, {
    reader,
    lookback,
    arm,
    counterfactual,
    onRefusal: (refusal) => appendRecord(files.refusals, refusal),
    // Kept twice on purpose: in memory for the tallies of the report, and in the file for a run
    // that does not get that far.
    onCounterfactual(record) {
      counterfactuals.push(record);
      appendRecord(files.counterfactuals, record);
    },
    // Each ask overwrites the progress with complete set to false. A run that breaks off leaves
    // that false behind, and only closeFiles turns it into true.
    onAsk(progress) {
      console.log(askLine(progress));
      writeProgress(settings, false, progress);
    },
  });
  // The rows are counted here, while the target is still open, and not later by the report.
  return { settings, report, counterfactuals, failedRequests, rows: countDisclosures(), elapsedMs: Date.now() - start };
}

function closeFiles({ settings, report, elapsedMs }: FinishedPass): void {
  const { runRecord, progress } = settings.files;
  if (runRecord) {
    writeRecord(runRecord, settings, { wrote: settings.write, elapsedMs, report });
    console.log(`  run record written          : ${runRecord}`);
  }
  if (progress) {
    writeProgress(settings, true, progressOf(report, ''));
    console.log(`  progress closed             : complete=true → ${progress}`);
  }
}

/**
 * The metric is printed whatever the verdict. Void is looked at before failed, because a rate
 * without any answers behind it can be neither a pass nor a failure.
 */
function judge(pass: FinishedPass): 0 | 2 | 3 {
  const verdict = anchorMetricVerdict(pass.report);
  printLines(metricLines(pass, verdict));
  if (verdict.isVoid) {
    printLines(voidLines(pass));
    return 3;
  }
  printLines(verdict.failed ? failedLines(pass) : [okLine(NAME, pass.settings, WRITE_VARIABLE)]);
  return verdict.failed ? 2 : 0;
}

/** Places the secrets of a series in its prose. Ends with 2 when the model made up too much, with 3 when it said nothing. */
export function runAnchorProsePass(dbPath: string): Promise<number> {
  const settings = readSettings(dbPath);
  printLines(bannerLines(settings));
  return overFile(NAME, dbPath, async () => {
    // Stands outside withTarget, so unsuitable settings are refused before a target is opened or a
    // model is asked.
    const objection = objectionTo(settings);
    if (objection) return refuse(NAME, ...objection);
    const pass = await withTarget(settings, () => makePass(settings));
    printLines(countLines(pass));
    if (settings.counterfactual) printLines(counterfactualLines(pass));
    // The files are closed before the verdict, so a run that ends with 2 or 3 leaves a complete
    // record as well.
    closeFiles(pass);
    return judge(pass);
  });
}
