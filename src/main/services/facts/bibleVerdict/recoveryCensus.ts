/*
 * Runs the quote recovery over each coarse claim, within the span its row stores, and counts the
 * outcomes. Rows without prose, words or a span are counted as unresolvable and go no further. For
 * the others the outcome is held against a search for the claim's words in the whole document, and
 * the first few disagreements are kept as samples.
 */
import { beginningOf } from '../../../../shared/common/codePoints';
import { isSpan, type RecoveryOutcome, recoverQuoteOutcome } from '../../../../shared/facts/quotes/quoteRecovery';
import type { CodePointSpan } from '../../../../shared/types/facts/citation';
import type { VerdictReader } from '../../../db/queries/facts/verdict/verdictReader';
import { readClaims } from '../../../db/queries/facts/verdict/verdictRows';
import type { BibleVerdict } from './assembly';
import { isCoarse, type Prose, proseOf } from './fabrication';

/** What the recovery of quotes would make of every coarse row. Nothing is written. */

/** A row whose words the text has and the recovery doesn't find, or the other way round. */
interface RecoveryDivergence {
  claim: string;
  outcome: RecoveryOutcome['outcome'];
  matchCount: number;
  formattingOnly: boolean;
  storedSpan: string;
  /**
   * Either a span such as 120..180, or the outcome with its number of matches, such as
   * document-wide ambiguous(3).
   */
  foundAt: string;
}

export interface RecoveryCensus {
  chunkRows: number;
  wouldRecover: number;
  wouldRefuseAmbiguous: number;
  wouldRefuseNoMatch: number;
  unresolvable: number;
  divergences: RecoveryDivergence[];
}

const KEPT_DIVERGENCES = 5;
const SHOWN_CLAIM_LENGTH = 140;

const COUNTED_AS = {
  recovered: 'wouldRecover',
  ambiguous: 'wouldRefuseAmbiguous',
  'no-match': 'wouldRefuseNoMatch',
} as const;

/** The coarse rows that a recovery should place, going by the verdict's own sorting of them. */
export const expectedRecoverable = ({
  fabrication,
}: {
  fabrication: Pick<BibleVerdict['fabrication'], 'claimedQuoteFormattingOnly' | 'claimedQuoteLocatable'>;
}): number => fabrication.claimedQuoteFormattingOnly + fabrication.claimedQuoteLocatable;

const spanText = ({ charStart, charEnd }: CodePointSpan): string => `${charStart}..${charEnd}`;

const shortened = (claim: string): string =>
  claim.length > SHOWN_CLAIM_LENGTH ? `${beginningOf(claim, SHOWN_CLAIM_LENGTH)}…` : claim;

function findAnywhere({ id, content }: Prose, claim: string): string {
  // The length counts UTF-16 units, which are never fewer than the code points, so this end lies
  // beyond the text whatever characters it holds.
  const wholeText = { charStart: 0, charEnd: content.length + 1 };
  const { hit, outcome, matchCount } = recoverQuoteOutcome(id, content, claim, wholeText);
  return hit ? spanText(hit) : `document-wide ${outcome}(${matchCount})`;
}

export function censusRecovery(reader: VerdictReader, seriesId: string): RecoveryCensus {
  const { documents, claims } = readClaims(reader);
  // The series is part of the id, so equal row ids from two series stay apart wherever the id
  // serves as a key.
  const proses = new Map(documents.map(({ id, content }) => [id, proseOf({ id: `${seriesId}:${id}`, content })]));
  const coarse = claims.filter(isCoarse);
  const census: RecoveryCensus = {
    chunkRows: coarse.length,
    wouldRecover: 0,
    wouldRefuseAmbiguous: 0,
    wouldRefuseNoMatch: 0,
    unresolvable: 0,
    divergences: [],
  };
  for (const row of coarse) {
    const { quote } = row;
    const prose = proses.get(row.documentId ?? '');
    if (!prose?.content || quote.trim() === '' || !isSpan(row)) {
      census.unresolvable += 1;
      continue;
    }
    const { outcome, matchCount } = recoverQuoteOutcome(prose.id, prose.content, quote, row);
    // Each coarse row adds to exactly one count, so the three outcomes and unresolvable sum to
    // chunkRows.
    census[COUNTED_AS[outcome]] += 1;
    // The counting above goes on for the remaining rows. Only the sampling stops, which spares
    // them the word search and the second recovery.
    if (census.divergences.length === KEPT_DIVERGENCES) continue;
    const formattingOnly = prose.hasWordsOf(quote);
    // Agreement means words present and recovered, or neither. A row whose words are there but
    // which came out 'ambiguous' is therefore a divergence too.
    if (formattingOnly === (outcome === 'recovered')) continue;
    const places = { storedSpan: spanText(row), foundAt: findAnywhere(prose, quote) };
    census.divergences.push({ claim: shortened(quote), outcome, matchCount, formattingOnly, ...places });
  }
  return census;
}
