/*
 * Prepares the queue rows for the re-scan tests and the scripted answers that belong to them. One
 * row comes from a real promotion, the others are queued directly, and all get a verdict. The
 * answers are looked up by row id, so a script works with the rows of its own `markRows` call.
 */
import type { CitationVerdict } from '../../../../../shared/facts/citationReview';
import { dispositionCitationReviews, enqueueCitationReview } from '../../../../db/queries/facts/citationReviewQueue';
import type { RescanAnswer, RescanQuestion } from '../../../../services/lanes/citationRescanner';
import {
  CLAIM_DOUBLED_PLACEABLE,
  CLAIM_WORDS_DIFFER,
  type Fixture,
  inferredFrom,
  promoteCharacter,
  queuedRow,
} from './fixture';

/** What the scripted model answers: the book holds these once, twice and never. */
export const PLACEABLE = 'The packet sailed at a quarter before five and was very nearly empty.';
export const AMBIGUOUS = CLAIM_DOUBLED_PLACEABLE;
export const ABSENT = 'and the dog barked twice in the yard';
export const PADDED = `   ${PLACEABLE}   `;

export const rowWith = (id: string) => queuedRow({ id });

export function judged(
  key: string,
  field: string,
  source: Fixture | null,
  verdict: CitationVerdict = 'rescan_requested',
) {
  // A null source spreads to nothing, which gives a row without document, chunk or span.
  const passage = source && { documentId: source.documentId, chunkId: source.chunkId, ...source.span };
  const subject = { subjectKind: 'character', subjectRef: 'Rescan Fixture', field };
  const id =
    enqueueCitationReview({ claimKey: `rescan-${key}`, claim: CLAIM_WORDS_DIFFER, ...subject, ...passage }) ?? '';
  dispositionCitationReviews([id], verdict);
  return id;
}

/** The ids of the rows, named by what becomes of them, and the model that answers so. */
export async function markRows(fixture: Fixture) {
  // This row is promoted because the tests later cite its fact, so it needs a fact and evidence;
  // the directly queued ones name neither.
  await promoteCharacter(fixture, 'Packet', [inferredFrom('psychology', CLAIM_WORDS_DIFFER)]);
  const { id: placed } = await queuedRow({ subjectRef: 'Packet' });
  dispositionCitationReviews([placed], 'rescan_requested');
  const ambiguous = judged('ambiguous', 'occupation', fixture);
  const absent = judged('absent', 'coreMotivation', fixture);
  const declined = judged('declined', 'fatalFlaw', fixture);
  const unreadable = judged('unreadable', 'greatestFear', null);
  const setAside = judged('set-aside', 'psychology', fixture, 'set_aside');
  const quotes = new Map([
    [placed, PADDED],
    [ambiguous, AMBIGUOUS],
    [absent, ABSENT],
  ]);
  // Rows missing from the map get a null quote. That is how the declined row comes to find
  // nothing.
  const answer = (questions: readonly RescanQuestion[]): RescanAnswer[] =>
    questions.map(({ rowId }) => ({ rowId, quote: quotes.get(rowId) ?? null }));
  // `readable` holds four ids: the three with a quote and the declined one.
  return { placed, ambiguous, absent, declined, unreadable, setAside, readable: [...quotes.keys(), declined], answer };
}
export type Rows = Awaited<ReturnType<typeof markRows>>;
