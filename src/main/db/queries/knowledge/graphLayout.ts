import { and, eq } from 'drizzle-orm';
import type { GraphLayout, NodePosition, PlacedBy } from '../../../../shared/types/knowledge/graphView';
import { getDatabase, getRawDatabase, inTransaction, schema } from '../../database';
import { countRows } from '../common/countRows';

/** Where the nodes of the story graph stand in each of its layouts. Nothing of the story changes with it. */

const { graphLayout } = schema;
const isOf = (layout: string) => eq(graphLayout.layout, layout);

export function getLayout(layout: string): GraphLayout {
  const { nodeId, x, y } = graphLayout;
  const positions = getDatabase().select({ nodeId, x, y }).from(graphLayout).where(isOf(layout)).all();
  return Object.fromEntries(positions.map(({ nodeId, ...position }) => [nodeId, position]));
}

/** Who places a node last counts: one that the author dragged is the layout's again once that has placed it anew. */
export function saveNodePositions(layout: string, positions: readonly NodePosition[], placedBy: PlacedBy): void {
  if (positions.length === 0) return;
  const raw = getRawDatabase();
  const save = raw.prepare(
    `INSERT INTO graph_layout (node_id, layout, x, y, placed_by, updated_at)
     VALUES (@id, @layout, @x, @y, @placedBy, @updatedAt)
     ON CONFLICT (node_id, layout) DO UPDATE SET
       x = excluded.x, y = excluded.y, placed_by = excluded.placed_by, updated_at = excluded.updated_at`,
  );
  const updatedAt = new Date().toISOString();
  inTransaction(() => {
    for (const { id, x, y } of positions) save.run({ id, x, y, layout, placedBy, updatedAt });
  });
}

/** For a node whose id changes. What a deleted record of the new id left behind gives way. */
export function moveNodePositions(fromId: string, toId: string): void {
  getRawDatabase().prepare('UPDATE OR REPLACE graph_layout SET node_id = ? WHERE node_id = ?').run(toId, fromId);
}

/** For nodes whose ids change together: one may take the id that another leaves. */
export function moveNodePositionsAtOnce(moves: ReadonlyMap<string, string>): void {
  const onTheWay = (id: string): string => `moving ${id}`;
  inTransaction(() => {
    for (const [from, to] of moves) moveNodePositions(from, onTheWay(to));
    for (const to of moves.values()) moveNodePositions(onTheWay(to), to);
  });
}

export const handPlacedCount = (layout: string): number =>
  countRows(graphLayout, and(isOf(layout), eq(graphLayout.placedBy, 'hand')));

export function clearLayout(layout: string): void {
  getDatabase().delete(graphLayout).where(isOf(layout)).run();
}
