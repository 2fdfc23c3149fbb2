import type { SearchEntityType } from '../knowledge/searchLabels';

/** The addresses by which one page sends the author to one thing on another. */

/** The kinds of record that a link can open in the writers' room. */
const EDITOR_BACKED = [
  'character_profile',
  'location',
  'prop_profile',
  'story_arc',
  'secret',
  'series_bible',
  'role',
  'reference',
  'draft',
] as const satisfies SearchEntityType[];
export type EditorBackedType = (typeof EDITOR_BACKED)[number];

export const isEditorBacked = (type: string): type is EditorBackedType => EDITOR_BACKED.some((kind) => kind === type);

/** `tab` is one of the character editor's. */
export const recordRoute = (type: string, key: string, tab?: string): string =>
  `/writers-room?open=${encodeURIComponent(`${type}:${key}`)}${tab ? `&tab=${encodeURIComponent(tab)}` : ''}`;

/** Reads the `open` of such an address. The key may hold colons of its own. */
export function readRecordLink(open: string): { type: string; key: string } {
  const [type = '', ...key] = open.split(':');
  return { type, key: key.join(':') };
}

export const TIMELINE_TAB = 'timeline';

export const placeRoute = (name: string): string => `/map?place=${encodeURIComponent(name)}`;

export const sceneArrivalRoute = (sceneName: string): string =>
  `/map?tab=${TIMELINE_TAB}&scene=${encodeURIComponent(sceneName)}`;

export const frameTimelineRoute = (frameId: string): string =>
  `/local-map?frame=${encodeURIComponent(frameId)}&tab=${TIMELINE_TAB}`;

export const framePlaceRoute = (frameId: string, placeId: string): string =>
  `/local-map?frame=${encodeURIComponent(frameId)}&place=${encodeURIComponent(placeId)}`;
