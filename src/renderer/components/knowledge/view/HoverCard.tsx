/*
 * Draws the small card beside a hovered node, with its name, type, relationship count and, where
 * there is a reading, its size. While a tie is being connected, a hint on picking replaces the
 * count.
 */
import { counted } from '../../../../shared/common/counted';
import { sizeLine } from '../../../../shared/knowledge/characterWeight';
import { touches } from '../../../../shared/knowledge/view/graphElements';
import { edgesOfKinds } from '../../../../shared/knowledge/view/graphFilters';
import type { HoveredNode } from '../canvas/GraphCanvas';
import type { GraphViewState } from './useGraphView';

/**
 * Gap in pixels between the hovered point and the card.
 */
const AWAY_PX = 18;

export function HoverCard({ hovered: { node, at }, view }: { hovered: HoveredNode; view: GraphViewState }) {
  const { data, filters, ties, readings, container } = view;
  const reading = readings.get(node.id);
  // Filters by kind only, from the view's data and not from filters.passing.
  const edges = edgesOfKinds(data.edges, filters.kinds).filter((edge) => touches(edge, node.id));
  // It opens towards the middle, where there is room. A tall one covers its node before its name leaves the drawing.
  const { clientWidth: width = 0, clientHeight: height = 0 } = container.current ?? {};
  const across = at.x < width / 2 ? { left: at.x + AWAY_PX } : { right: width - at.x + AWAY_PX };
  // Lifts the card by its own height, but no further than the top edge. At y = 500 the top is 482:
  // a card 120 high spans 362 to 482, while one 600 high is lifted by only 482 and spans 0 to 600,
  // over the node.
  const above = { top: at.y - AWAY_PX, translate: `0 max(-100%, ${AWAY_PX - at.y}px)` };
  const down = at.y < height / 2 ? { top: at.y + AWAY_PX } : above;
  return (
    <div
      role="tooltip"
      style={{ ...across, ...down }}
      className="pointer-events-none absolute z-raised max-w-[18rem] rounded-sm border border-border bg-surface-raised px-3 py-2 text-sm text-muted shadow-raised"
    >
      <p className="font-serif text-base wrap-anywhere text-text-strong">{view.nameOf(node)}</p>
      <p>{node.type}</p>
      <p className="text-text">
        {ties.connecting ? ties.pickHint(node) : `${counted(edges.length, 'relationship')} in this view`}
      </p>
      {reading && <p>{sizeLine(reading, node.weightInputs?.mentions ?? 0)}</p>}
    </div>
  );
}
