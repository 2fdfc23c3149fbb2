import type { AsOfView } from '../types/disclosure/disclosure';
import type { EdgeToPlace, GraphPlacement, NodeToPlace, PlacedNode } from '../types/disclosure/storyAsOf';
import type { BibleSubjectKind } from '../types/facts/bible';
import type { GraphNodeType } from '../types/knowledge/graphView';

/** Whether a reader has met a node or an edge of the graph, given what has been told of its subject. */

/** Null for a node that is only a part of another. */
export const SUBJECT_OF_NODE_TYPE: Record<GraphNodeType, BibleSubjectKind | null> = {
  Character: 'character',
  Location: 'location',
  StoryArc: 'story_arc',
  Prop: 'prop',
  SubLocation: null,
  EscalationPoint: null,
};

const NOTHING_POSITIONED =
  'no fact about this subject carries a position, so nothing about it can be placed in the told order';

const unplaceable = (reason: string): GraphPlacement => ({ bucket: 'unplaceable', reason });

function placeFromTally({ tally, unordered }: AsOfView, reasons: { later: string; nothing: string }): GraphPlacement {
  if (tally.told > 0) return { bucket: 'visible', reason: '' };
  if (tally.untold > 0) return { bucket: 'notYet', reason: reasons.later };
  return unplaceable(unordered[0]?.reason ?? reasons.nothing);
}

/** `view` is that of the node's subject; null when it has none. */
export const placeNode = ({ type }: NodeToPlace, view: AsOfView | null): GraphPlacement =>
  view
    ? placeFromTally(view, { later: '', nothing: NOTHING_POSITIONED })
    : unplaceable(
        `a ${type} is part of its parent rather than a subject of its own, so the bible holds no positioned claim about it`,
      );

/** The ends come first: nothing has been told of a tie to someone whom the reader hasn't met, whatever its facts say. */
export function placeEdge(
  edge: EdgeToPlace,
  nodes: ReadonlyMap<string, PlacedNode>,
  viewOfTie: (from: string, to: string) => AsOfView,
): GraphPlacement {
  const [source, target] = [nodes.get(edge.source), nodes.get(edge.target)];
  if (!source || !target) {
    return unplaceable(
      "one of this relationship's endpoints is not in the graph, so it cannot be placed against the reader's position",
    );
  }
  const unmet = [source, target].find(({ bucket }) => bucket === 'notYet');
  if (unmet) {
    const reason = `the reader has not met ${unmet.label} yet, so nothing can have been told to them about this relationship`;
    return { bucket: 'notYet', reason };
  }
  const unplaced = [source, target].find(({ bucket }) => bucket === 'unplaceable');
  if (unplaced) {
    return unplaceable(
      `${unplaced.label} cannot be placed in the told order (${unplaced.reason}), so neither can this relationship`,
    );
  }
  if (source.type !== 'Character' || target.type !== 'Character') {
    return unplaceable(
      `a ${edge.relType} tie is structural rather than a cited claim, so it carries no place in the told order`,
    );
  }
  return placeFromTally(viewOfTie(source.label, target.label), {
    later: 'both people are on the page, but everything cited about this relationship comes later',
    nothing: 'this relationship carries no cited position, so it cannot be placed in the told order',
  });
}
