/*
 * Tests whether the chunks and evidence quotes recorded for a series' longest manuscript (A) can
 * be found again in other texts (B). `readOf` prepares A once, and `measureEditions` then fetches
 * or derives each B through `textOf` and passes it to `measurePair`. Chunks and shingles are
 * compared in folded form, while quotes go through `locateQuote`. Missing files and a failed
 * control are added to `problems`; the remaining pairs are still measured.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { clearEvidenceCache } from '../../../../../shared/facts/quotes/documentIndex';
import { normalizeQuote } from '../../../../../shared/facts/quotes/quoteFolding';
import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import type { RawDatabase } from '../../../../db/database';
import { megabytes, percentOf, startClock } from '../../../kit/realSeries';
import { bookOf, retypeset, shingles } from './bookText';
import type { Pair } from './targets';

/** Whether the chunks and quotes of the edition that was read (A) can be found in another (B). */

/** A chunk falls into the first bucket whose share of its shingles B has. */
const BUCKET_FLOORS = [0.95, 0.5, 0.05, 0];

/**
 * SQLite's `length` counts characters of text, not bytes, so the longest manuscript is the one
 * with most characters. A series without a non-empty manuscript throws, which spares callers a
 * null check.
 */
export function longestManuscript(slug: string, raw: RawDatabase) {
  const document = raw
    .prepare<[], { id: string; title: string; content: string; contentHash: string }>(
      `SELECT id, title, content, content_hash AS contentHash FROM documents WHERE content <> ''
       ORDER BY length(content) DESC LIMIT 1`,
    )
    .get();
  if (!document) throw new Error(`${slug} has no stored manuscript.`);
  return document;
}

/**
 * Starts each text with the evidence cache cleared, and the callers pass an id that differs by
 * series and edition, so one text's lookups are kept apart from another's.
 */
function foundIn(documentId: string, content: string, quotes: string[]): string[] {
  clearEvidenceCache();
  return quotes.filter((quote) => locateQuote(documentId, content, quote));
}

/**
 * `foundQuotes` holds the quotes that can be located in A itself; it is the baseline for B, so a
 * quote that A cannot locate is not held against an edition. The query does not remove duplicates,
 * so a quote stored twice counts twice.
 */
function readOf(slug: string, raw: RawDatabase) {
  const { id, title, content } = longestManuscript(slug, raw);
  const textsOf = (query: string) => raw.prepare<[string], string>(query).pluck().all(id);
  const chunks = textsOf(
    'SELECT text FROM ingestion_chunks WHERE document_id = ? AND text IS NOT NULL ORDER BY ordinal',
  );
  const quotes = textsOf("SELECT quote FROM bible_fact_evidence WHERE document_id = ? AND quote <> ''");
  return {
    slug,
    title,
    content,
    quotes,
    foldedChunks: chunks.map(normalizeQuote),
    shingles: shingles(normalizeQuote(content)),
    foundQuotes: foundIn(`measure-82-01:A:${slug}`, content, quotes),
  };
}

type Edition = ReturnType<typeof readOf>;

function measurePair(a: Edition, { label, kind }: Pair, text: string) {
  const elapsedMs = startClock();
  const b = bookOf([text]);
  const countInB = (some: string[]) => some.filter((shingle) => b.shingles.has(shingle)).length;
  // Coverage is the part of a chunk's shingles that B has: 22 of 40 gives 0.55, which lands in the
  // 0.5 bucket. A chunk too short to have shingles gets 0 and lands in the last one.
  const bucketOfEach = a.foldedChunks.map((chunk) => {
    const own = shingles(chunk);
    const coverage = own.length === 0 ? 0 : countInB(own) / own.length;
    // `find` takes the first match, so the floors must stay in descending order. The closing 0
    // catches whatever is left, which means each chunk gets a bucket.
    return BUCKET_FLOORS.find((floor) => coverage >= floor);
  });
  // An empty folded chunk is kept out of `chunksWhole`, because `includes('')` is true for any
  // string, yet it still counts in `chunks`. `ms` comes last in the literal so that it takes in
  // the quote search just above it.
  return {
    series: a.slug,
    label,
    kind,
    bBytes: Buffer.byteLength(text),
    chunksWhole: a.foldedChunks.filter((chunk) => chunk !== '' && b.folded.includes(chunk)).length,
    chunks: a.foldedChunks.length,
    buckets: BUCKET_FLOORS.map((floor) => bucketOfEach.filter((bucket) => bucket === floor).length),
    bookShingles: percentOf(countInB(a.shingles), a.shingles.length),
    quotesInA: a.foundQuotes.length,
    quotes: a.quotes.length,
    quotesInB: foundIn(`measure-82-01:${a.slug}:${label}`, text, a.foundQuotes).length,
    ms: elapsedMs(),
  };
}

type EditionsRow = ReturnType<typeof measurePair>;

function lineOf({ label, kind, chunksWhole, chunks, quotesInA, quotesInB, ...row }: EditionsRow): string {
  return [
    `  ${label.padEnd(22)} [${kind}] ${megabytes(row.bBytes)}`,
    `(i) ${chunksWhole}/${chunks} ${percentOf(chunksWhole, chunks)}`,
    `(ii) ${row.buckets.join(' / ')}`,
    `book shingles ${row.bookShingles}`,
    `(iii) ${quotesInA === 0 ? 'n/a (no quotes)' : `${quotesInB}/${quotesInA} ${percentOf(quotesInB, quotesInA)}`}`,
    `(iv) ${row.ms} ms`,
  ].join(' · ');
}

function textOf(pair: Pair, a: Edition, editionsFolder: string): string | null {
  // Pairs without a file are derived from A's own content, so they need nothing in the editions
  // folder. A missing file gives null, which the caller counts as a problem before moving on.
  if (!('file' in pair)) return pair.kind === 'identical' ? a.content : retypeset(a.content);
  const path = join(editionsFolder, pair.file);
  if (existsSync(path)) return readFileSync(path, 'utf8');
  console.log(`  ${pair.label}: MISSING ${path} ❌`);
  return null;
}

export function measureEditions(slug: string, raw: RawDatabase, pairs: Pair[], editionsFolder: string) {
  const a = readOf(slug, raw);
  const [quotes, found] = [a.quotes.length, a.foundQuotes.length];
  console.log(
    `\n── ${slug} · A = "${a.title}" (${megabytes(Buffer.byteLength(a.content))}) · ${a.foldedChunks.length} chunks · ${quotes} evidence quotes, ${found} (${percentOf(found, quotes)}) found in A itself`,
  );
  const rows: EditionsRow[] = [];
  let problems = 0;
  for (const pair of pairs) {
    const text = textOf(pair, a, editionsFolder);
    if (text === null) {
      problems += 1;
      continue;
    }
    const row = measurePair(a, pair, text);
    rows.push(row);
    console.log(lineOf(row));
    // A compared with itself has to find all its chunks and all the quotes A could locate. With 40
    // chunks, 39 found whole is enough to count a problem, since the other rows can't be relied on
    // then.
    if (pair.kind === 'identical' && (row.chunksWhole < row.chunks || row.quotesInB < row.quotesInA)) {
      console.log('    ❌ THE CONTROL IS NOT 100%: the harness is wrong');
      problems += 1;
    }
  }
  return { rows, problems };
}
