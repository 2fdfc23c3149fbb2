import { nodesToName, type Viewport } from '../../../../shared/knowledge/view/graphGeometry';
import type { GraphScene } from '../../../../shared/knowledge/view/graphScene';
import type { CanvasPalette } from '../../../canvasPalette';
import { drawEdgeLabel, drawNames } from './drawLabels';
import { BROAD_EDGE_LIMIT, drawEdges, drawNodes, drawSelectedEdge, type Surface } from './drawMarks';

/** For how long nothing must have moved before thousands of edges are drawn again. */
const REST_MS = 50;

export interface Picture {
  scene: GraphScene;
  viewport: Viewport;
  palette: CanvasPalette;
}

function addLayer(container: HTMLElement): HTMLCanvasElement {
  const layer = container.appendChild(document.createElement('canvas'));
  layer.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; transform-origin: 0 0';
  return layer;
}

function cleared(layer: HTMLCanvasElement, { viewport, palette }: Picture): Surface {
  const width = Math.round(viewport.width * devicePixelRatio);
  const height = Math.round(viewport.height * devicePixelRatio);
  if (layer.width !== width || layer.height !== height) Object.assign(layer, { width, height });
  const context = layer.getContext('2d');
  if (!context) throw new Error('The graph could not be drawn.');
  context.reset();
  context.scale(devicePixelRatio, devicePixelRatio);
  return { context, viewport, palette };
}

/**
 * Draws the graph on two layers, at most once a frame. The nodes are always drawn afresh. Thousands of edges take too
 * long for that: while the view moves, their last picture is moved with it, and they are drawn again at rest.
 */
export class GraphPainter {
  private readonly edgeLayer: HTMLCanvasElement;
  private readonly nodeLayer: HTMLCanvasElement;
  /** What the edge layer shows. */
  private edgesDrawn: Picture | null = null;
  private frame = 0;
  private rest = 0;

  constructor(
    container: HTMLElement,
    private readonly onPainted: (crowded: boolean) => void,
  ) {
    this.edgeLayer = addLayer(container);
    this.nodeLayer = addLayer(container);
  }

  paint(picture: Picture): void {
    this.cancel();
    this.frame = requestAnimationFrame(() => {
      if (this.canMoveEdges(picture)) this.moveEdges(picture);
      else this.paintEdges(picture);
      this.paintNodes(picture);
    });
  }

  close(): void {
    this.cancel();
    this.edgeLayer.remove();
    this.nodeLayer.remove();
  }

  private cancel(): void {
    cancelAnimationFrame(this.frame);
    clearTimeout(this.rest);
  }

  private canMoveEdges({ scene, palette }: Picture): boolean {
    const picture = this.edgesDrawn;
    return scene.edges.length > BROAD_EDGE_LIMIT && picture?.scene === scene && picture.palette === palette;
  }

  private moveEdges(picture: Picture): void {
    const [view, drawnView] = [picture.viewport, (this.edgesDrawn ?? picture).viewport];
    const scale = view.zoom / drawnView.zoom;
    const [x, y] = [view.pan.x - drawnView.pan.x * scale, view.pan.y - drawnView.pan.y * scale];
    // The layer is as large as the view, which may have been resized since.
    const stretch = `${(scale * drawnView.width) / view.width}, ${(scale * drawnView.height) / view.height}`;
    this.edgeLayer.style.transform = `translate(${x}px, ${y}px) scale(${stretch})`;
    this.rest = window.setTimeout(() => this.paintEdges(picture), REST_MS);
  }

  private paintEdges(picture: Picture): void {
    const surface = cleared(this.edgeLayer, picture);
    const edges = picture.scene.edges.filter(({ highlighted }) => !highlighted);
    // Apart, so that the few that are lit are broad however many are faded.
    for (const isFaded of [true, false]) {
      const alike = edges.filter(({ faded }) => faded === isFaded);
      drawEdges(surface, alike);
    }
    this.edgeLayer.style.transform = '';
    this.edgesDrawn = picture;
  }

  private paintNodes(picture: Picture): void {
    const { scene, viewport } = picture;
    const surface = cleared(this.nodeLayer, picture);
    const { crowded, named: namedNodes, inTheWay } = nodesToName(scene, viewport);
    const selected = scene.edges.find(({ highlighted }) => highlighted);
    if (selected) drawSelectedEdge(surface, selected);
    drawNames(surface, namedNodes, inTheWay, crowded ? [] : scene.edges);
    // Over the names, whose chips would bite into them where room is short.
    drawNodes(surface, scene.nodes);
    if (selected) drawEdgeLabel(surface, selected);
    this.onPainted(crowded);
  }
}
