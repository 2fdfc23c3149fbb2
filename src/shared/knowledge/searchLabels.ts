/** What the full-text search finds, in the words of the page. */
export const SEARCH_ENTITY_LABELS = {
  draft: 'Draft',
  character_profile: 'Character',
  series_bible: 'Series Bible',
  role: 'Role',
  reference: 'Reference',
  story_arc: 'Story Arc',
  location: 'Location',
  setup_payoff: 'Setup/Payoff',
  chapter_state: 'Chapter State',
  dialog: 'Dialog',
  prop_profile: 'Prop',
  secret: 'Secret',
  scene_profile: 'Scene',
  prose: 'Manuscript',
  superseded: 'Retcon',
  lexicon: 'Lexicon',
} as const;
/**
 * Drawn from the keys, so a new label widens the type by itself.
 */
export type SearchEntityType = keyof typeof SEARCH_ENTITY_LABELS;

/**
 * "unpositioned" is a target too: the place exists but has no position yet.
 */
export type LocationOpenTarget = 'editor' | 'map' | 'unpositioned';
export type SceneOpenTarget = 'choreography' | 'unchoreographed';

/** Where a found location can be opened, the editor first. */
export function locationOpenTargets(
  hasProfile: boolean,
  hasPlace: boolean,
  isPositioned: boolean,
): LocationOpenTarget[] {
  // The order of the pushes is the order of the answer; with neither profile nor place it stays
  // empty.
  const targets: LocationOpenTarget[] = [];
  if (hasProfile) targets.push('editor');
  if (hasPlace) targets.push(isPositioned ? 'map' : 'unpositioned');
  return targets;
}

export function sceneOpenTargets(hasEvent: boolean, hasMovers: boolean): SceneOpenTarget[] {
  // Without an event there is nothing to open, so hasMovers matters only after this check.
  if (!hasEvent) return [];
  return [hasMovers ? 'choreography' : 'unchoreographed'];
}
