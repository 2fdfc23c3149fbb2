/*
 * Moves evidence rows with an empty quote from the chunk locator to context, then counts again to
 * judge the result. The listing made before the write supplies both the printed breakdown and the
 * number the write must match. A dry run stops after the breakdown.
 */
import {
  countApproximateCitations,
  countEmptyCitations,
  listKindsOfEmptyQuotes,
  listRevealedOnContextAlone,
  reclassifyEmptyQuotes,
} from '../../../db/queries/facts/evidenceRepairs';
import { mostFirst, printLines, repairSeries, tally } from '../../kit/realSeries';
import { bannerOf, bareFactsLine, closeWith, NOTHING_WRITTEN } from './reportLines';

/**
 * Success needs four things at once: the expected number moved, no approximate citation gone, no
 * empty citation left, and no revealed fact resting on context alone.
 */
function reclassify(expected: number): 0 | 1 {
  const citationsBefore = countApproximateCitations();
  const moved = reclassifyEmptyQuotes();
  // A signed difference, so a count that grew fails as well.
  const touched = citationsBefore - countApproximateCitations();
  const [remaining, unsupported] = [countEmptyCitations(), listRevealedOnContextAlone()];
  printLines([
    `reclassified: ${moved} (expected ${expected})`,
    `real chunk citations touched: ${touched} (MUST be 0)`,
    `empty-quote CITATIONS remaining: ${remaining} (MUST be 0)`,
    `REVEALED facts standing only on context: ${unsupported.length} (MUST be 0)`,
    ...unsupported.slice(0, 10).map((fact) => `  ✗ ${fact.subjectKind} · ${fact.subjectRef} · ${fact.field}`),
    bareFactsLine(),
  ]);
  return closeWith('RECLASSIFY', moved === expected && touched === 0 && remaining === 0 && unsupported.length === 0);
}

/** Labels evidence that quotes nothing as context, so that it no longer passes for a citation. */
export function runEvidenceReclassify(dbPath: string): Promise<0 | 1> {
  // Exactly '1' asks for a dry run; unset or any other value writes.
  const isDryRun = process.env.KELMO_EVIDENCE_RECLASSIFY_DRYRUN === '1';
  return repairSeries(dbPath, { isDryRun }, () => {
    const kinds = listKindsOfEmptyQuotes('chunk');
    printLines([
      bannerOf('EVIDENCE_RECLASSIFY', dbPath, isDryRun),
      `target rows (locator='chunk' AND quote is empty): ${kinds.length}`,
      ...mostFirst(tally(kinds)).map(([kind, count]) => `  ${kind.padEnd(14)} ${count}`),
    ]);
    if (!isDryRun) return reclassify(kinds.length);
    console.log(NOTHING_WRITTEN);
    return 0;
  });
}
