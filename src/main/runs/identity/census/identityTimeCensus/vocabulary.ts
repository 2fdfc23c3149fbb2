/*
 * Prints a fixed ledger of time words with their counts and whether each is taken. The rows come
 * out in the order in which they are written, and the printing needs neither a census nor a
 * database.
 */
import { say, tally } from '../censusKit';

/** The words for time that the source had spent on the day of the count. A dated record: nothing is counted here. */

interface VocabularyRow {
  word: string;
  count: number;
  verdict: 'SPENT' | 'FREE';
  owner?: string;
  /**
   * The parts split the count by where the word occurs, and should add up to it: for "span", 1283
   * + 558 = 1841.
   */
  parts?: Record<string, number>;
}

/**
 * Free does not mean absent: "interval" is free with a count of 5. The last ledger entry wraps
 * this function in an arrow, since map would otherwise pass the index as the count.
 */
const free = (word: string, count = 0): VocabularyRow => ({ word, count, verdict: 'FREE' });

export const VOCABULARY_LEDGER: readonly VocabularyRow[] = [
  {
    word: 'span',
    count: 1841,
    verdict: 'SPENT',
    owner:
      "the span elements of the page's markup, and in the main process a citation's code points (charStart/charEnd)",
    parts: { 'markup-span': 1283, 'code-citation-and-prose': 558 },
  },
  {
    word: 'lifespan',
    count: 306,
    verdict: 'SPENT',
    owner:
      "Phase 33's own comment markers — 306 of 306, every one of them inside a comment. The bare token is unused in code, but any naive census counts the marker layer",
    parts: { 'comment-markers': 306, code: 0 },
  },
  { word: 'era', count: 27, verdict: 'SPENT', owner: 'the phrase "film-era" — the retired Plotkiln scenes table' },
  free('interval', 5),
  free('period', 3),
  free('epoch', 2),
  ...['timespan', 'timeframe', 'validFrom', 'validUntil', 'onset'].map((word) => free(word)),
];

const MARKER_LAYER_WARNING =
  "33-05's 320 comment markers are a false-positive source: separate the comment layer from the code layer";

export function reportVocabulary(): void {
  say(0, '');
  say(2, '— (D) VOCABULARY, censused before a word is spent (grep over src/, 2026-09-03) —');
  say(4, `⚠️ ${MARKER_LAYER_WARNING}`);
  for (const { word, count, verdict, owner, parts } of VOCABULARY_LEDGER) {
    // Owner and parts are both optional, and a row made by free has neither, so its line ends
    // after the verdict.
    const details = `${owner ? ` — ${owner}` : ''}${parts ? `  {${tally(Object.entries(parts))}}` : ''}`;
    say(4, `${word.padEnd(12)} ${String(count).padStart(5)}  ${verdict.padEnd(5)}${details}`);
  }
}
