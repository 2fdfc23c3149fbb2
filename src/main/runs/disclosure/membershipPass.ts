/*
 * Converts the membership lists of one series file into disclosures and prints how many were
 * converted, how many were skipped and why. A real run and a dry run take the same path and differ
 * in the database that withTarget opens for the job.
 */
import { countDisclosures } from '../../db/queries/disclosure/factDisclosures';
import { convertMembershipDisclosures } from '../../services/disclosure/membership';
import { overFile, printLines } from '../kit/realSeries';
import { okLine, rowCountLine, sampleText, secretsExaminedLines, targetLines, withTarget } from './passFrame';

const NAME = 'MEMBERSHIP_PASS';
const WRITE_VARIABLE = 'KELMO_CONVERT_MEMBERSHIP_WRITE';

/** Turns the lists of who knows a secret into disclosures. */
export function runMembershipPass(dbPath: string): Promise<number> {
  // Any value but exactly '1' leaves the pass a dry run.
  const target = { dbPath, write: process.env[WRITE_VARIABLE] === '1' };
  printLines(['MEMBERSHIP PASS', ...targetLines(target)]);
  return overFile(NAME, dbPath, async () => {
    // The count is taken inside the job and after the conversion, so it includes the new rows, in
    // a dry run those of the copy.
    const { report, rows } = await withTarget(target, () => ({
      report: convertMembershipDisclosures('tool'),
      rows: countDisclosures(),
    }));
    printLines([
      ...secretsExaminedLines(report.secretsExamined),
      `  CONVERTED                   : ${report.converted}`,
      `  skipped — secret has no fact: ${report.skippedNoFact}   🔴 the FK ceiling, not a bug`,
      `  skipped — fact has no doc   : ${report.skippedNoDocument}`,
      `  skipped — authored stands   : ${report.skippedAuthoredStands}`,
      `  knowers resolved / unresolved: ${report.knowersResolved} / ${report.knowersUnresolved}`,
      `  unresolved sample           : ${sampleText(report.unresolvedSample, report.unresolvedTruncated)}`,
      rowCountLine(target, rows),
      okLine(NAME, target, WRITE_VARIABLE),
    ]);
    return 0;
  });
}
