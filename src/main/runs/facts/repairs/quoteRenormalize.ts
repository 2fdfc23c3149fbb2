/*
 * Sorts approximate citations by whether their quote can be found in the document, and narrows
 * those found inside the span the row already claims. The whole plan is made and printed before
 * anything is written, so a dry run shows the same figures as a real one. A real run writes under
 * a fresh run id, then reads its rows and ledger back by that id to decide between 0 and 1.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import { locateQuote } from '../../../../shared/facts/quotes/quoteLocator';
import {
  countEvidence,
  countNarrowings,
  listApproximateCitations,
  listNarrowedCitations,
  type Narrowing,
  narrowCitations,
  type PlacedQuote,
} from '../../../db/queries/facts/evidenceRepairs';
import {
  type DocumentTexts,
  openDocumentTexts,
  printLines,
  repairSeries,
  specimenOf,
  tally,
  timeStamp,
  when,
} from '../../kit/realSeries';
import { bannerOf, bareFactsLine, closeWith, NOTHING_WRITTEN } from './reportLines';

/**
 * Length in characters of a trimmed line, and how often it must occur. A 12-character line seen 5
 * times is elided; seen 4 times it stays.
 */
const FURNITURE = { longest: 60, fewest: 5 };

/** Short lines that repeat through a document, such as a running head, can fall between the words of a quote. */
const withoutFurniture = (content: string): string =>
  tally(content.split('\n').map((line) => line.trim()))
    .filter(([line, count]) => line !== '' && line.length <= FURNITURE.longest && count >= FURNITURE.fewest)
    .reduce((text, [line]) => text.replaceAll(line, ' '), content);

/**
 * A target lands in exactly one of these five lists, so their lengths add up to the number of
 * targets.
 */
interface Plan extends Record<'outOfWindow' | 'furnitureBlocked' | 'genuine' | 'skipped', PlacedQuote[]> {
  narrowings: Narrowing[];
}

/**
 * Tries the row's own span first, then the whole document, then the text without furniture. The
 * order decides the label: a quote found outside its span is refused, not narrowed.
 */
function planDocument(plan: Plan, documentId: string, content: string, rows: PlacedQuote[]): void {
  let elided: string | undefined;
  for (const row of rows) {
    const found = locateQuote(documentId, content, row.quote, row, { confine: true });
    if (found) plan.narrowings.push({ row, span: found });
    else if (locateQuote(documentId, content, row.quote)) plan.outOfWindow.push(row);
    else {
      // Built at the first quote that needs it and reused for the rest of the document.
      elided ??= withoutFurniture(content);
      // The altered text gets its own id, so that the locator's index of the real content is not
      // mixed up with it. A match here is merely counted, since its offsets would not fit the
      // stored document.
      plan[locateQuote(`${documentId}::elided`, elided, row.quote) ? 'furnitureBlocked' : 'genuine'].push(row);
    }
  }
}

/** Document by document, since the locator keeps the index of only a few. */
function planNarrowings(targets: PlacedQuote[], texts: DocumentTexts): Plan {
  const plan: Plan = { narrowings: [], outOfWindow: [], furnitureBlocked: [], genuine: [], skipped: [] };
  for (const [documentId, rows] of groupBy(targets, (row) => row.documentId)) {
    // A row without a document id, or whose document has no text, goes to skipped.
    const content = documentId && texts.contentOf(documentId);
    if (documentId && content) planDocument(plan, documentId, content, rows);
    else plan.skipped = plan.skipped.concat(rows);
  }
  return plan;
}

const specimenLines = (heading: string, mark: string, rows: PlacedQuote[]): string[] =>
  when(rows.length, '', heading, ...rows.slice(0, 10).map(({ quote }) => `  ${mark} ${specimenOf(quote)}`));

function planLines(targets: number, { narrowings, outOfWindow, furnitureBlocked, genuine, skipped }: Plan): string[] {
  const [citations, exact] = [countEvidence() - countEvidence('context'), countEvidence('exact')];
  // With no citations it prints n/a instead of dividing by zero. 30 exact of 120 gives 30 (25.0%),
  // and 12 planned narrowings project 42 (35.0%).
  const withShare = (count: number): string =>
    `${count} (${citations === 0 ? '  n/a' : `${((count / citations) * 100).toFixed(1)}%`})`;
  return [
    `citations (non-context): ${citations}`,
    `  exact BEFORE:        ${withShare(exact)}`,
    `  approximate targets: ${targets}`,
    `  → would NARROW:      ${narrowings.length}`,
    `  → out-of-window:     ${outOfWindow.length}  (REFUSED — the guard doing its work)`,
    `  → still-unfound:     ${furnitureBlocked.length + genuine.length}`,
    `      of which would match if FURNITURE were elided: ${furnitureBlocked.length}`,
    `      genuine (typography we do not fold, or fabricated): ${genuine.length}`,
    ...when(skipped.length, `  → no document/content: ${skipped.length} (skipped, counted)`),
    `  exact AFTER (projected): ${withShare(exact + narrowings.length)}`,
    ...specimenLines('OUT-OF-WINDOW SPECIMENS — a quote that exists elsewhere than the row claims:', '✗', outOfWindow),
    ...specimenLines(
      'FURNITURE-BLOCKED SPECIMENS — would match if interleaved furniture were elided:',
      '~',
      furnitureBlocked,
    ),
    '',
  ];
}

function narrow(narrowings: Narrowing[], texts: DocumentTexts): 0 | 1 {
  // The context count has to be read before the write, as it is the figure the later one must
  // equal.
  const [runId, contextBefore] = [`renorm-${timeStamp()}`, countEvidence('context')];
  narrowCitations(runId, narrowings);
  const [written, logged, context] = [listNarrowedCitations(runId), countNarrowings(runId), countEvidence('context')];
  // Tests the stored rows against the document text, not the spans in the plan.
  const violations = written.filter((row) => !texts.bearsOut(row)).length;
  printLines([
    `narrowed: ${written.length} (planned ${narrowings.length})`,
    `ledger rows for run: ${logged} (MUST equal narrowed)`,
    `slice===quote violations: ${violations} (MUST be 0)`,
    `context rows: ${contextBefore} → ${context} (MUST be unchanged)`,
    bareFactsLine(),
    `run id: ${runId}`,
  ]);
  // Rows and ledger are both held against the plan, so a shortfall in either one fails the run.
  const isComplete = written.length === narrowings.length && logged === narrowings.length;
  return closeWith('RENORMALIZE', isComplete && violations === 0 && context === contextBefore);
}

/** Narrows a citation of a whole passage to its quote, where the passage holds it. None is ever moved elsewhere. */
export function runQuoteRenormalize(dbPath: string): Promise<0 | 1> {
  const isDryRun = process.env.KELMO_QUOTE_RENORMALIZE_DRYRUN === '1';
  return repairSeries(dbPath, { isDryRun }, () => {
    console.log(bannerOf('QUOTE_RENORMALIZE', dbPath, isDryRun));
    const [targets, texts] = [listApproximateCitations(), openDocumentTexts()];
    const plan = planNarrowings(targets, texts);
    printLines(planLines(targets.length, plan));
    if (!isDryRun) return narrow(plan.narrowings, texts);
    console.log(NOTHING_WRITTEN);
    return 0;
  });
}
