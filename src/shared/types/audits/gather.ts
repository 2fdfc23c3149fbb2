/** Backstory and worldbuilding that the author gathers to the scenes on which it should bear. */

/** In the order in which they are shown. */
export const GATHER_KIND_ORDER = [
  'character_secret',
  'character_thread',
  'location_lore',
  'prop_function',
  'prop_symbolism',
  'reference_note',
  'series_bible',
  'story_arc',
  'setup_payoff',
] as const;
export type GatherKind = (typeof GATHER_KIND_ORDER)[number];

/** Known by kind and ref together: one prop yields two items with the same ref. */
export interface GatherItem {
  kind: GatherKind;
  ref: string;
  label: string;
  snippet: string;
}

export interface GatherGroup {
  kind: GatherKind;
  items: GatherItem[];
  count: number;
}

/** A pin of an item to a scene. It outlives both. */
export interface EventAnnotation {
  eventId: string;
  kind: GatherKind;
  ref: string;
}

export interface ScenePin {
  kind: GatherKind;
  eventId: string;
  /** The event's id where the scene is missing. */
  title: string;
  seqIndex: number | null;
  sceneMissing: boolean;
}

interface ScenePresence {
  eventId: string;
  title: string;
  seqIndex: number;
  /** The next derivation of the timeline may drop it. */
  volatile: boolean;
}

export interface SubjectScenes {
  pins: ScenePin[];
  presentAt: ScenePresence[];
}
