import { isEditorBacked, placeRoute, recordRoute, sceneArrivalRoute } from '../app/links';
import type { SearchHit } from '../types/knowledge/search';
import type { LocationOpenTarget, SceneOpenTarget } from './searchLabels';

/** What the search page makes of its hits: one row for each place where a hit can be opened. */

type OpenTarget = LocationOpenTarget | SceneOpenTarget;

export const OPEN_TARGET_LABELS: Record<OpenTarget, string> = {
  editor: 'Writers Room',
  map: 'Map',
  unpositioned: 'Map — not placed',
  choreography: 'Timeline',
  unchoreographed: 'Timeline — nobody to move',
};

export interface SearchRow {
  hit: SearchHit;
  target: OpenTarget | null;
}

export const expandRows = (hits: readonly SearchHit[]): SearchRow[] =>
  hits.flatMap<SearchRow>((hit) =>
    hit.openTargets?.length ? hit.openTargets.map((target) => ({ hit, target })) : { hit, target: null },
  );

/** Null for a row that can't be opened. */
export function routeOfRow({ hit: { entityType, entityKey }, target }: SearchRow): string | null {
  if (target === 'map' || target === 'unpositioned') return placeRoute(entityKey);
  if (target === 'choreography' || target === 'unchoreographed') return sceneArrivalRoute(entityKey);
  return isEditorBacked(entityType) ? recordRoute(entityType, entityKey) : null;
}

/** What a row says under its snippet where it doesn't simply open. */
export function noteOfRow(row: SearchRow): string | null {
  if (row.target === 'unpositioned') {
    return 'not placed on the globe yet — opens the map and shows it in the unplaced box, ready to drag into position';
  }
  if (routeOfRow(row) !== null) return null;
  return row.hit.entityType === 'prose' ? 'manuscript passage' : 'no editor yet';
}

/** These are one text as it was written, in which brackets and quotes are the author's own. */
const WRITTEN_TEXTS: readonly SearchHit['entityType'][] = ['prose', 'draft', 'role', 'reference', 'dialog'];
const STORED_KEY = /(\[?\{|"?,)"[\w«»]+":"?/g;
const STORED_BRACKET = /\[\]|\{\}|"?\}[,\]]|\["|"\]/g;

/** The index holds a record's lists as they are stored; the marks of that form mean nothing to the author. */
export function readableSnippet({ entityType, snippet }: Pick<SearchHit, 'entityType' | 'snippet'>): string {
  if (WRITTEN_TEXTS.includes(entityType)) return snippet;
  const words = snippet.replace(STORED_KEY, ' ').replace(STORED_BRACKET, ' ').replaceAll('","', ', ');
  return words.replace(/\s+/g, ' ').trim();
}

/** Follows the author's own « and », which would else count as marks: many languages put speech between them. */
const OWN = '\u2060';

/** Puts what was found, which stands between the two signs, between « and ». */
export const markFinds = (snippet: string, [begin, end]: readonly [string, string]): string =>
  snippet.replace(/[«»]/g, `$&${OWN}`).replaceAll(begin, '«').replaceAll(end, '»');

/** Every second piece is a found one. */
export const piecesOf = (snippet: string): string[] =>
  snippet.split(/«(?!\u2060)(.*?)»(?!\u2060)/s).map((piece) => piece.replaceAll(OWN, ''));
