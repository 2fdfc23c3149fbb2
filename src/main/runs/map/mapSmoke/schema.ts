import { getRawDatabase } from '../../../db/database';
import { untilFirstFailure } from '../../kit/firstFailure';

export const expect = untilFirstFailure('MAP_SMOKE');

export const TRAVERSAL_INDEXES = ['idx_traversal_edges_a', 'idx_traversal_edges_b'];

/** The statement that made a table or an index; empty when there is none of that name. */
export const definitionOf = (name: string): string =>
  String(getRawDatabase().prepare('SELECT sql FROM sqlite_master WHERE name = ?').pluck().get(name) ?? '');

/** Those of the words that a table's definition doesn't allow. */
export const missingFrom = (table: string, words: readonly string[]): string[] =>
  words.filter((word) => !definitionOf(table).includes(`'${word}'`));

export const missingIndexes = (names: readonly string[]): string[] => names.filter((name) => !definitionOf(name));
