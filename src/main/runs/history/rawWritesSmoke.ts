import { resolve } from 'node:path';
import { hasSourceTree, listSourceFiles, readSource } from '../kit/sourceText';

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

/** Beside the self-checks, which the kit leaves out, these write the rows of fixtures. */
const FIXTURE_SOURCE = /(?:Measure|\/identityTimeCensus|\/namedRows|\/olderBibleTables)(?:\/|$)/;

/** The main process's source, by path without extension. A folder that is on the ledger counts as one text. */
function readModules(ledger: Record<string, number>): Map<string, string> {
  if (!hasSourceTree()) throw new Error(`the scan needs the source tree at ${resolve('src', 'main')}`);
  const modules = new Map<string, string>();
  for (const file of listSourceFiles()) {
    const path = /^main\/(.+)\.ts$/.exec(file)?.[1];
    if (!path || FIXTURE_SOURCE.test(path)) continue;
    const module = Object.keys(ledger).find((folder) => path.startsWith(`${folder}/`)) ?? path;
    modules.set(module, (modules.get(module) ?? '') + readSource(file));
  }
  return modules;
}

export function scanRawFactWrites(): RawWrites {
  const found: RawWrites = new Map();
  for (const [module, text] of readModules(RAW_FACT_WRITE_LEDGER)) {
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
