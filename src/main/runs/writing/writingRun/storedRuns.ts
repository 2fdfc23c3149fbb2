/*
 * Reads the manifest of an earlier run and either prints its report again or offers its
 * generations to the size store. Both ways start with readManifest and answer 1 when it finds no
 * file. A file that exists but isn't a run's record throws instead. Only the replay writes to the
 * store.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { asRecord } from '../../../../shared/common/unknownValues';
import type { WritingRunManifest } from '../../../../shared/types/writing/writingRun';
import {
  measuredModels,
  modelIdentity,
  recordWritingSize,
  writingSizeFor,
} from '../../../db/queries/writing/modelWritingSizes';
import { readDigest } from '../../../services/ai/ollama/ollamaContext';
import { WRITING_RUN_MANIFEST_FILE } from '../../../services/writing/runs/writingRuns';
import { report } from './report';
import { print, RULE } from './settings';

/** `path` is a run's folder or its manifest. Null, after saying so, when there is none. */
function readManifest(path: string): WritingRunManifest | null {
  // Anything that ends in .json is taken as the manifest itself; any other path is taken as the
  // folder that holds it.
  const file = path.endsWith('.json') ? path : join(path, WRITING_RUN_MANIFEST_FILE);
  if (!existsSync(file)) {
    print(`  🔴 no run.json at ${file}`);
    return null;
  }
  const manifest: unknown = JSON.parse(readFileSync(file, 'utf8'));
  // That `calls` is a list is the one thing checked. The other fields are read as the manifest's
  // type promises them.
  if (!Array.isArray(asRecord(manifest).calls)) throw new Error(`${file} is not the record of a writing run.`);
  return manifest as WritingRunManifest;
}

export function reportStored(path: string): 0 | 1 {
  const manifest = readManifest(path);
  if (!manifest) return 1;
  print('', RULE, `  WRITING RUN ${manifest.runId} on ${manifest.model} — a re-report`);
  print('  No server is contacted, no model is loaded and no graphics card is touched.', RULE);
  // The path is passed on as it was given, and the report prints it as the place of the prose.
  report(manifest.calls, manifest.wallMs, path);
  return 0;
}

/** Offers a stored run's generations to the memory of how much each model writes. */
export async function replayIntoStore(path: string): Promise<0 | 1> {
  const manifest = readManifest(path);
  if (!manifest) return 1;
  const { runId } = manifest;
  // The manifest holds only the model's tag, so the digest that completes the identity is read
  // now.
  const digest = await readDigest(manifest.model);
  const model = modelIdentity(manifest.model, digest);
  const unread = digest ? '' : '  ⚠️ digest UNREADABLE — keyed as unidentified, never merged into the tag';
  print('', RULE, `  IMPORT of ${runId} — it costs nothing, and needs neither the model server nor a graphics card`);
  print(RULE, `  model tag : ${model.tag}`, `  model key : ${model.key}${unread}`);

  // Must be read before the loop, which changes what the same query answers.
  const before = writingSizeFor(model);
  // The index is taken before filtering, so it stays the call's place in the run. If call 1 of 0,
  // 1 and 2 failed, 0 and 2 are offered under the same indexes as in the live run; numbering after
  // the filter would file call 2 as 1. Rows refused on paper carry an error too and drop out here.
  const offered = [...manifest.calls.entries()].filter(([, { error }]) => !error);
  for (const [callIndex, { verdict, outputTruncated, fitsOnPaper }] of offered) {
    // Without a verdict both word counts go in as 0, and a record that lacks outputTruncated
    // counts as not truncated.
    recordWritingSize(model, {
      runId,
      callIndex,
      wordsWritten: verdict?.wordsWritten ?? 0,
      wordsAsked: verdict?.targetWords ?? 0,
      truncated: outputTruncated === true,
      refused: !fitsOnPaper && !verdict,
    });
  }
  print(
    `  ${offered.length} generation(s) offered to the store.`,
    `  BEFORE: ${JSON.stringify(before)}`,
    `  AFTER : ${JSON.stringify(writingSizeFor(model))}`,
    '',
    '  📌 Idempotent on (run_id, call_index) — replaying this manifest again records nothing new.',
    '  📊 Models this machine now holds a measurement for:',
    ...measuredModels().map(({ samples, key, tag }) => `     ${String(samples).padStart(3)} × ${key}  (${tag})`),
  );
  return 0;
}
