/*
 * Types the requests for the whole graph and its saved layouts, a layout being named by a string.
 * The `graphview:` rows spell out their page path, since the default rule would put their methods
 * under `graphview` and not `graphView`.
 */
import type { GraphLayout, NodePosition, PlacedBy, WholeGraph } from '../knowledge/graphView';
import { channel } from './channel';

/**
 * `Omit` keeps `danglingEdges` out of what the page can read.
 */
export const GRAPH_CHANNELS = {
  'graph:getState': channel<() => 'connected' | 'disconnected'>()(),

  'graphview:getWholeGraph': channel<() => Omit<WholeGraph, 'danglingEdges'>>()({ page: 'graphView.getWholeGraph' }),
  'graphview:getLayout': channel<(layout: string) => GraphLayout>()({ page: 'graphView.getLayout' }),
  'graphview:saveNodePositions': channel<(layout: string, positions: NodePosition[], placedBy: PlacedBy) => void>()({
    page: 'graphView.saveNodePositions',
  }),
  /** How many nodes the author would have to place again, were the layout made anew. */
  'graphview:handPlacedCount': channel<(layout: string) => number>()({ page: 'graphView.handPlacedCount' }),
  'graphview:clearLayout': channel<(layout: string) => void>()({ page: 'graphView.clearLayout' }),
};
