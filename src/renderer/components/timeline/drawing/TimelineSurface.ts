import { type D3DragEvent, drag } from 'd3-drag';
import { pointer, select } from 'd3-selection';
import { type D3ZoomEvent, zoom, zoomIdentity } from 'd3-zoom';
import { clamp } from '../../../../shared/common/clamp';
import { laneKey, type Span } from '../../../../shared/timeline/layout/arrangement';
import {
  type Hit,
  hitTest,
  laneNameAt,
  MARGIN,
  positionAt,
  REVEAL_Y,
  scrollTopShowing,
  spanAround,
  spanShowing,
  spanWithEvents,
  surfaceHeightOf,
  type Viewport,
  xOf,
  zoomLimitsOf,
} from '../../../../shared/timeline/layout/viewport';
import type { EventOverride, StoryEvent } from '../../../../shared/types/timeline/timeline';
import { type Picture, paintTimeline } from './paintTimeline';

export interface Scene extends Pick<Picture, 'arrangement' | 'selected' | 'palette'> {
  /** What is in view before any zoom. */
  wholeSpan: Span;
  draggable: boolean;
  textScale: number;
  onSelect(event: StoryEvent | null): void;
  onDrop(override: EventOverride): void;
}

const CTRL_WHEEL_ZOOM_BOOST = 2;
/** By the wheel's `deltaMode`: pixels, lines, pages. */
const WHEEL_UNITS = [0.002, 0.05, 1];
/** A hand that clicks moves a little. */
const CLICK_DISTANCE = 3;

function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, parent: Element, className: string) {
  return parent.appendChild(Object.assign(document.createElement(tag), { className }));
}

const placeOfSelected = ({ arrangement, selected }: Scene): number | undefined =>
  selected ? arrangement.positions.get(selected.id) : undefined;

/**
 * A canvas as large as its container, which stays in place while an empty sheet as tall as all lanes scrolls beneath
 * it. It owns those elements and their listeners until it is closed.
 */
export class TimelineSurface {
  private readonly sheet: HTMLElement;
  private readonly canvas: HTMLCanvasElement;
  /** No part of the canvas: it moves at every frame of a playback. */
  private readonly playheadLine: HTMLElement;
  private readonly closed = new AbortController();
  private readonly sizes = new ResizeObserver(() => this.fit());
  private readonly zoomer = zoom<HTMLCanvasElement, unknown>();
  private size = { width: 800, height: 400 };
  /** Where the author has zoomed or panned to. Kept as positions, it outlasts another size and other events. */
  private span: Span | null = null;
  private dragged: Picture['dragged'] = null;
  private playhead = Number.NaN;
  private scrollTop = 0;
  private frame = 0;

  constructor(
    private readonly container: HTMLElement,
    private scene: Scene,
  ) {
    this.sheet = element('div', container, 'min-h-full');
    const pinned = element('div', this.sheet, 'sticky top-0 overflow-hidden');
    this.canvas = element('canvas', pinned, 'block');
    this.canvas.setAttribute('role', 'img');
    this.canvas.setAttribute('aria-label', 'The timeline');
    this.playheadLine = element('div', pinned, 'pointer-events-none absolute bottom-0 left-0 w-[0.1rem]');
    this.listenToDrags();
    this.listenToZoom();
    this.listenToPointer();
    container.addEventListener('scroll', () => this.repaint(), this.closed);
    document.fonts.addEventListener('loadingdone', () => this.repaint(), this.closed);
    window.addEventListener('resize', () => this.repaint(), this.closed);
    this.sizes.observe(container);
  }

  close(): void {
    this.closed.abort();
    this.sizes.disconnect();
    cancelAnimationFrame(this.frame);
    this.sheet.remove();
  }

  show(scene: Scene): void {
    const lastPos = placeOfSelected(this.scene);
    this.scene = scene;
    this.sheet.style.height = `${surfaceHeightOf(scene.arrangement) * scene.textScale}px`;
    this.playheadLine.style.top = `${(REVEAL_Y - 8) * scene.textScale}px`;
    this.playheadLine.style.background = `repeating-linear-gradient(${scene.palette.routeAccent} 0 0.25rem, #0000 0 0.45rem)`;
    this.zoomer.scaleExtent(zoomLimitsOf(scene.arrangement));
    // A scene that was just made or moved may stand beside what the author has zoomed to.
    const pos = placeOfSelected(scene);
    if (this.span && pos !== undefined && pos !== lastPos) this.span = spanShowing(this.view, scene.arrangement, pos);
    this.fit();
  }

  /** Null shows the whole. */
  showSpan(span: Span | null): void {
    this.span = span;
    this.fit();
  }

  /** Centres the event, and brings a lane of it into view. */
  focusOn({ id, participants }: StoryEvent): void {
    const { arrangement, textScale } = this.scene;
    const pos = arrangement.positions.get(id);
    if (pos === undefined) return;
    this.container.scrollTop = scrollTopShowing(this.view, arrangement, participants.map(laneKey)) * textScale;
    this.showSpan(spanAround(this.view, arrangement, pos));
  }

  movePlayhead(pos: number): void {
    this.playhead = pos;
    const x = xOf(this.view, pos);
    this.playheadLine.hidden = !(x >= MARGIN.left && x <= this.view.width);
    this.playheadLine.style.translate = `${x * this.scene.textScale}px`;
  }

  private get view(): Viewport {
    const { textScale, wholeSpan } = this.scene;
    const [width, height] = [this.size.width / textScale, this.size.height / textScale];
    return { span: this.span ?? wholeSpan, width, height, scrollTop: this.scrollTop / textScale };
  }

  /** Measures the container, and tells the zoom what is in view now. */
  private fit(): void {
    this.size = { width: this.container.clientWidth || 800, height: this.container.clientHeight || 400 };
    const { view, scene } = this;
    const whole = { ...view, span: scene.wholeSpan };
    const factor = (whole.span[1] - whole.span[0]) / (view.span[1] - view.span[0]);
    const shift = (MARGIN.left - factor * xOf(whole, view.span[0])) * scene.textScale;
    // Set without an event: a gesture that is under way goes on from here.
    select(this.canvas).property('__zoom', zoomIdentity.translate(shift, 0).scale(factor));
    this.paint();
  }

  private repaint(): void {
    this.frame ||= requestAnimationFrame(() => this.paint());
  }

  private paint(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    const { canvas, size, scene, dragged } = this;
    const pen = canvas.getContext('2d');
    if (!pen) return;
    const [width, height] = [Math.round(size.width * devicePixelRatio), Math.round(size.height * devicePixelRatio)];
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    Object.assign(canvas.style, { width: `${size.width}px`, height: `${size.height}px` });
    const scale = devicePixelRatio * scene.textScale;
    pen.setTransform(scale, 0, 0, scale, 0, 0);

    this.scrollTop = this.container.scrollTop;
    const style = getComputedStyle(canvas);
    const fonts = { sans: style.getPropertyValue('--font-sans'), serif: style.getPropertyValue('--font-serif') };
    paintTimeline(pen, { ...scene, view: this.view, dragged, fonts });
    this.movePlayhead(this.playhead);
  }

  private hitAt([x, y]: [number, number]): Hit | null {
    const { arrangement, textScale } = this.scene;
    return hitTest(this.view, arrangement, x / textScale, y / textScale);
  }

  private listenToPointer(): void {
    const { canvas } = this;
    // The click that ends a pan or a drag never arrives here.
    canvas.addEventListener('click', (click) => {
      this.scene.onSelect(this.hitAt(pointer(click, canvas))?.mark.event ?? null);
    });
    canvas.addEventListener('pointermove', (move) => {
      if (move.buttons !== 0) return;
      const { arrangement, draggable, textScale } = this.scene;
      const [x, y] = pointer(move, canvas);
      const hit = this.hitAt([x, y]);
      const onMark = hit?.part === 'mark' && draggable ? 'ew-resize' : 'pointer';
      canvas.style.cursor = hit ? onMark : '';
      canvas.title = hit?.tooltip ?? laneNameAt(this.view, arrangement, x / textScale, y / textScale) ?? '';
    });
  }

  private listenToZoom(): void {
    this.zoomer
      .clickDistance(CLICK_DISTANCE)
      .filter((event) => (event.type === 'wheel' ? event.ctrlKey || event.metaKey : !event.button))
      .wheelDelta(({ deltaY, deltaMode }) => -deltaY * (WHEEL_UNITS[deltaMode] ?? 1) * CTRL_WHEEL_ZOOM_BOOST)
      .on('zoom', ({ transform }: D3ZoomEvent<HTMLCanvasElement, unknown>) => {
        const { arrangement, wholeSpan, textScale } = this.scene;
        const whole = { ...this.view, span: wholeSpan };
        const at = (x: number) => positionAt(whole, transform.invertX(x * textScale) / textScale);
        const span: Span = [at(MARGIN.left), at(whole.width - MARGIN.right)];
        this.span = spanWithEvents(span, arrangement);
        if (this.span[0] === span[0]) this.repaint();
        else this.fit();
      });
    select(this.canvas).call(this.zoomer);
    // At the limit the zoom lets the wheel go, and the browser would enlarge the whole page.
    const keep = (wheel: WheelEvent) => (wheel.ctrlKey || wheel.metaKey) && wheel.preventDefault();
    this.canvas.addEventListener('wheel', keep, { passive: false });
  }

  /** Hears a press before the zoom does, and keeps one on a mark from it. */
  private listenToDrags(): void {
    type Held = { id: string; x: number; y: number };
    type Move = D3DragEvent<HTMLCanvasElement, unknown, Held>;
    const dragger = drag<HTMLCanvasElement, unknown, Held | null>()
      .container(this.canvas)
      .clickDistance(CLICK_DISTANCE)
      .subject(({ x, y }: Move) => {
        const hit = this.scene.draggable ? this.hitAt([x, y]) : null;
        return hit?.part === 'mark' ? { id: hit.mark.event.id, x, y } : null;
      })
      .on('drag', ({ subject, x, y }: Move) => {
        if (!this.dragged && Math.hypot(x - subject.x, y - subject.y) <= CLICK_DISTANCE) return;
        const right = this.view.width - MARGIN.right;
        this.dragged = { id: subject.id, x: clamp(x / this.scene.textScale, MARGIN.left, right) };
        this.repaint();
      })
      .on('end', () => {
        const { dragged } = this;
        if (!dragged) return;
        this.dragged = null;
        this.scene.onDrop({ eventId: dragged.id, seqIndex: positionAt(this.view, dragged.x) });
      });
    select(this.canvas).call(dragger);
  }
}
