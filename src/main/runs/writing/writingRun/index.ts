/*
 * Takes one run from the environment's settings to a manifest on disk and a printed report.
 * runWritingRun first turns off to the two modes that work on a stored run. Otherwise it names a
 * run folder, sizes the model, finds the site with its briefs, makes the calls, and writes the
 * manifest before it reports. The run's folder is made only once a site is found and a dry run is
 * ruled out. It answers 1 when there is no site or no stored manifest.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { AssembledBrief } from '../../../../shared/types/writing/brief';
import type { RunRootSource } from '../../../../shared/types/writing/writingRun';
import { modelIdentity, writingSizeFor } from '../../../db/queries/writing/modelWritingSizes';
import { probeModelContext, readDigest } from '../../../services/ai/ollama/ollamaContext';
import { getInstallation } from '../../../services/app/installation';
import { PROSE_TEMPERATURE } from '../../../services/lanes/proseWriter';
import { CAST_DEPTH_ORDER, resolveTargetWords, WRITING_UNIT_ORDER } from '../../../services/writing/runs/writingLane';
import { resolveRunRoot, unusedRunId, writeManifest } from '../../../services/writing/runs/writingRuns';
import { makeCalls } from './calls';
import { report } from './report';
import {
  INSTRUCTION,
  MEASURED_RESIDENT_GIB,
  MODEL_CEILING,
  matrix,
  PLAN_TIME_CHARS_PER_TOKEN,
  print,
  RULE,
  readSettings,
  type Settings,
} from './settings';
import { findSite, printSite, resolveTree } from './site';
import { replayIntoStore, reportStored } from './storedRuns';

const DRY_RUN_LINES = 24;

function printBanner(settings: Settings, outDir: string, { root, source }: { root: string; source: RunRootSource }) {
  const { model, probeRefused, noDraft, unitOnly, dryRun, series, book } = settings;
  // The count is the matrix's own length, not a product of units and depths. With one unit a full
  // matrix has 3 + 1 + 1 = 5 rows, and 3 when unitOnly is set.
  const calls = `${matrix(unitOnly).length} calls (${WRITING_UNIT_ORDER.length} unit x ${CAST_DEPTH_ORDER.length} depths)`;
  // Printed in the order written here. The dry run's second line is indented by 17 because a label
  // takes 2 blanks, 13 padded characters and ': '. When dryRun is false the spread adds nothing.
  const labelled = {
    model: `${model}   temperature ${PROSE_TEMPERATURE}`,
    num_ctx: `${MODEL_CEILING} — the model's trained ceiling`,
    resident: `~${MEASURED_RESIDENT_GIB} GiB at that window, measured on this box`,
    'probe mode': probeRefused ? 'ON — refused pairs WILL be sent, labelled' : 'off — refusals are honoured',
    draft: noDraft ? 'withheld from the brief' : 'included',
    site: series ? `series "${series}" alone, unchaptered corpora included` : `book "${book}", across every series`,
    matrix: `${unitOnly ? 'unit only — probes dropped' : 'full'} — ${calls}`,
    ...(dryRun && { 'dry run': `the site is resolved and priced,\n${' '.repeat(17)}and nothing else happens` }),
    output: outDir,
    'run root': `${root} (${source === 'env' ? 'KELMO_WRITING_RUN_OUT' : 'default, under userData'})`,
  };
  print(
    ...['', RULE, '  THE WRITING RUN — a call to a model for prose', RULE, ''],
    '  This run reports what the model did: length, truncation, broken naming',
    '  instructions, grounding. It does not claim that the prose is good,',
    '  or that a chapter holds together.',
    '',
    ...Object.entries(labelled).map(([label, value]) => `  ${label.padEnd(13)}: ${value}`),
    "  Nothing is killed, unloaded or reset; the local client's own keep-alive applies.",
  );
}

/**
 * Looks up how many words to ask for under the model's identity, made from its tag and digest.
 * makeCalls stores its sizes under the same identity, so what this run measures can be read here
 * by a later one. Without a digest there is still a key, and the line says that the digest was
 * unreadable.
 */
async function sizeModel(tag: string) {
  const digest = await readDigest(tag);
  const model = modelIdentity(tag, digest);
  const { targetWords, measured, sentence } = resolveTargetWords(writingSizeFor(model));
  const basis = measured ? '✅ MEASURED on this machine' : '⚠️ AN ASSUMPTION — nothing here has measured it';
  print(
    '',
    '  ── SIZE',
    `  model key    : ${model.key}${digest ? '' : '  ⚠️ digest unreadable'}`,
    `  asking for   : ${targetWords} words  ${basis}`,
    `  told to you  : ${sentence}`,
    '',
  );
  return { model, targetWords };
}

/**
 * Shows the start of one brief. The limit passed to split drops every line after the 24th, and the
 * '…' is added whatever the brief's length.
 */
function printDryRun({ text, report: { notices } }: AssembledBrief, calls: number): void {
  const { noTargetSection, noPriorChapter, castFromRoster, draftWithheld } = notices;
  print(
    '',
    `  ── The first ${DRY_RUN_LINES} lines of the "last" brief, as the model would see them`,
    ...[...text.split('\n', DRY_RUN_LINES), '…'].map((line) => `  | ${line}`),
    `  notices: noTargetSection=${noTargetSection} noPriorChapter=${noPriorChapter} castFromRoster=${castFromRoster} draftWithheld=${draftWithheld}`,
    '',
    '  ✅ DRY RUN COMPLETE. The site above is what a real run would send. Nothing was called.',
    `     Drop KELMO_WRITING_RUN_DRYRUN to send the ${calls} calls.`,
  );
}

/** Measures what a local model does with the author's own briefs. It spends nothing and changes no series. */
export async function runWritingRun(): Promise<0 | 1> {
  const settings = readSettings();
  // The report wins if both variables are set. Either mode returns before a run id is chosen or a
  // site is looked for.
  if (settings.reportOf) return reportStored(settings.reportOf);
  if (settings.importOf) return replayIntoStore(settings.importOf);

  const userDataDir = getInstallation().userDataFolder;
  const runRoot = resolveRunRoot(userDataDir);
  const runId = unusedRunId(runRoot.root);
  const outDir = join(runRoot.root, runId);
  const { probeRefused, noDraft, unitOnly } = settings;
  const rows = matrix(unitOnly);
  printBanner(settings, outDir, runRoot);
  const sized = await sizeModel(settings.model);
  const tree = resolveTree(userDataDir);
  const found = findSite(settings, tree);
  // findSite has already printed the reason, so only the exit value is left to give.
  if (!found) return 1;
  printSite(found);
  // Leaves after the briefs are assembled and priced, but before the probe, the folder and the
  // calls.
  if (settings.dryRun) {
    printDryRun(found.briefs.last, rows.length);
    return 0;
  }

  // The client learns from this whether the model thinks, which would use up its whole budget.
  await probeModelContext(settings.model);
  // The calls write their prose into this folder one by one, so it is made ahead of them.
  mkdirSync(outDir, { recursive: true });
  print('', `  ── ${rows.length} calls `.padEnd(RULE.length, '─'));
  // The clock starts after the probe, so wallMs covers the calls and their bookkeeping, not the
  // setup.
  const started = Date.now();
  // `found` brings the site and briefs, `sized` the model and target words; the rest completes a
  // Run.
  const calls = await makeCalls({ ...found, ...sized, runId, outDir, probeRefused, rows });
  const wallMs = Date.now() - started;
  // Written before the report, so that the run can be reported again from disk even if printing
  // fails. Refused rows are in `calls` too.
  writeManifest(outDir, {
    runId,
    model: settings.model,
    temperature: PROSE_TEMPERATURE,
    numCtx: MODEL_CEILING,
    probeRefused,
    noDraft,
    unitOnly,
    tree: tree.dir,
    site: found.site,
    instruction: INSTRUCTION,
    planTimeCharsPerToken: PLAN_TIME_CHARS_PER_TOKEN,
    wallMs,
    calls,
  });
  report(calls, wallMs, outDir);
  return 0;
}
