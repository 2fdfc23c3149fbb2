/*
 * Turns gestures and calls from outside into one view of the graph, and has it painted. Every
 * change of view, by hand or by code, runs through d3's zoom and comes back in `followZoom`, which
 * stores it, reports it and repaints. Dragging a node writes its new place straight into the
 * scene. A resize fits the drawing, or the part last fitted, into the view again until the author
 * takes the view over.
 */
import { type D3DragEvent, drag } from 'd3-drag';
import { pointer, select } from 'd3-selection';
import { type D3ZoomEvent, zoom, zoomIdentity } from 'd3-zoom';
import type { Point } from '../../../../shared/knowledge/view/graphArrangements';
import type { GraphViewEdge, GraphViewNode } from '../../../../shared/knowledge/view/graphElements';
import {
  centredOn,
  edgeAt,
  fittedView,
  fromScreen,
  GRAPH_MAX_ZOOM,
  GRAPH_MIN_ZOOM,
  type GraphView,
  isInView,
  nodeAt,
  toScreen,
  type Viewport,
} from '../../../../shared/knowledge/view/graphGeometry';
import type { GraphScene, SceneNode } from '../../../../shared/knowledge/view/graphScene';
import type { NodePosition } from '../../../../shared/types/knowledge/graphView';
import { scrollBehaviour } from '../../../appearance';
import type { CanvasPalette } from '../../../canvasPalette';
import { GraphPainter } from './GraphPainter';

const FRAME_PADDING_PX = 48;
const FIT_PADDING_PX = 60;
const GLIDE_MS = 300;
/** A hand that moves less than this between press and release has clicked. */
const CLICK_SLACK_PX = 4;

export interface HoveredNode {
  node: GraphViewNode;
  /** On the canvas. */
  at: Point;
}

export interface CanvasEvents {
  onNodeTap(node: GraphViewNode): void;
  onEdgeTap(edge: GraphViewEdge): void;
  onBackgroundTap(): void;
  onHover(hovered: HoveredNode | null): void;
  /**
   * Once at the end of a drag, in the coordinates of the graph, not of the screen.
   */
  onDrop(position: NodePosition): void;
  /** Of the views that the author chose; not of the one in which a new drawing is framed. */
  onViewChange(view: GraphView): void;
  /**
   * Comes with every painting, not only when the answer changes.
   */
  onCrowding(crowded: boolean): void;
}

export interface CanvasInput {
  scene: GraphScene;
  palette: CanvasPalette;
  width: number;
  height: number;
  textScale: number;
  canDrag: boolean;
}

/**
 * The subject's `x` and `y` are the node's place on the screen when the press began.
 */
type NodeDrag = D3DragEvent<HTMLElement, unknown, Point & { node: SceneNode }>;

/** The live drawing of the graph: its view, and what the pointer does in it. */
export class GraphCanvas {
  private readonly painter: GraphPainter;
  private readonly zooming = zoom<HTMLElement, unknown>();
  /**
   * Follows the transform that d3 keeps on the container. Only `followZoom` may set it, or the
   * next gesture would start from another view.
   */
  private view: GraphView = { zoom: 1, pan: { x: 0, y: 0 } };
  private points: readonly Point[] = [];
  /** Until the author moves the view, the whole drawing stays in it whatever its size. */
  private isFramed = false;
  /** What she had fitted into the view stays fitted, also until she moves it. */
  private fitted: readonly Point[] | null = null;
  private hovered: SceneNode | null = null;
  private glide = 0;

  constructor(
    private readonly container: HTMLElement,
    private input: CanvasInput,
    private readonly events: () => CanvasEvents,
  ) {
    this.painter = new GraphPainter(container, (crowded) => events().onCrowding(crowded));
    this.zooming.clickDistance(CLICK_SLACK_PX).on('zoom', (event) => this.followZoom(event));
    // The drag must be attached before the zoom: whichever takes a press first keeps it from the
    // other, and the zoom would take those on nodes too. Its double-click handler can only be
    // removed once it is attached.
    select(container)
      .call(this.nodeDragging())
      .call(this.zooming)
      .on('dblclick.zoom', null)
      .on('click.graph', (event) => this.tap(this.pointOf(event)))
      .on('pointermove.graph', (event: PointerEvent) => {
        // With a button held, the pointer is dragging or panning, and what it passes over isn't
        // hovered.
        if (event.buttons === 0) this.hover(nodeAt(this.input.scene, this.pointOf(event), this.viewport));
      })
      .on('pointerleave.graph', () => this.hover(null));
  }

  show(input: CanvasInput): void {
    const isResized = input.width !== this.input.width || input.height !== this.input.height;
    // After the comparison, which needs the old size, and before the rest, which reads the new one
    // through `viewport`.
    this.input = input;
    if (isResized) this.limitZoom();
    if (isResized && this.isFramed) this.frame(this.points, null);
    else if (isResized && this.fitted) this.fit(this.fitted);
    this.paint();
  }

  paint(): void {
    this.painter.paint({ scene: this.input.scene, palette: this.input.palette, viewport: this.viewport });
  }

  /** Shows a new drawing as the author left it; whole, where she hasn't or that view would show nothing of it. */
  frame(points: readonly Point[], remembered: GraphView | null): void {
    cancelAnimationFrame(this.glide);
    const shows = (view: GraphView) => points.some((at) => isInView(at, { ...this.viewport, ...view }));
    const view = remembered && shows(remembered) ? remembered : null;
    this.points = points;
    // Set before `setView`, because `followZoom` reads it there to decide whether the view is
    // reported.
    this.isFramed = !view;
    this.limitZoom();
    this.setView(view ?? fittedView(points, this.viewport, FRAME_PADDING_PX));
  }

  zoomBy(factor: number): void {
    // `scaleBy` brings no source event, so `followZoom` wouldn't take this for the author's doing.
    this.takeOverView();
    this.zooming.scaleBy(select(this.container), factor);
  }

  fit(points: readonly Point[]): void {
    this.glideTo(fittedView(points, this.viewport, FIT_PADDING_PX));
    // Only after `glideTo`, which clears it by way of `takeOverView`.
    this.fitted = points;
  }

  centreOn(at: Point): void {
    this.glideTo(centredOn(at, this.view.zoom, this.viewport));
  }

  close(): void {
    cancelAnimationFrame(this.glide);
    this.zooming.on('zoom', null);
    select(this.container).on('.zoom .drag .graph', null);
    this.painter.close();
  }

  private get viewport(): Viewport {
    const { width, height, textScale } = this.input;
    return { ...this.view, width, height, textScale };
  }

  private pointOf(event: unknown): Point {
    const [x, y] = pointer(event, this.container);
    return { x, y };
  }

  private setView({ zoom, pan }: GraphView): void {
    // d3 calls `followZoom` before this returns, so `view` is up to date for the next line of the
    // caller.
    this.zooming.transform(select(this.container), zoomIdentity.translate(pan.x, pan.y).scale(zoom));
  }

  private limitZoom(): void {
    // A large drawing may need a lower zoom than `GRAPH_MIN_ZOOM` to be seen whole; the limit then
    // gives way.
    const whole = fittedView(this.points, this.viewport, FIT_PADDING_PX);
    this.zooming.scaleExtent([Math.min(GRAPH_MIN_ZOOM, whole.zoom), GRAPH_MAX_ZOOM]);
  }

  private takeOverView(): void {
    cancelAnimationFrame(this.glide);
    this.isFramed = false;
    this.fitted = null;
  }

  private followZoom({ transform: { k, x, y }, sourceEvent }: D3ZoomEvent<HTMLElement, unknown>): void {
    // Only gestures carry a source event. The steps of a glide don't, and so don't cancel it.
    if (sourceEvent) this.takeOverView();
    this.view = { zoom: k, pan: { x, y } };
    if (!this.isFramed) this.events().onViewChange(this.view);
    this.hover(null);
    this.paint();
  }

  private glideTo(to: GraphView): void {
    this.takeOverView();
    const [from, began] = [this.view, performance.now()];
    const isInstant = scrollBehaviour() === 'instant';
    const step = (): void => {
      const elapsed = isInstant ? 1 : Math.min(1, (performance.now() - began) / GLIDE_MS);
      // Fast at first, then slowing: after 150 of 300 ms `elapsed` is 0.5 and 1 − 0.5³ = 0.875 of
      // the way is done. An instant glide starts at 1 and arrives in its only step.
      const between = (one: number, other: number): number => one + (other - one) * (1 - (1 - elapsed) ** 3);
      const pan = { x: between(from.pan.x, to.pan.x), y: between(from.pan.y, to.pan.y) };
      this.setView({ zoom: between(from.zoom, to.zoom), pan });
      if (elapsed < 1) this.glide = requestAnimationFrame(step);
    };
    step();
  }

  private tap(point: Point): void {
    const node = nodeAt(this.input.scene, point, this.viewport);
    const edge = node ? null : edgeAt(this.input.scene, point, this.viewport);
    if (node) this.events().onNodeTap(node.node);
    else if (edge) this.events().onEdgeTap(edge.edge);
    else this.events().onBackgroundTap();
  }

  private hover(node: SceneNode | null): void {
    // Compares the inner nodes, as a new scene may wrap the same one anew. Clearing a hover that
    // is already clear tells nobody.
    if (node?.node === this.hovered?.node) return;
    this.hovered = node;
    this.container.style.cursor = node ? 'pointer' : '';
    this.events().onHover(node && { node: node.node, at: toScreen(node.at, this.view) });
  }

  /** A press beside the nodes has no subject, and so goes on to pan the view. */
  private nodeDragging() {
    let hasMoved = false;
    return drag<HTMLElement, unknown, NodeDrag['subject'] | null>()
      .container(this.container)
      .clickDistance(CLICK_SLACK_PX)
      .subject((press: Point) => {
        const node = this.input.canDrag ? nodeAt(this.input.scene, press, this.viewport) : null;
        // In screen pixels, since d3 adds the pointer's movement to it: the node keeps its
        // distance from the pointer instead of jumping beneath it.
        return node && { node, ...toScreen(node.at, this.view) };
      })
      .on('drag', ({ subject, x, y }: NodeDrag) => {
        // 3 px across and 2 down make 3.6, still a click; 3 and 3 make 4.2, a drag. Once passed,
        // the limit no longer counts, so the node can be brought back to where it was.
        hasMoved ||= Math.hypot(x - subject.x, y - subject.y) > CLICK_SLACK_PX;
        if (!hasMoved) return;
        Object.assign(subject.node.at, fromScreen({ x, y }, this.view));
        this.takeOverView();
        this.hover(null);
        this.paint();
      })
      .on('end', ({ subject: { node } }: NodeDrag) => {
        // A mere click drops nothing. The flag is shared by all presses and has to be reset for
        // the next one.
        if (hasMoved) this.events().onDrop({ id: node.node.id, ...node.at });
        hasMoved = false;
      });
  }
}
