/*
 * Reports from a copy of the series which location lies in which, and checks the evidence behind
 * it. Stored containments, candidates and facts are counted separately. Each citation then falls
 * into one of three classes: exact and borne out by the document's text, chunk, or unresolved. A
 * fact without evidence or an unresolved citation makes the run end with 1.
 */
import { byCodeUnits } from '../../../../shared/common/collator';
import { listFactsWithEvidenceRows } from '../../../db/queries/facts/evidenceRepairs';
import { listAllCandidates } from '../../../db/queries/ingestion/candidates';
import { listLocationContainments } from '../../../db/queries/records/locationContainments';
import { openDocumentTexts, printLines, tally, when, withCopyOfSeries } from '../../kit/realSeries';

const EDGES_SHOWN = 12;
const SAMPLES_SHOWN = 6;
const QUOTE_SHOWN = 90;

/**
 * Two approved and one pending value read like "{approved:2, pending:1}".
 */
const countsText = (values: string[]): string =>
  `{${tally(values)
    .map((pair) => pair.join(':'))
    .join(', ')}}`;

function edgeLines(): string[] {
  // Ordered by parent and then by child, so that the children of one place stand together and the
  // cut after EDGES_SHOWN falls at the same point for the same rows.
  const edges = listLocationContainments().sort(
    (one, other) => byCodeUnits(one.parentRef, other.parentRef) || byCodeUnits(one.childRef, other.childRef),
  );
  return [
    `rows: location_containments = ${edges.length}`,
    ...edges
      .slice(0, EDGES_SHOWN)
      .map(({ childRef, parentRef, status }) => `  "${childRef}" ⊂ "${parentRef}" [${status}]`),
    ...when(edges.length > EDGES_SHOWN, `  … +${edges.length - EDGES_SHOWN} more`),
  ];
}

/** Nothing for a fact without evidence. */
function sampleLine(fact: ReturnType<typeof listFactsWithEvidenceRows>[number]): string[] {
  // The child stands before the first bar, and all the rest belongs to the parent: "A|B|C" gives
  // the child "A" and the parent "B|C".
  const [child, ...parent] = fact.subjectRef.split('|');
  return fact.evidence.slice(0, 1).map(({ locator, quote }) => {
    // Runs of whitespace shrink to one space before the cut, so a quote with line breaks still
    // fits on one output line.
    const shown = `${quote.replace(/\s+/g, ' ').slice(0, QUOTE_SHOWN)}${quote.length > QUOTE_SHOWN ? '…' : ''}`;
    return `  "${child}" ⊂ "${parent.join('|')}"  ${fact.field}=${fact.assertedValue}  ${fact.origin}[${locator}]: "${shown}"`;
  });
}

/** Which location lies in which, and whether the text bears each of them out. */
export const runContainmentDump = (dbPath: string): Promise<0 | 1> =>
  withCopyOfSeries(dbPath, () => {
    const statuses = listAllCandidates().flatMap((one) => (one.candidateType === 'containment' ? one.status : []));
    const [facts, { bearsOut }] = [listFactsWithEvidenceRows('containment'), openDocumentTexts()];
    const bare = facts.filter(({ evidence }) => evidence.length === 0).length;
    const citations = facts.flatMap(({ evidence }) => evidence);
    // The locator alone is not enough: the document's text has to bear the quote out as well. An
    // exact citation that fails this is counted as unresolved.
    const exact = citations.filter((row) => row.locator === 'exact' && bearsOut(row)).length;
    const chunk = citations.filter((row) => row.locator === 'chunk').length;
    // Whatever is left over: 10 citations with 6 verified and 3 chunks leave 1 unresolved, and
    // that one is enough for a 1 at the end.
    const unresolved = citations.length - exact - chunk;
    printLines([
      `CONTAINMENT_DUMP db=${dbPath}`,
      ...edgeLines(),
      `candidates: containment = ${statuses.length}  ${countsText(statuses.sort())}`,
      `facts: containment bible_facts = ${facts.length}  origins ${countsText(facts.map(({ origin }) => origin))}  BARE=${bare} (must be 0)`,
      `citations: total ${citations.length}  verified-exact ${exact}  chunk ${chunk}  unresolved ${unresolved}`,
      'sample edges (judge TRUE/FALSE — does the text nest child in parent?):',
      ...facts.flatMap(sampleLine).slice(0, SAMPLES_SHOWN),
    ]);
    return bare === 0 && unresolved === 0 ? 0 : 1;
  });
