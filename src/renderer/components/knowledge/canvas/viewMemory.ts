import type { GraphView } from '../../../../shared/knowledge/view/graphGeometry';

/** How the author left the graph of each series, until the window is closed. The oldest comes first. */
const views = new Map<string, GraphView>();
const CAPACITY = 16;

const isUsable = ({ zoom, pan }: GraphView): boolean => zoom > 0 && [zoom, pan.x, pan.y].every(Number.isFinite);

export function rememberGraphView(key: string, view: GraphView): void {
  if (!isUsable(view)) return;
  views.delete(key);
  views.set(key, { zoom: view.zoom, pan: { ...view.pan } });
  const [oldest] = views.keys();
  if (views.size > CAPACITY && oldest !== undefined) views.delete(oldest);
}

export const recallGraphView = (key: string): GraphView | null => views.get(key) ?? null;

export function dropGraphView(key: string): void {
  views.delete(key);
}
