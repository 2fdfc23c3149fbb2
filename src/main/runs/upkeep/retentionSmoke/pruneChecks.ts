/*
 * Tests the retention prune from two sides: by running it on the fixture, and by scanning the
 * source text for code that could delete archive history or start a prune. The runs go from dry to
 * real, because the dry ones expect all ten archived records and an empty prune log, while the
 * real one deletes six and logs itself. The source scan needs no database but does need the src/
 * tree, and its absence counts as a failure rather than a skip.
 */
import { resolve } from 'node:path';
import type { RetentionResult } from '../../../../shared/types/upkeep/storage';
import { getRawDatabase } from '../../../db/database';
import {
  applyRetentionPolicy,
  describePolicies,
  type RetentionOptions,
} from '../../../db/queries/upkeep/retentionPrune';
import { rowCount } from '../../../db/upgrade/probes';
import { refusalOf } from '../../kit/failures';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { findModule, hasSourceTree, listAllSourceFiles, listSourceFiles, readSource } from '../../kit/sourceText';

const POLICY = 'keep-newest-per-field';

/**
 * `options` is spread last, so a caller can replace `ranBy`, even with an empty string. Leaving
 * out `keep` tests the shipped setting.
 */
const prune = (options: Partial<RetentionOptions>) => applyRetentionPolicy(POLICY, { ranBy: 'gate', ...options });
/**
 * Gives undefined when the reason was not reported, so the checks that read a count from it fail
 * instead of passing by default.
 */
const refused = ({ refusals }: RetentionResult, wanted: string) => refusals.find(({ reason }) => reason === wanted);
const rows = (table: string): number => rowCount(getRawDatabase(), table);
/**
 * `pluck` returns the first column of each row as a bare value, so the query should select just
 * one.
 */
const column = (sql: string): unknown[] => getRawDatabase().prepare(sql).pluck().all();

function checkDryRuns({ ok }: Recorder): void {
  // The comparison is with null exactly: a policy that is not registered would give undefined and
  // fail.
  const keeps = describePolicies().map(({ policy, keep }) => [policy, keep]);
  ok(
    '9. ★ the shipped archive policy KEEPS EVERYTHING — no invented threshold ships switched on',
    Object.fromEntries(keeps)[POLICY] === null,
    keeps,
  );
  const shipped = prune({ dryRun: true });
  ok(
    '9b. …so a prune on the shipped setting deletes NOTHING and reports why',
    shipped.deleted === 0 && shipped.kept === 10 && refused(shipped, 'below-policy')?.count === 10,
    shipped.refusals,
  );

  // A run is dry unless it says otherwise.
  const dry = prune({ keep: 2 });
  ok(
    '10. ★ a DRY RUN writes nothing at all — no deletes, and no retention_prunes row',
    rows('superseded_records') === 10 && rows('retention_prunes') === 0 && dry.recordId === '',
    `archive=${rows('superseded_records')}/10 prunes=${rows('retention_prunes')} recordId="${dry.recordId}"`,
  );
  const carried = refused(dry, 'carried-in-archive');
  ok(
    '11. ★ a CITED archive record is refused by name while its uncited siblings are eligible',
    dry.deleted === 6 && carried?.count === 1 && carried.examples.includes('arc-01'),
    pairs({ deleted: dry.deleted, refusals: dry.refusals }),
  );
  ok(
    '12. ★ the CITED CANDIDATES are reported as protected even though no shipped policy targets them',
    refused(dry, 'cited-by-evidence')?.count === 3,
    dry.refusals,
  );
  ok(
    '12b. ★ the PAID CACHE is reported as never-touched (27-09: those rows are money, not disk)',
    refused(dry, 'paid-cache')?.count === 4,
    dry.refusals,
  );
}

function checkRealRun({ ok }: Recorder): void {
  // The same keep as the dry run, so the rows that go should be the 6 it announced.
  prune({ keep: 2, dryRun: false });
  const survivors = column('SELECT id FROM superseded_records ORDER BY id');
  ok(
    '13. ★ the prune deletes exactly the overflow, keeps the cited row, and keeps the short history',
    survivors.join() === 'arc-01,arc-08,arc-09,arc-short',
    pairs({ survivors }),
  );
  // `raw` yields each row as an array, and joining the outer array flattens it to
  // `keep-newest-per-field,6,gate,0`. A second row would lengthen the text, so the comparison also
  // proves that there is just one and that the dry runs logged nothing.
  const records = getRawDatabase().prepare('SELECT policy, deleted, ran_by, dry_run FROM retention_prunes').raw().all();
  ok(
    '14. ★ the prune is RECORDED — one row, carrying the policy, the counts and WHO',
    records.join() === `${POLICY},6,gate,0`,
    records,
  );
  const chunks = rows('ingestion_chunks');
  ok('14b. ★ the paid cache is UNTOUCHED by the prune — asserted, not assumed', chunks === 4, `4→${chunks}`);
  // Finds search entries whose archived record no longer exists. This has to come after the real
  // run, since before it no record has been deleted.
  const orphans = column(`
    SELECT entity_key FROM search_index
    WHERE entity_type = 'superseded' AND entity_key NOT IN (SELECT id FROM superseded_records)`);
  ok(
    "15. ★ a POLICY prune removes each record's search entry — 25-07's _ad trigger, fired by the sweep it was written for",
    orphans.length === 0,
    `orphaned search rows=${orphans.length}`,
  );
}

export function checkPolicies(recorder: Recorder): void {
  checkDryRuns(recorder);
  checkRealRun(recorder);
  // Both calls are dry by default, so they would delete nothing even if they were accepted. A
  // refusal has to be thrown to count.
  const actor = refusalOf(() => prune({ keep: 2, ranBy: '' })) !== '';
  const floor = refusalOf(() => prune({ keep: 0 })) !== '';
  recorder.ok(
    '16. ★ `ranBy` cannot be defaulted and the keep floor cannot be undercut',
    actor && floor,
    pairs({ actor, floor }),
  );
}

/** In SQL or with the query builder. */
const DELETES_HISTORY =
  /DELETE\s+FROM\s+(superseded_records|storage_observations)\b|\.delete\(\s*(schema\.)?(supersededRecords|storageObservations)\b/i;

/**
 * The patterns passed in must not carry the `g` flag: `test` would then remember its position from
 * one file to the next and could miss matches.
 */
const holding = (pattern: RegExp, files: string[]): string[] => files.filter((file) => pattern.test(readSource(file)));

function checkWhoDeletes({ ok }: Recorder): void {
  const product = holding(DELETES_HISTORY, listSourceFiles());
  // Files found only in the wider listing are printed for information and do not affect the
  // result.
  const fixtures = holding(DELETES_HISTORY, listAllSourceFiles()).filter((file) => !product.includes(file));
  console.log(
    `     (gate fixtures that delete their own scratch rows: ${fixtures.map((file) => `src/${file}`).join(', ') || 'none'})`,
  );
  // The lists are compared as joined text, so one more deleting file, or none where the pruner
  // should be, fails the check.
  const pruner = findModule('retentionPrune');
  ok(
    '18. ★ exactly ONE module of PRODUCT code can delete an archived record, and it is the pruner',
    product.join() === pruner.files.join(),
    pairs({ product, fixtures }),
  );
  // Judges by name: an exported function or constant fails if its name contains delete, remove,
  // purge or drop, in any letter case.
  ok(
    '18b. ★ the pruner exports NO per-id / per-predicate delete — pruning wholesale, never falsifying selectively',
    !/export\s+(async\s+)?(function|const)\s+\w*(delete|remove|purge|drop)/i.test(pruner.text),
    'an exported delete-shaped function was found',
  );
}

export function checkWhoPrunes(recorder: Recorder): void {
  if (hasSourceTree()) checkWhoDeletes(recorder);
  else recorder.ok('18. source scan', false, `no src/ at ${resolve('src')} — this gate must run from the repo root`);
  // The lookbehind skips the declaration `function applyRetentionPolicy(`, so that only calls
  // count. A file that calls it twice is still one caller. Without a source tree the list is empty
  // and the check below fails too.
  const callers = holding(/(?<!function )\bapplyRetentionPolicy\s*\(/, hasSourceTree() ? listSourceFiles() : []);
  recorder.ok(
    '19. ★ the pruner is reachable only from an explicit IPC call — no boot hook, no scheduled sweep',
    callers.length === 1 && callers.every((file) => file.startsWith('main/ipc-handlers/')),
    pairs({ callers }),
  );
}
