/*
 * Lists the pairs of characters that identity secrets suggest, working on a copy of the series.
 * The variant table is counted before and after the candidates are derived, and a difference turns
 * the run into a refusal.
 */
import { PERSONA_OUTCOMES, type PersonaCandidateReport } from '../../../../shared/types/records/persona';
import { derivePersonaCandidates } from '../../../services/records/characters/personaCandidates';
import { overFile, printLines, refuse, when, withCopyOfSeries } from '../../kit/realSeries';
import { countOf } from '../../kit/verdicts';

/**
 * Opens the success line and is handed on with refusals, so both carry the same name.
 */
const NAME = 'PERSONA_CANDIDATES';

function reportLines(report: PersonaCandidateReport): string[] {
  const { secretsExamined } = report;
  // Adds up the outcomes from the shared list, so an outcome added there joins the sum by itself,
  // though its own line below must be written by hand. With 5 secrets examined and outcomes adding
  // up to 4, the report says `4 === 5 🔴 NO`; the exit code does not depend on it.
  const sum = PERSONA_OUTCOMES.reduce((total, outcome) => total + report[outcome], 0);
  return [
    ...when(
      secretsExamined === 0,
      '  🔴 ZERO IDENTITY-TYPED SECRETS HERE — either the series has none, or this is the',
      '     WRONG PATH. Nothing below distinguishes those two, so neither is claimed.',
    ),
    `  identity-typed secrets      : ${secretsExamined}`,
    `  PROPOSED (secrets)          : ${report.proposed}  ⇒ ${report.distinctPairs} distinct pair(s)`,
    `  refused — no character row  : ${report.noRow}`,
    `  refused — only one name     : ${report.oneNameOnly}`,
    `  refused — same name twice   : ${report.sameName}   ★ the MERGE case, protected (10a)`,
    `  refused — three or more     : ${report.ambiguous}   30-06: refuse, never choose`,
    `  already linked by the author: ${report.alreadyLinked}`,
    `  already RULED by the author : ${report.alreadyRuled}   39-11: different / unsettled / deferred`,
    `  reconciles                  : ${sum} === ${secretsExamined} ${sum === secretsExamined ? '✅' : '🔴 NO'}`,
    ...report.proposals.flatMap(({ grade, refA, bodyA, refB, bodyB, secrets }) => [
      `   • [${grade}] ${refA} (body ${bodyA})  ↔  ${refB} (body ${bodyB})`,
      `       said by: ${secrets.join(' · ')}`,
    ]),
    '  ⚠️ These are SUGGESTIONS. A name in an identity secret may be a keeper or a kept-from,',
    '     not a face — read the secret title beside each pair. Nothing here has been written.',
  ];
}

function listCandidates(): 0 | 1 {
  // The count must be taken before `derivePersonaCandidates` runs, or a row written by it would be
  // in both numbers.
  const before = countOf('entity_variants');
  printLines(reportLines(derivePersonaCandidates()));
  const after = countOf('entity_variants');
  console.log(
    `  pair-table rows             : ${before} before, ${after} after ${before === after ? '✅ unchanged' : '🔴 CHANGED'}`,
  );
  // Comes after the report and both counts are printed, so a refused run still shows what it
  // found.
  if (before !== after) return refuse(NAME, 'the read changed the database');
  console.log(`${NAME}_OK (nothing written)`);
  return 0;
}

/** The pairs of characters that the secrets of a series suggest may be one person. */
export function runPersonaPass(dbPath: string): Promise<number> {
  // Printed before the file is opened, so the path is on screen even if `overFile` refuses it.
  printLines([
    'PERSONA CANDIDATES',
    `  database : ${dbPath}`,
    '  mode     : the PASS writes no rows — $0, no model, no writer, no write switch.',
  ]);
  return overFile(NAME, dbPath, () => withCopyOfSeries(dbPath, listCandidates));
}
