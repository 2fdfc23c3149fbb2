/*
 * Scans the program's own source text to check that tuning code has no path to deleting records or
 * changing retention thresholds, and that moves are applied only from IPC handlers. The patterns
 * are first run over the product's tuning modules, then over seeded lines that must match and
 * mentions that must not, which shows the scan can still tell them apart. Without a source tree it
 * records one passing skip and stops.
 */
import type { Recorder } from '../../kit/selfCheck';
import { findModule, hasSourceTree, listAllSourceFiles, listSourceFiles, readSource } from '../../kit/sourceText';

/**
 * One match is enough to condemn a file. None of the patterns has the g flag, so test keeps no
 * position between calls and they can be reused from file to file.
 */
const WAYS_TO_EVICTION = [
  /from\s+['"][^'"]*retentionPrune['"]/,
  /\bimport\b[^;]*\bRETENTION_DEFAULTS\b/,
  /\bRETENTION_DEFAULTS\s*([[=]|\.\w)/,
  /\bapplyRetentionPolicy\s*\(/,
  /\b(DELETE\s+FROM|DROP\s+TABLE)\b/i,
  /\.delete\(/,
];

const reachesEviction = (code: string): boolean => WAYS_TO_EVICTION.some((way) => way.test(code));

const VIOLATIONS = [
  "import { applyRetentionPolicy } from '../db/queries/upkeep/retentionPrune';",
  "import { RETENTION_DEFAULTS } from '../shared/types/storage';",
  "RETENTION_DEFAULTS['keep-newest-per-field'].keep = 25;",
  'const keep = RETENTION_DEFAULTS.archive;',
  "applyRetentionPolicy('keep-newest-per-field', { dryRun: false, ranBy: 'tool' });",
  "raw.prepare('DELETE FROM superseded_records WHERE id = ?').run(id);",
  'getDatabase().delete(supersededRecords).run();',
];

/**
 * The first message ends in "RETENTION_DEFAULTS." followed by a quote. The third pattern wants a
 * word character after the dot, so this passes while RETENTION_DEFAULTS.archive is caught.
 */
const MENTIONS = [
  "throw new Error('It may never change what is deleted — see 28-04 RETENTION_DEFAULTS.');",
  "const subject = 'retention';",
];

const shown = (files: string[]): string => JSON.stringify(files.map((file) => `src/${file}`));

export function checkSources({ ok }: Recorder): void {
  if (!hasSourceTree()) {
    ok('12. source scan skipped — src/ not present in this build', true);
    return;
  }
  const isTuning = (file: string): boolean => /tuning/i.test(file);
  const product = listSourceFiles().filter(isTuning);
  // Fixtures are what the wider listing adds to the product files. They are printed but not
  // judged.
  const fixtures = listAllSourceFiles().filter((file) => isTuning(file) && !product.includes(file));
  console.log(`  · tuning modules — product: ${shown(product)}`);
  console.log(`  · tuning modules — gate fixtures (LISTED, never exempted by name): ${shown(fixtures)}`);

  const offending = product.filter((file) => reachesEviction(readSource(file)));
  ok(
    '12. ★ NO tuning module writes a retention threshold or issues a delete — the loop cannot reach eviction',
    offending.length === 0,
    shown(offending),
  );
  const missed = VIOLATIONS.filter((line) => !reachesEviction(line));
  ok('12b. ★ the scan is still able to fail — every seeded violation is caught…', missed.length === 0, missed);
  ok(
    '12c. …and a mere mention of the rule in a message is not mistaken for breaking it',
    !MENTIONS.some(reachesEviction),
  );
  const registry = findModule('types/upkeep/tuning').text;
  ok(
    '12d. ★ the registry imports nothing from storage and never reads the eviction map',
    !/from\s+['"][^'"]*storage['"]/.test(registry) && !reachesEviction(registry),
  );
  // The lookbehind skips the declaration "function applyTuning(", which would otherwise count its
  // own module as a caller.
  const callers = listSourceFiles().filter((file) => /(?<!function )\bapplyTuning\s*\(/.test(readSource(file)));
  ok(
    '13. ★ nothing applies a tuning move on boot, on a timer, or when a threshold trips',
    callers.every((file) => file.startsWith('main/ipc-handlers/')),
    `callers=${shown(callers)}`,
  );
}
