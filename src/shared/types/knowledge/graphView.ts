/** The story as one graph: its people, places, threads and things, and what joins them. */

export type GraphNodeType = 'Character' | 'Location' | 'SubLocation' | 'StoryArc' | 'EscalationPoint' | 'Prop';

interface EdgeKindInfo {
  id: string;
  label: string;
  sourceType: GraphNodeType;
  targetType: GraphNodeType;
  /** Where the series keeps what is drawn, so that an empty view can say what is empty. */
  store: string;
}

export const EDGE_KINDS = [
  {
    id: 'CHARACTER_REL',
    label: 'Character relationships',
    sourceType: 'Character',
    targetType: 'Character',
    store: 'character_relationships',
  },
  {
    id: 'PLACE_RELATION',
    label: 'Place relations',
    sourceType: 'Location',
    targetType: 'Location',
    store: 'place_relations',
  },
  {
    id: 'CONTAINS',
    label: 'Location containment',
    sourceType: 'Location',
    targetType: 'Location',
    store: 'location_containments',
  },
  {
    id: 'HAS_SUBLOCATION',
    label: 'Sub-locations',
    sourceType: 'Location',
    targetType: 'SubLocation',
    store: 'location_profiles.sub_locations',
  },
  {
    id: 'HAS_ESCALATION',
    label: 'Arc escalations',
    sourceType: 'StoryArc',
    targetType: 'EscalationPoint',
    store: 'story_arcs.escalationPoints',
  },
  {
    id: 'PROP_OWNER',
    label: 'Prop ownership',
    sourceType: 'Character',
    targetType: 'Prop',
    store: 'prop_profiles.owner',
  },
  {
    id: 'PROP_HOLDER',
    label: 'Prop possession',
    sourceType: 'Character',
    targetType: 'Prop',
    store: 'prop_profiles.current_holder',
  },
  {
    id: 'PROP_ASSOCIATED',
    label: 'Prop associations',
    sourceType: 'Character',
    targetType: 'Prop',
    store: 'prop_profiles.associated_characters',
  },
  {
    id: 'PROP_AT_LOCATION',
    label: 'Prop whereabouts',
    sourceType: 'Prop',
    targetType: 'Location',
    store: 'prop_profiles.last_known_location',
  },
  { id: 'WARDROBE', label: 'Wardrobe', sourceType: 'Character', targetType: 'Prop', store: 'prop_profiles (garment)' },
  {
    id: 'CO_PRESENT_AT',
    label: 'Co-presence',
    sourceType: 'Character',
    targetType: 'Location',
    store: 'event_participants (character × location, per event)',
  },
  {
    id: 'CONNECTS_TO',
    label: 'Connections (traversable)',
    sourceType: 'Location',
    targetType: 'Location',
    store: 'traversal_edges',
  },
] as const satisfies readonly EdgeKindInfo[];
export type EdgeKind = (typeof EDGE_KINDS)[number]['id'];

/** What became of the rows of one kind; a row that repeats an edge counts as deduped. */
export interface EdgeKindTally extends EdgeKindInfo {
  id: EdgeKind;
  rows: number;
  drawn: number;
  dangling: number;
  deduped: number;
}

/** What a node or an edge says of itself: nothing that is empty. */
export type GraphMetadata = Record<string, string | number | boolean | string[]>;

export interface VariantIdentity {
  /** What tells this version from the others; empty for the one that has the plain name. */
  label: string;
  baseName: string;
  siblings: string[];
}

export interface WholeGraphNode {
  /** Saved layouts find the node by it. */
  id: string;
  label: string;
  type: GraphNodeType;
  metadata: GraphMetadata;
  /** Of characters: what their size can be worked out from. */
  weightInputs?: { rawRole: string; mentions: number };
  /** Of characters who exist in several versions. */
  variant?: VariantIdentity;
}

export interface WholeGraphEdge {
  id: string;
  source: string;
  target: string;
  /** The edge's own word, such as the type of a tie. */
  relType: string;
  kind: EdgeKind;
  metadata: GraphMetadata;
}

export interface WholeGraph {
  nodes: WholeGraphNode[];
  edges: WholeGraphEdge[];
  /** Those that lead to something of which the series has no record. */
  danglingEdges: WholeGraphEdge[];
  /** All kinds, also those of which there is nothing. */
  kinds: EdgeKindTally[];
}

export interface NodePosition {
  id: string;
  x: number;
  y: number;
}

/** The positions of one layout by the ids of the nodes. */
export type GraphLayout = Record<string, { x: number; y: number }>;

/** Whether a layout put a node where it stands, or the author did. */
export const PLACERS = ['layout', 'hand'] as const;
export type PlacedBy = (typeof PLACERS)[number];
