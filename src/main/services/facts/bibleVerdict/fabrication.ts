import { type IndexedText, indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { groupBy } from '../../../../shared/common/groupBy';
import { locateQuote } from '../../../../shared/facts/quotes/quoteLocator';
import { isSpan } from '../../../../shared/facts/quotes/quoteRecovery';
import { skeletonText, skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import type { CodePointSpan } from '../../../../shared/types/facts/citation';
import type { ClaimRow, EvidenceRow, VerdictRows } from '../../../db/queries/facts/verdict/verdictRows';

/** Whether the quotes that evidence claims stand in the prose. No locator is believed: every span is cut again. */

/** What can be found of one row of evidence. */
type Finding =
  | 'context'
  | 'verifiedExact'
  | 'mismatched'
  | 'unresolvable'
  | 'citationsAmbiguousAnchored'
  | 'citationsAmbiguousUnanchored'
  | 'claimedQuoteUnresolvable'
  | 'claimedQuoteLocatable'
  | 'claimedQuoteAbsent'
  | 'claimedQuoteFormattingOnly'
  | 'claimedQuoteElidedComposite'
  | 'claimedQuoteWordsDiffer';

/** The findings that are charged to the reading which brought the row. */
export const FAB_KEYS = [
  'verifiedExact',
  'mismatched',
  'unresolvable',
  'citationsAmbiguousAnchored',
  'context',
  'claimedQuoteAbsent',
  'claimedQuoteWordsDiffer',
] as const satisfies Finding[];

/** For each finding, the rows of which it is true. */
export type Findings = Map<Finding, { candidateId: string }[]>;

export interface Prose {
  id: string;
  content: string;
  codePoints: IndexedText;
  /** Whether it has a claim's words in the claim's order, whatever their case and punctuation. */
  hasWordsOf(claim: string): boolean;
}

export function proseOf({ id, content }: { id: string; content: string }): Prose {
  let skeleton: string | undefined;
  function hasWordsOf(claim: string): boolean {
    skeleton ??= skeletonText(content);
    return skeleton.includes(skeletonText(claim));
  }
  return { id, content, codePoints: indexCodePoints(content), hasWordsOf };
}

/** A row that gives a model's words, or words that were placed afterwards. */
export const isCoarse = ({ locator }: ClaimRow): boolean => locator !== 'exact' && locator !== 'context';

const ELLIPSIS = /\.{3}|…/;

/** Fewer words than this stand somewhere in any novel. */
const MIN_FRAGMENT_WORDS = 3;

function classifyAbsent(claim: string, prose: Prose): Finding {
  if (prose.hasWordsOf(claim)) return 'claimedQuoteFormattingOnly';
  const fragments = ELLIPSIS.test(claim)
    ? claim.split(ELLIPSIS).filter((fragment) => skeletonWords(fragment).length >= MIN_FRAGMENT_WORDS)
    : [];
  return fragments.length > 0 && fragments.every(prose.hasWordsOf)
    ? 'claimedQuoteElidedComposite'
    : 'claimedQuoteWordsDiffer';
}

function examineClaim({ quote }: EvidenceRow, prose?: Prose): Finding[] {
  if (!prose?.content || quote.trim() === '') return ['claimedQuoteUnresolvable'];
  if (locateQuote(prose.id, prose.content, quote)) return ['claimedQuoteLocatable'];
  return ['claimedQuoteAbsent', classifyAbsent(quote, prose)];
}

function examineExact(row: EvidenceRow, prose?: Prose, chunk?: CodePointSpan): Finding[] {
  const { quote } = row;
  if (!prose || !isSpan(row)) return ['unresolvable'];
  const finding =
    sliceByCodepoint(prose.codePoints, row.charStart, row.charEnd) === quote ? 'verifiedExact' : 'mismatched';
  const locate = (refuseAmbiguous: boolean) => locateQuote(prose.id, prose.content, quote, chunk, { refuseAmbiguous });
  if (locate(true) || !locate(false)) return [finding];
  return [finding, chunk ? 'citationsAmbiguousAnchored' : 'citationsAmbiguousUnanchored'];
}

export function examineEvidence({ documents, evidence, chunkSpans }: VerdictRows): Findings {
  const chunks = new Map(chunkSpans.map((chunk) => [chunk.id, chunk]));
  const examine = (row: EvidenceRow, prose?: Prose): Finding[] => {
    if (row.locator === 'context') return ['context'];
    return isCoarse(row) ? examineClaim(row, prose) : examineExact(row, prose, chunks.get(row.chunkId ?? ''));
  };
  // One text after the other: the locator keeps the indexes of only a few.
  const entries = [...groupBy(evidence, (row) => row.documentId)].flatMap(([documentId, rows]) => {
    const document = documents.find(({ id }) => id === documentId);
    const prose = document && proseOf(document);
    return rows.flatMap((row) => examine(row, prose).map((finding) => ({ finding, candidateId: row.candidateId })));
  });
  return groupBy(entries, ({ finding }) => finding);
}

export function fabricationOf(findings: Findings, evidence: readonly EvidenceRow[]) {
  const count = (finding: Finding) => findings.get(finding)?.length ?? 0;
  return {
    verifiedExact: count('verifiedExact'),
    citationsAmbiguous: {
      anchored: count('citationsAmbiguousAnchored'),
      // Tested against the whole text since the passage is gone, which overstates.
      unanchored: count('citationsAmbiguousUnanchored'),
    },
    mismatched: count('mismatched'),
    unresolvable: count('unresolvable'),
    exactTotal: evidence.filter(({ locator }) => locator === 'exact').length,
    chunk: evidence.filter(isCoarse).length,
    context: count('context'),
    claimedQuoteLocatable: count('claimedQuoteLocatable'),
    claimedQuoteAbsent: count('claimedQuoteAbsent'),
    claimedQuoteUnresolvable: count('claimedQuoteUnresolvable'),
    claimedQuoteFormattingOnly: count('claimedQuoteFormattingOnly'),
    claimedQuoteElidedComposite: count('claimedQuoteElidedComposite'),
    claimedQuoteWordsDiffer: count('claimedQuoteWordsDiffer'),
    evidenceTotal: evidence.length,
  };
}
