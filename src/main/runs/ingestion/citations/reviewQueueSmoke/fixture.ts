/*
 * Supplies a short manuscript, claims that relate to it in known ways, and helpers that send such
 * claims through the application's own services. `storeFixture` stores the text and keeps its
 * first chunk; `resolveClaim` and `promoteCharacter` attach claims to that chunk, the first
 * resolving a claim directly, the second seeding a candidate and running promotion. Other helpers
 * look up the facts and queue rows that result. Wording and offsets are asserted in `freshClaims`,
 * so an edit to the text can break those checks.
 */
import { sliceByCodepoint } from '../../../../../shared/common/codePoints';
import { CITATION_REVIEW_FORBIDDEN_VERBS } from '../../../../../shared/facts/citationReview';
import { isCitation } from '../../../../../shared/facts/evidence';
import type { CitationReviewListing, CodePointSpan } from '../../../../../shared/types/facts/citation';
import type { FieldProvenanceEntry } from '../../../../../shared/types/ingestion/extraction';
import { listCitationReviews } from '../../../../db/queries/facts/citationReviewQueue';
import { getFactEvidence } from '../../../../db/queries/facts/factEvidence';
import { listChunksByDocument } from '../../../../db/queries/ingestion/ingestionChunks';
import { assembleBibleFacts } from '../../../../services/facts/bibleFacts';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import { resolveEvidence } from '../../../../services/ingestion/findings/quotedEvidence';
import { runPromotion } from '../../../../services/ingestion/promotion';
import { fp, seedCandidate, seedDocument } from '../../kit';

/** Each character is one string position, so `indexOf` gives the offsets that are stored. */
export const DOC_TEXT = `CHAPTER ONE — THE SUMMONS

Miss Vane reached the ferry office before six, with the letter still
folded in her glove and the rain coming in sideways off the old quays.
She read it once at the counter, then again on the steps — and could not
afterwards have said which reading had _alarmed_ her the more.

The gulls were still crying when the harbourmaster came out.

“You had better sit down,” said the harbourmaster.

Nobody spoke to her for a long while. A boy swept the boards
around her boots, a clerk sorted tickets into their trays,
and the stove ticked as it cooled in its corner by the door.

“You had better sit down,” said the harbourmaster, more gently still.

The packet sailed at a quarter before five and was very nearly empty. She
stood at the rail until the last lamp of the town had gone astern.`;

/**
 * Two hyphens stand where the book has a long dash; the words are the same.
 */
export const CLAIM_FORMATTING = 'She read it once at the counter, then again on the steps -- and could not';
/**
 * Lacks the underscores that the book has around `alarmed`.
 */
export const CLAIM_TYPOGRAPHY = 'afterwards have said which reading had alarmed her the more.';
export const CLAIM_ELIDED_CLEAN =
  'Miss Vane reached the ferry office before six ... which reading had alarmed her the more.';
/**
 * The first half is in the book, the second nowhere.
 */
export const CLAIM_ELIDED_ABSENT =
  'Miss Vane reached the ferry office before six ... and the dog barked twice in the yard.';
/**
 * One word off: the book says five.
 */
export const CLAIM_WORDS_DIFFER = 'The packet sailed at a quarter before four and was very nearly empty';
/**
 * Without the book's comma and quotation marks, the same words fit two speeches.
 */
export const CLAIM_AMBIGUOUS = 'You had better sit down said the harbourmaster';
export const CLAIM_DOUBLED_PLACEABLE = 'said the harbourmaster';
export const CLAIM_PLACEABLE = 'The gulls were still crying when the harbourmaster came out.';

/** The stored manuscript, and the one chunk that every claim was read from. */
export interface Fixture {
  documentId: string;
  chunkId: string;
  span: CodePointSpan;
  graph: GraphClient;
}

export function storeFixture(graph: GraphClient): Fixture {
  const documentId = seedDocument('The Summons', DOC_TEXT, 'smoke-30-05-summons', { triaged: false });
  // Only the first chunk is kept, so the text has to stay short enough for one; `checkFixture`
  // asserts this, because both places of the ambiguous claim must lie in it.
  const [chunk] = listChunksByDocument(documentId);
  if (!chunk) throw new Error('fixture broken: the document produced no chunks');
  return { documentId, chunkId: chunk.id, span: { charStart: chunk.charStart, charEnd: chunk.charEnd }, graph };
}

export function occurrences(literal: string): number {
  let count = 0;
  // Advancing by one position counts overlapping matches too. The literal must not be empty:
  // `indexOf` finds an empty string at every position, so the loop would not end.
  for (let at = DOC_TEXT.indexOf(literal); at >= 0; at = DOC_TEXT.indexOf(literal, at + 1)) count += 1;
  return count;
}

type Quoted = { quote: string; charStart?: number | null; charEnd?: number | null };

/**
 * Offsets may be null or absent, so both are checked first. An empty quote is refused because an
 * empty slice would equal it.
 */
export const isBookText = ({ quote, charStart, charEnd }: Quoted): boolean =>
  typeof charStart === 'number' &&
  typeof charEnd === 'number' &&
  quote !== '' &&
  sliceByCodepoint(DOC_TEXT, charStart, charEnd) === quote;

export const resolveClaim = ({ documentId, chunkId }: Fixture, claim?: string) =>
  resolveEvidence({ id: 'cand-rq-probe', documentId, sourceChunkId: chunkId }, claim);

/** Promotes a character that has a value in every field that is claimed. */
export function promoteCharacter(fixture: Fixture, name: string, fieldProvenance: FieldProvenanceEntry[]) {
  // A claim on `habits` for `Ines` yields the value `the habits of Ines`. Two entries for one
  // field leave a single value.
  const values = Object.fromEntries(fieldProvenance.map(({ field }) => [field, `the ${field} of ${name}`]));
  const source = { documentId: fixture.documentId, sourceChunkId: fixture.chunkId };
  seedCandidate('character', name, { name, ...values }, { ...source, fieldProvenance });
  return runPromotion(fixture.graph);
}

export const inferredFrom = (field: string, quote: string): FieldProvenanceEntry =>
  fp(field, 'inferred', 'low', { quote, reasoning: 'The passage suggests it.' });

export const factOf = (name: string, field: string) =>
  assembleBibleFacts('character', name).facts.find((fact) => fact.field === field);

export const listQueue = (): Promise<CitationReviewListing[]> => listCitationReviews({ state: 'all' });

/** For the row that later assertions work on: without it none of them would mean anything. */
export async function queuedRow(like: Partial<Record<'id' | 'subjectRef' | 'field', string>>) {
  // All given keys must match and the first such row wins; an empty `like` matches whichever row
  // comes first.
  const wanted = Object.entries(like) as [keyof typeof like, string][];
  const row = (await listQueue()).find((each) => wanted.every(([key, value]) => each[key] === value));
  if (!row) throw new Error(`the queue holds no row like ${JSON.stringify(like)}`);
  return row;
}

/**
 * False also when the row has no evidence id or the id finds no evidence.
 */
export function namesCitation({ evidenceId }: CitationReviewListing): boolean {
  const evidence = evidenceId && getFactEvidence(evidenceId);
  return !!evidence && isCitation(evidence.locator);
}

/**
 * Matches inside longer words as well. Only the name is lower-cased, so the listed verbs must be
 * lower case to be found.
 */
export const soundsDestructive = (name: string): boolean =>
  CITATION_REVIEW_FORBIDDEN_VERBS.some((verb) => name.toLowerCase().includes(verb));
