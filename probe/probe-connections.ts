/*
 * Checks how the connection prior turns out on real series. For each name it copies the database
 * to a scratch folder, opens the copy, builds the prior twice and prints a report that compares
 * the two results. `buildConnectionPrior` gets no arguments, so it depends on the connection that
 * `initDatabase` has opened before. That connection is shared by the module, which is why the
 * series are taken one after another.
 */
import { copyFileSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { renderConnectionPrior } from '../src/main/services/ai/extractionPrompt/priors';
import { buildConnectionPrior, type ScannedConnections } from '../src/main/services/ingestion/priors/connectionPrior';
import { closeDatabase, initDatabase } from './db/database';

/**
 * Prints the connection prior of each series named on the command line, from a copy that stays in PROBE_DIR. The build
 * puts `probe/db` in the place of the application's `database` and `schema`, for every module that imports them.
 */

const SHOWN_PAIRS = 8;
const SHOWN_TIES = 4;
const SHOWN_BLOCK_LENGTH = 2600;

// Prints the message without a stack and ends the run, so series further along are not reached.
process.on('uncaughtException', ({ message }) => {
  console.error('FATAL', message);
  process.exit(1);
});

/**
 * An empty value counts as not set; joined to a path, it would lead into the working folder.
 */
function folderIn(variable: string): string {
  const folder = process.env[variable];
  if (!folder) throw new Error(`${variable} is not set.`);
  return folder;
}

/** What an open application saved last is still in the log beside the file. An earlier copy's log would damage this one. */
function copyDatabase(source: string, copy: string): void {
  // `force` lets absent files pass. The source's `-shm` isn't copied, as SQLite builds it anew
  // from the log.
  for (const suffix of ['-wal', '-shm']) rmSync(copy + suffix, { force: true });
  copyFileSync(source, copy);
  if (existsSync(`${source}-wal`)) copyFileSync(`${source}-wal`, `${copy}-wal`);
}

/**
 * Sorting makes the order of names irrelevant: ('Mira', 'Aldo') and ('Aldo', 'Mira') both give
 * 'Aldo Mira'. So a tie with a direction can be compared with an untied pair.
 */
const pairKey = (...names: string[]): string => names.sort().join(' ');

function reportOf(name: string, prior: ScannedConnections, secondPrior: ScannedConnections): string[] {
  const { tied, untied } = prior;
  const ties = new Set(tied.map(({ from, to }) => pairKey(from, to)));
  return [
    `\n=== ${name} ===`,
    `  charactersScanned=${prior.charactersScanned} chunksScanned=${prior.chunksScanned}`,
    `  tied=${tied.length} untied=${untied.length} pairsOmitted=${prior.pairsOmitted}`,
    `  DETERMINISTIC: ${JSON.stringify(prior) === JSON.stringify(secondPrior)}`,
    `  untied ∩ tied = ${untied.filter(({ a, b }) => ties.has(pairKey(a, b))).length} (must be 0)`,
    `  top ${SHOWN_PAIRS} targets:`,
    ...untied
      .slice(0, SHOWN_PAIRS)
      .map(({ a, b, sharedChunks }) => `    ${String(sharedChunks).padStart(4)}  ${a} <-> ${b}`),
    `  first ${SHOWN_TIES} ties (keys only):`,
    ...tied.slice(0, SHOWN_TIES).map(({ from, to, relType }) => `    ${from} -${relType}-> ${to}`),
    `  KEYS ONLY? tie objects have exactly: ${JSON.stringify(Object.keys(tied[0] ?? {}))}`,
  ];
}

async function probeSeries(name: string, scratch: string): Promise<void> {
  const source = join(folderIn('APPDATA'), 'taleweft', 'series', name, 'taleweft.db');
  if (!existsSync(source)) return console.log(`skip ${name} (no db)`);
  const copy = join(scratch, `${name}-probe.db`);
  copyDatabase(source, copy);
  initDatabase(copy);
  // The second build starts when the first is done and reads the same copy, so a difference comes
  // from the building itself.
  const [prior, secondPrior] = [await buildConnectionPrior(), await buildConnectionPrior()];
  closeDatabase();

  console.log(reportOf(name, prior, secondPrior).join('\n'));
  if (process.env.SHOW_BLOCK !== '1') return;
  // The database is closed by now, so the rendering has to manage with `prior` alone.
  const block = renderConnectionPrior(prior);
  console.log(`\n--- RENDERED BLOCK (${block.length} chars) ---`);
  console.log(`${block.slice(0, SHOWN_BLOCK_LENGTH)}\n--- (truncated) ---`);
}

const scratch = folderIn('PROBE_DIR');
mkdirSync(scratch, { recursive: true });
for (const name of process.argv.slice(2)) await probeSeries(name, scratch);
