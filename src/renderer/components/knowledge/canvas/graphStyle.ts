import type { SceneNode } from '../../../../shared/knowledge/view/graphScene';
import type { GraphNodeType } from '../../../../shared/types/knowledge/graphView';
import type { CanvasPalette } from '../../../canvasPalette';

/** Sizes are pixels on the screen, whatever the zoom; those of text are multiplied by the text scale. */
export const LABEL_SCREEN_PX = 11;
export const EDGE_LABEL_SCREEN_PX = 9;
export const LABEL_WRAP_SCREEN_PX = 120;
export const LABEL_PAD_SCREEN_PX = 2;
export const EDGE_WIDTH_SCREEN_PX = 2;
export const EDGE_SELECTED_WIDTH_SCREEN_PX = 4;
const PICK_BORDER_SCREEN_PX = 6;
export const FADED_OPACITY = 0.12;

export const NODE_FILLS: Record<GraphNodeType, keyof CanvasPalette> = {
  Character: 'nodeDefault',
  Location: 'nodeLocation',
  SubLocation: 'nodeSubLocation',
  StoryArc: 'nodeStoryArc',
  EscalationPoint: 'nodeEscalation',
  Prop: 'nodeProp',
};

export const fillOf = ({ node, highlighted }: SceneNode, palette: CanvasPalette): string =>
  palette[highlighted ? 'nodeSelected' : NODE_FILLS[node.type]];

export interface Ring {
  colour: string;
  widthPx: number;
  dashed: boolean;
}

/** A node has one ring, the most urgent. A variant is still told by the glyph in its name, an orphan by the dashes. */
export function ringOf({ node, highlighted, picked }: SceneNode, palette: CanvasPalette): Ring | null {
  if (picked) return { colour: palette.nodeCanon, widthPx: PICK_BORDER_SCREEN_PX, dashed: false };
  if (highlighted) return { colour: palette.selectionRing, widthPx: 2, dashed: node.flagged };
  if (node.flagged) return { colour: palette.nodeEdited, widthPx: 3, dashed: true };
  return node.isRealityVariant ? { colour: palette.nodeVariant, widthPx: 3, dashed: false } : null;
}
