/*
 * Holds the short text that the smoke checks quote from, the claims made about it, and helpers
 * that put documents, facts and evidence rows straight into the open series. Claims are paired
 * with spans that win() finds by searching the text, so no offset is written by hand. seedProse
 * has to run before the claims are used, because the evidence rows name its document. The readers
 * at the end give a fact's rows back in the order of the text.
 */
import { codePointCount } from '../../../../../shared/common/codePoints';
import type { EvidenceLocator, FactOrigin } from '../../../../../shared/types/facts/bible';
import type { CodePointSpan } from '../../../../../shared/types/facts/citation';
import { getDatabase, getRawDatabase, schema } from '../../../../db/database';

export const PROSE_DOC_ID = 'doc-sweep-prose';
export const PROSE_CHUNK_ID = 'chunk-sweep-1';

/**
 * Expected quotes copy this text to the letter, so its line breaks, dash, underscores and curly
 * quotes all matter. The ambiguous claim needs “said the clerk” to occur twice.
 */
export const PROSE_DOC = `Chapter One — The Letter

Mr. Ferris arrived at the office before seven, as he had on every working day
for thirty years, and found the letter lying on his blotter. He read it twice
standing up, then a third time sitting down — and afterwards he could not
have said which of the three readings had _frightened_ him.

The lamp was still burning when the others came in.

“You will want to sit down,” said the clerk.

Ferris had got up again and stood at the window, where the rain was making
slow work of the soot. Nobody spoke. A cart went by below, and somewhere
in the building a door was shut with great care.

“You will want to sit down,” said the clerk again, and this time he did.

The train left at a quarter past four and was very nearly empty. He took a
corner seat, and held the letter on his knee until the hills had taken
the light.`;

/**
 * Has a space where the book breaks the line after “twice”, and two hyphens where it has a dash.
 */
export const CLAIM_FORMATTING =
  'He read it twice standing up, then a third time sitting down -- and afterwards he could not';
export const CLAIM_TYPOGRAPHY = 'which of the three readings had frightened him.';
export const CLAIM_ELIDED_CLEAN = `Mr. Ferris arrived at the office before seven ... ${CLAIM_TYPOGRAPHY}`;
/**
 * The first piece is in the book; the second is nowhere in it.
 */
export const CLAIM_ELIDED_ABSENT =
  'Mr. Ferris arrived at the office before seven ... and the dog barked twice in the yard.';
export const CLAIM_ELIDED_AMBIGUOUS = 'The lamp was still burning when the others came in ... said the clerk';
/**
 * The book says “a quarter past four”; one other word is enough to keep the claim from being
 * placed.
 */
export const CLAIM_WORDS_DIFFER = 'The train left at a half past four and was very nearly empty';

/**
 * Throws rather than passing on -1, so an edit to the prose stops the run instead of giving a
 * wrong span.
 */
function positionOf(literal: string, from = 0): number {
  const position = PROSE_DOC.indexOf(literal, from);
  if (position < 0) throw new Error(`sweep fixture: occurrence 1 of "${literal}" not found`);
  return position;
}

/** From the first `from` to the end of the next `to`. */
export function win(from: string, to: string): CodePointSpan {
  // indexOf counts UTF-16 units, but spans count code points, so the text before the position is
  // counted again. The two differ only after a character beyond the basic plane.
  const offsetAt = (position: number) => codePointCount(PROSE_DOC.slice(0, position));
  const start = positionOf(from);
  // The end is exclusive. The search for `to` begins where `from` begins, so the two may overlap.
  return { charStart: offsetAt(start), charEnd: offsetAt(positionOf(to, start) + to.length) };
}

export const paragraphWindow = () => win('Mr. Ferris arrived', '_frightened_ him.');
export const wordsWindow = () => win('The train left', 'nearly empty.');

/** Answers the span of the whole text. */
export function seedDocument(id: string, content: string, contentHash: string): CodePointSpan {
  // Bytes and code points differ here: one long dash is three bytes in UTF-8 but a single code
  // point.
  const sizes = { byteSize: Buffer.byteLength(content), codepointLength: codePointCount(content) };
  getDatabase()
    .insert(schema.documents)
    .values({ id, title: id, content, contentHash, ...sizes })
    .run();
  return { charStart: 0, charEnd: sizes.codepointLength };
}

export function seedProse(): void {
  const whole = seedDocument(PROSE_DOC_ID, PROSE_DOC, 'hash-sweep-prose');
  // A single chunk covers the whole document, so a new claim resolved against it can be looked for
  // anywhere in the prose.
  const chunk = { id: PROSE_CHUNK_ID, documentId: PROSE_DOC_ID, ordinal: 0, chunkHash: 'hash-sweep-chunk' };
  getDatabase()
    .insert(schema.ingestionChunks)
    .values({ ...chunk, ...whole, text: PROSE_DOC })
    .run();
}

/** Past the store, which would refuse some of them. */
export function seedFact(id: string, origin: FactOrigin): void {
  // All seeded facts share one subject; the id in the field keeps them apart.
  const subject = { subjectKind: 'character', subjectRef: 'Ferris', field: `field of ${id}` } as const;
  getDatabase()
    .insert(schema.bibleFacts)
    .values({ id, ...subject, assertedValue: 'x', origin, reasoning: origin === 'inferred' ? 'because' : '' })
    .run();
}

/**
 * The quote is not compared with the span, so claims that differ from the book can be stored.
 */
export function seedEvidence(id: string, factId: string, locator: EvidenceLocator, quote: string, span: CodePointSpan) {
  getDatabase()
    .insert(schema.bibleFactEvidence)
    .values({ id, factId, documentId: PROSE_DOC_ID, locator, quote, ...span })
    .run();
}

/** The fact `f-sweep-<n>` with its one row `e-sweep-<n>`. */
export function seedClaim(n: number, locator: EvidenceLocator, quote: string, span: CodePointSpan): void {
  // Only a chunk row makes the fact revealed, which is what the sweep's count of stranded revealed
  // facts depends on.
  seedFact(`f-sweep-${n}`, locator === 'chunk' ? 'revealed' : 'inferred');
  seedEvidence(`e-sweep-${n}`, `f-sweep-${n}`, locator, quote, span);
}

/**
 * The aliases give the rows the field names of a span. Rows with the same start have no fixed
 * order between them.
 */
export const rowsForFact = (factId: string) =>
  getRawDatabase()
    .prepare<[string], CodePointSpan & { id: string; documentId: string; locator: string; quote: string }>(
      `SELECT id, document_id AS documentId, locator, quote, char_start AS charStart, char_end AS charEnd
       FROM bible_fact_evidence WHERE fact_id = ? ORDER BY char_start`,
    )
    .all(factId);

/** A fact's rows as pairs of locator and quote, in the order of the book. */
export const quotesOf = (factId: string): string[][] => rowsForFact(factId).map((row) => [row.locator, row.quote]);
