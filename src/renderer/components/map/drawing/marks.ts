import { MARKER_HIT_RADIUS_PX, nearestWithin } from '../../../../shared/map/drawing/mapPointer';
import type { Point } from '../../../../shared/types/map/map';
import { addCrowd, type CrowdStyle } from './crowd';
import type { Room } from './fit';
import { type Attributes, addSvg, pointerIn, setAttributes } from './surface';

/** Where a label stands, from the centre of its mark. */
export interface LabelSpot extends Attributes {
  x: number;
  y: number;
  'text-anchor': 'start' | 'middle' | 'end';
}

export interface MarkKind {
  className: string;
  /** Adds the mark's shapes, and answers the one that differs from mark to mark. */
  draw(group: SVGGElement): SVGElement;
  labelSpot: LabelSpot;
  /** Without it every mark is an element, however many there are. */
  crowd?: CrowdStyle;
}

export const addHitCircle = (group: SVGGElement, r: number) => addSvg(group, 'circle', { class: 'map-hit', r });

export const addDiamond = (group: SVGGElement, side: number) =>
  addSvg(group, 'rect', {
    class: 'map-shape',
    x: -side / 2,
    y: -side / 2,
    width: side,
    height: side,
    transform: 'rotate(45)',
  });

export const dotShape = (r: number): string => `m${-r},0a${r},${r} 0 1 0 ${2 * r},0a${r},${r} 0 1 0 ${-2 * r},0z`;

export const PLACE_MARK: MarkKind = {
  className: 'map-place',
  draw(group) {
    addHitCircle(group, MARKER_HIT_RADIUS_PX);
    return addSvg(group, 'circle', { class: 'map-shape', r: 4 });
  },
  labelSpot: { x: 8, y: 4, 'text-anchor': 'start' },
  crowd: { shape: dotShape(4), looks: ['', 'uncertain'] },
};

/** From this many marks in view, the plain ones are painted together. */
export const MOST_ELEMENTS = 300;

/** A mark just outside the drawing can still reach into it. */
const OVERHANG_PX = 24;

export const inView = (xy: Point | null, { width, height }: Room): Point | null =>
  xy && xy[0] > -OVERHANG_PX && xy[1] > -OVERHANG_PX && xy[0] < width + OVERHANG_PX && xy[1] < height + OVERHANG_PX
    ? xy
    : null;

/** A function is asked only while the mark has its element, which most of a crowd never have. */
type Tooltip = string | (() => string);

/** One thing on a map, the same size at every zoom. What is set on it shows when its layer is next drawn. */
export class Mark<Datum> {
  readonly element: SVGGElement;
  readonly shape: SVGElement;
  /** On screen; null while it is out of sight. */
  xy: Point | null = null;
  label = '';
  /** Without a spot the label shows only under the pointer. */
  labelSpot: LabelSpot | null = null;
  look = '';
  private tooltip: Tooltip = '';
  private readonly title: SVGTitleElement;
  private readonly text: SVGTextElement;
  private readonly written = { isShown: false, x: 0, y: 0, label: '', tooltip: '', look: '', spot: this.labelSpot };

  constructor(
    layer: SVGElement,
    readonly kind: MarkKind,
    public datum: Datum,
  ) {
    this.element = addSvg(layer, 'g', { class: kind.className, display: 'none' });
    this.title = addSvg(this.element, 'title');
    this.shape = kind.draw(this.element);
    this.text = addSvg(this.element, 'text', { class: 'map-label', ...kind.labelSpot });
  }

  /** `look` holds the words that the style sheet knows this kind of mark by. */
  describe(label: string, tooltip: Tooltip, look = ''): void {
    this.label = label;
    this.tooltip = tooltip;
    this.look = look.trim();
  }

  raise(): void {
    if (this.element.nextSibling) this.element.parentNode?.append(this.element);
  }

  /** Writes only what has changed. */
  write(isShown: boolean): void {
    const { element, text, written, xy, label, look, labelSpot: spot } = this;
    if (isShown !== written.isShown) element.setAttribute('display', isShown ? 'inline' : 'none');
    written.isShown = isShown;
    if (!isShown || !xy) return;
    const tooltip = typeof this.tooltip === 'string' ? this.tooltip : this.tooltip();
    const [x, y] = [Math.round(xy[0] * 10) / 10, Math.round(xy[1] * 10) / 10];
    if (x !== written.x || y !== written.y) element.setAttribute('transform', `translate(${x},${y})`);
    if (label !== written.label) text.textContent = label;
    if (tooltip !== written.tooltip) this.title.textContent = tooltip;
    if (look !== written.look) element.setAttribute('class', `${this.kind.className} ${look}`);
    if (spot !== written.spot) text.toggleAttribute('data-shown', spot !== null);
    if (spot !== written.spot) setAttributes(text, spot ?? this.kind.labelSpot);
    Object.assign(written, { x, y, label, tooltip, look, spot });
  }
}

export interface MarkLayer<Datum> {
  element: SVGGElement;
  /** By key, in the order of the last join. */
  marks: Map<string, Mark<Datum>>;
  /** A mark whose key stays is the same element afterwards, so a gesture on it goes on. */
  join(data: readonly Datum[], keyOf: (datum: Datum) => string): void;
  draw(): void;
  markOf(event: Event): Mark<Datum> | undefined;
  on<Name extends keyof SVGElementEventMap>(
    name: Name,
    listener: (mark: Mark<Datum>, event: SVGElementEventMap[Name]) => void,
  ): void;
}

export function addMarkLayer<Datum>(sheet: SVGElement, kind: MarkKind): MarkLayer<Datum> {
  const byElement = new WeakMap<object, Mark<Datum>>();
  const surface = sheet.parentElement as HTMLElement;
  const crowd = kind.crowd && addCrowd(sheet, kind.className, kind.crowd);
  let inCrowd: Mark<Datum>[] = [];
  let underPointer: Mark<Datum> | undefined;

  /** A mark of the crowd gets its element as the pointer comes near, and is then clicked and dragged like any other. */
  function singleOut(event: Event): void {
    const nearest = nearestWithin(pointerIn(surface, event), inCrowd, ({ xy }) => xy, MARKER_HIT_RADIUS_PX)?.thing;
    if (nearest === underPointer) return;
    if (underPointer && inCrowd.includes(underPointer)) underPointer.write(false);
    underPointer = nearest;
    nearest?.write(true);
  }
  surface.addEventListener('pointermove', (event) => inCrowd.length > 0 && event.buttons === 0 && singleOut(event));
  surface.addEventListener('dragover', singleOut, { capture: true });

  /** The unseen circle around a mark can lie over a neighbour's dot: the nearer of them is meant. */
  function markOf(event: Event): Mark<Datum> | undefined {
    const target = event.target as Element;
    const onTop = byElement.get(target.closest(`.${kind.className}`) ?? layer.element);
    if (!onTop || !target.matches('.map-hit')) return onTop;
    // Of marks on one spot the last is taken.
    const marks = [...layer.marks.values(), onTop];
    return nearestWithin(pointerIn(surface, event), marks, ({ xy }) => xy, MARKER_HIT_RADIUS_PX)?.thing ?? onTop;
  }

  const layer: MarkLayer<Datum> = {
    element: addSvg(sheet, 'g'),
    marks: new Map(),
    join(data, keyOf) {
      const before = layer.marks;
      layer.marks = new Map();
      for (const datum of data) {
        const key = keyOf(datum);
        let mark = before.get(key) ?? layer.marks.get(key);
        if (!mark) {
          mark = new Mark(layer.element, kind, datum);
          byElement.set(mark.element, mark);
        }
        mark.datum = datum;
        layer.marks.set(key, mark);
        before.delete(key);
      }
      for (const gone of before.values()) gone.element.remove();
    },
    draw() {
      const marks = [...layer.marks.values()];
      const isCrowded = marks.filter(({ xy }) => xy).length > MOST_ELEMENTS;
      inCrowd = [];
      for (const mark of marks) {
        const isPlain = isCrowded && !mark.labelSpot && kind.crowd?.looks.includes(mark.look);
        if (mark.xy && isPlain) inCrowd.push(mark);
        mark.write(mark.xy !== null && (!isPlain || mark === underPointer));
      }
      crowd?.paint(inCrowd);
    },
    markOf,
    on(name, listener) {
      layer.element.addEventListener(name, (event) => {
        const mark = layer.markOf(event);
        if (mark) listener(mark, event);
      });
    },
  };
  return layer;
}
