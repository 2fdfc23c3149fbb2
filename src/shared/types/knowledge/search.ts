import type { LocationOpenTarget, SceneOpenTarget, SearchEntityType } from '../../knowledge/searchLabels';

export interface SearchOptions {
  limit?: number;
  /** Finds only texts of this kind; empty for all. */
  entityType?: SearchEntityType | '';
}

export interface SearchHit {
  entityType: SearchEntityType;
  entityKey: string;
  title: string;
  /** A fragment of the text, with what was found between « and ». */
  snippet: string;
  /** The lower, the better the match; hits aren't ordered by it alone. */
  rank: number;
  /** Where a location or a scene can be opened; any other hit has one place. */
  openTargets?: (LocationOpenTarget | SceneOpenTarget)[];
}
