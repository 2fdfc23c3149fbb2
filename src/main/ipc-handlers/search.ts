/*
 * Answers search queries from the page, with an empty list while no series is open.
 */
import { hasSeries } from '../db/database';
import { searchAll } from '../db/queries/knowledge/search';
import { handle } from './frame';

export function registerSearchChannels(): void {
  handle('search:query', (query, options) => (hasSeries() ? searchAll(query, options) : []));
}
