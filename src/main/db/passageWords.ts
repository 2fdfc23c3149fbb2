import type { Database } from 'better-sqlite3';
import { withChaptersCounted } from '../../shared/sections/numberedHeading';
import { sha256 } from '../files/sha256';

/**
 * Stands for what a passage says, however it is set: a chapter that is put in front changes the numbers in the headings of
 * all others, and an export has other empty lines than the text that was read in. It is stored, and what was paid for is
 * found by it: **whoever changes it has the column filled anew**, with `rememberWords`.
 */
export const hashWords = (text: string): string => sha256(withChaptersCounted(text).replace(/\s+/g, ' ').trim());

/** For passages that were stored before their words had a hash. */
export function rememberWords(raw: Database): void {
  raw.function('hash_words', { deterministic: true }, (text) => hashWords(String(text)));
  raw.exec('UPDATE ingestion_chunks SET words_hash = hash_words(text)');
}
