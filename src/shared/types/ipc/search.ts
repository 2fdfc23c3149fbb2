import type { SearchHit, SearchOptions } from '../knowledge/search';
import { channel } from './channel';

export const SEARCH_CHANNELS = {
  /** Records that are named so first, replaced values last; nothing while no series is open. */
  'search:query': channel<(query: string, options?: SearchOptions) => SearchHit[]>()(),
};
