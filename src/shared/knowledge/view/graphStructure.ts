/*
 * Describes how well a graph hangs together, as numbers and as sentences for the reader.
 * structureReport combines the degrees from degreesOf with the groups from connectedGroups, and
 * structureSentence words that report, naming the type with the most unconnected nodes.
 * Separately, the connection view decides by a node's edge count whether it is hidden, with a
 * label and a sentence to explain the choice. Edges with an end outside the given nodes are
 * ignored throughout the counting.
 */
import { byCodeUnits } from '../../common/collator';
import { counted } from '../../common/counted';
import type { GraphNodeType, WholeGraphEdge } from '../../types/knowledge/graphView';
import { degreesOf } from './graphElements';

/** A field of dots without a tie never stands on the canvas without a word. */

export const NODE_CONNECTION_VIEWS = ['all', 'connected', 'unconnected'] as const;
export type NodeConnectionView = (typeof NODE_CONNECTION_VIEWS)[number];
export const DEFAULT_NODE_CONNECTION_VIEW: NodeConnectionView = 'all';

/**
 * Compares the view with the one that would hide this node: a node without edges is hidden by
 * 'connected', one with edges by 'unconnected'. The view 'all' equals neither, so it hides
 * nothing.
 */
export const isHiddenByConnection = (liveEdges: number, view: NodeConnectionView): boolean =>
  view === (liveEdges === 0 ? 'connected' : 'unconnected');

export const connectionViewLabel = (view: NodeConnectionView, drawn: number, isolates: number): string =>
  ({
    all: `All nodes (${drawn})`,
    connected: `Connected only (${Math.max(0, drawn - isolates)})`,
    unconnected: `Unconnected only (${isolates})`,
  })[view];

export function connectionViewSentence(view: NodeConnectionView, drawn: number, isolates: number): string | null {
  if (view === 'all') return null;
  // Kept at zero or above in case the two counts don't come from the same set of nodes.
  const connected = Math.max(0, drawn - isolates);
  const connectedNodes = counted(connected, 'connected node');
  if (view === 'connected') {
    return isolates === 0
      ? 'Showing connected nodes only — nothing is hidden, because every node has a relationship.'
      : `Showing the ${connectedNodes}; ${isolates} with no relationship in this feed are hidden.`;
  }
  return isolates === 0
    ? 'Showing unconnected nodes only — there are none in this feed, which is why the canvas is empty.'
    : `Showing the ${counted(isolates, 'node')} nothing points at — abandoned or unexplained; ${connectedNodes} ${connected === 1 ? 'is' : 'are'} hidden.`;
}

type Ends = Pick<WholeGraphEdge, 'source' | 'target'>;

/** The ids of the nodes that hang together, group by group. A node without a tie is a group of its own. */
export function connectedGroups(nodeIds: readonly string[], edges: readonly Ends[]): string[][] {
  // Starts with an entry for each known id, which is also how the loop below recognises edges that
  // lead outside.
  const neighbours = new Map<string, string[]>(nodeIds.map((id) => [id, []]));
  for (const { source, target } of edges) {
    if (!neighbours.has(source) || !neighbours.has(target)) continue;
    neighbours.get(source)?.push(target);
    neighbours.get(target)?.push(source);
  }
  const visitedIds = new Set<string>();
  // Each unvisited node gathers its whole group, and later members of it return an empty list that
  // flatMap drops. Nodes a, b, c with one edge a–c give [[a, c], [b]].
  return nodeIds.flatMap((first) => {
    if (visitedIds.has(first)) return [];
    // The loop also visits what is added while it runs.
    const group = new Set([first]);
    for (const id of group) {
      visitedIds.add(id);
      for (const neighbour of neighbours.get(id) ?? []) group.add(neighbour);
    }
    // Wrapped twice because flatMap removes one level; otherwise the ids would run together into
    // one flat list.
    return [[...group]];
  });
}

export interface GraphStructure {
  nodes: number;
  edges: number;
  isolates: number;
  /**
   * Counts unconnected nodes as groups too: 7 nodes tied together and 3 isolates make 4
   * components.
   */
  components: number;
  largestComponent: number;
  isolatesByType: Record<string, number>;
}

export function structureReport(
  nodes: readonly { id: string; type: string }[],
  edges: readonly Ends[],
): GraphStructure {
  const degrees = degreesOf(nodes, edges);
  const groups = connectedGroups([...degrees.keys()], edges);
  // A node whose one edge leads back to itself has a degree above zero, so it is no isolate,
  // though it forms a group of its own.
  const isolates = nodes.filter(({ id }) => degrees.get(id) === 0);
  const isolatesByType: Record<string, number> = {};
  for (const { type } of isolates) isolatesByType[type] = (isolatesByType[type] ?? 0) + 1;
  return {
    nodes: nodes.length,
    edges: edges.filter(({ source, target }) => degrees.has(source) && degrees.has(target)).length,
    isolates: isolates.length,
    components: groups.length,
    largestComponent: groups.reduce((most, group) => Math.max(most, group.length), 0),
    isolatesByType,
  };
}

export const TYPE_PLURALS: Record<GraphNodeType, string> = {
  Character: 'characters',
  Location: 'locations',
  Prop: 'props',
  StoryArc: 'story arcs',
  SubLocation: 'sub-locations',
  EscalationPoint: 'escalation points',
};

/**
 * A type outside the table is shown by its own name, followed by "nodes" unless there is just one.
 */
const pluralType = (type: string, count: number): string =>
  TYPE_PLURALS[type as GraphNodeType] ?? (count === 1 ? type : `${type} nodes`);

/**
 * Equal counts are settled by type name, so the sentence doesn't depend on the order of the nodes.
 * Null means there are no isolates.
 */
function largestIsolateCause({ isolatesByType }: GraphStructure): { type: string; count: number } | null {
  const causes = Object.entries(isolatesByType).map(([type, count]) => ({ type, count }));
  return causes.sort((one, other) => other.count - one.count || byCodeUnits(one.type, other.type))[0] ?? null;
}

export function structureSentence(structure: GraphStructure): string | null {
  const { nodes, isolates, components, largestComponent } = structure;
  if (nodes === 0) return null;
  const groups =
    components === 1
      ? `one group of ${largestComponent}`
      : `${components} separate groups, the largest holding ${largestComponent}`;
  const cause = largestIsolateCause(structure);
  if (!cause) {
    return components === 1
      ? `Every node on screen is connected to the rest — ${groups}.`
      : `Every node on screen has at least one relationship, in ${groups}.`;
  }
  // With 3 isolates, 2 of them props, this reads "2 of them props"; if all 3 were props, "all of
  // them props".
  const share = `${cause.count < isolates ? cause.count : 'all'} of them ${pluralType(cause.type, cause.count)}`;
  return `${isolates} of ${nodes} nodes are drawn with no relationship — ${share}. ${groups}.`;
}
