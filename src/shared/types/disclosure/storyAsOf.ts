import type { WholeGraphEdge, WholeGraphNode } from '../knowledge/graphView';
import type { AsOfBucket, ChapterOrder, Disclosure, DisclosurePosition, PositionRung } from './disclosure';

/** The timeline and the graph as a reader knows them at a cut-off. */

export interface TimelineAsOfEntry {
  eventId: string;
  title: string;
  seqIndex: number;
  position: DisclosurePosition | null;
  /** Of a placed event: whether the author's reveal or its scene gave the position. */
  source?: Disclosure['source'];
  /** Why an event can't be placed. */
  reason?: string;
}

export interface TimelineAsOfView extends Record<AsOfBucket, TimelineAsOfEntry[]> {
  cutoff: DisclosurePosition;
  tally: Record<AsOfBucket, number>;
}

export interface TimelineToldOrder {
  ranked: TimelineAsOfEntry[];
  unranked: TimelineAsOfEntry[];
  /** Null when nothing is ranked. */
  rung: PositionRung | null;
}

export type GraphBucket = 'visible' | 'notYet' | 'unplaceable';

export interface GraphPlacement {
  bucket: GraphBucket;
  /** Empty for what is visible, and for a node that is not yet met. */
  reason: string;
}

export type NodeToPlace = Pick<WholeGraphNode, 'id' | 'label' | 'type'>;
export type EdgeToPlace = Pick<WholeGraphEdge, 'id' | 'source' | 'target' | 'relType'>;
export type PlacedNode = NodeToPlace & GraphPlacement;
export type PlacedEdge = EdgeToPlace & GraphPlacement;

export interface GraphAsOfView {
  cutoff: DisclosurePosition;
  nodes: Record<GraphBucket, PlacedNode[]>;
  edges: Record<GraphBucket, PlacedEdge[]>;
  /** The ids of all that isn't visible. */
  hidden: string[];
  order: Pick<ChapterOrder, 'name' | 'source'>;
  tally: Record<'nodes' | 'edges', Record<GraphBucket, number>>;
}
