import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { stripComments } from '../kit/gateSource';

/** The search of our own source for writes that could pass History by. */

/** By source file, the lines of its raw writes. */
type RawWrites = Map<string, number[]>;

/** Who may write facts and citations raw, and in how many places. Each of them records what it does. */
export const RAW_FACT_WRITE_LEDGER: Record<string, number> = {
  'db/queries/facts/bibleFacts': 4,
  'db/queries/facts/citationReviewQueue': 2,
  'db/queries/facts/factRulings': 1,
  'db/queries/identity/subjectFacts': 1,
  'db/upgrade/vocabularies': 3,
  'services/identity/identityMerge': 12,
};

const FACT_TABLES = 'bible_facts|bible_fact_evidence';
const RAW_FACT_WRITE = new RegExp(
  [
    String.raw`(?:INSERT(?:\s+OR\s+[A-Z]+)?\s+INTO|UPDATE(?:\s+OR\s+[A-Z]+)?|DELETE\s+FROM)\s+(?:(?:${FACT_TABLES})\b|\$\{(?:FACTS|EVIDENCE)\})`,
    String.raw`\.(?:insert|update|delete)\(\s*(?:schema\.)?(?:bibleFacts|bibleFactEvidence)\s*\)`,
    // The writers that take the name of any table.
    String.raw`\b(?:(?:insertRow|updateRows)(?:IfFree)?|deleteRows|move)\(\s*(?:FACTS\b|EVIDENCE\b|'(?:${FACT_TABLES})')`,
  ].join('|'),
  'g',
);

/** A ruling on many facts writes their entries itself, in one statement. */
const FACT_RECORDER =
  /\b(?:recordFactChanges|recordFactChangesOn|writeFactEntry|recordIdentityWrite)\(|INSERT INTO fact_history\b/;

/** Runs write the rows of their own fixtures. */
const FIXTURE_SOURCE = /(?:Smoke|Measure|\.test|\/identityTimeCensus|\/identity\/namedRows)(?:\/|$)/;

/** The source without comments, by path without extension. A folder that is on the ledger counts as one text. */
function readModules(srcRoot: string, ledger: Record<string, number>): Map<string, string> {
  if (!existsSync(srcRoot)) throw new Error(`the scan needs the source tree at ${srcRoot}`);
  const modules = new Map<string, string>();
  for (const file of readdirSync(srcRoot, { recursive: true, encoding: 'utf8' }).sort()) {
    const path = file.replaceAll(sep, '/').replace(/\.ts$/, '');
    if (!file.endsWith('.ts') || FIXTURE_SOURCE.test(path)) continue;
    const module = Object.keys(ledger).find((folder) => path.startsWith(`${folder}/`)) ?? path;
    modules.set(module, (modules.get(module) ?? '') + stripComments(readFileSync(join(srcRoot, file), 'utf8')));
  }
  return modules;
}

export function scanRawFactWrites(srcRoot: string): RawWrites {
  const found: RawWrites = new Map();
  for (const [module, text] of readModules(srcRoot, RAW_FACT_WRITE_LEDGER)) {
    const lines = [...text.matchAll(RAW_FACT_WRITE)].map(({ index }) => text.slice(0, index).split('\n').length);
    // Under this key no ledger knows it.
    if (lines.length > 0) found.set(FACT_RECORDER.test(text) ? module : `${module} (records nothing)`, lines);
  }
  return found;
}

export function differencesFromLedger(found: RawWrites, ledger: Record<string, number>): string[] {
  const unexpected = [...found].flatMap(([file, lines]) => {
    const [allowed, at] = [ledger[file], lines.join(', ')];
    if (allowed === undefined) return [`${file}: NEW site(s) at line ${at}`];
    return allowed === lines.length
      ? []
      : [`${file}: ${lines.length} raw writes, the ledger says ${allowed} (lines ${at})`];
  });
  const gone = Object.keys(ledger).filter((file) => !found.has(file));
  return [...unexpected, ...gone.map((file) => `${file}: on the ledger, no longer writes (take it off)`)];
}
