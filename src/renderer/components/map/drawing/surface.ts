import { type D3DragEvent, drag } from 'd3-drag';
import { pointer, select } from 'd3-selection';
import { CLICK_SLOP_PX, pastSlop } from '../../../../shared/map/drawing/mapPointer';
import type { Point } from '../../../../shared/types/map/map';
import './map.css';

export type Attributes = Record<string, string | number>;

export function setAttributes(element: Element, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes)) {
    // Writing the same value again would have the browser paint it again.
    if (element.getAttribute(name) !== String(value)) element.setAttribute(name, String(value));
  }
}

export function addSvg<Tag extends keyof SVGElementTagNameMap>(parent: Element, tag: Tag, attributes: Attributes = {}) {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  setAttributes(element, attributes);
  return parent.appendChild(element);
}

/** The element that holds a map, as large as its container. It takes the focus, and its map hears the `keys` that are told to whoever doesn't see it. */
export function addSurface(container: HTMLElement, name: string, keys: string): HTMLElement {
  const surface = document.createElement('div');
  surface.className = 'map-surface';
  surface.tabIndex = 0;
  setAttributes(surface, { role: 'application', 'aria-label': name, 'aria-description': keys });
  container.prepend(surface);
  return surface;
}

/** One more layer on top. The browser paints each by itself, so a mover that walks doesn't cost the land under it. */
export const addSheet = (surface: HTMLElement, name: string): SVGSVGElement =>
  addSvg(surface, 'svg', { class: 'map-sheet', 'data-sheet': name });

export const pointerIn = (surface: HTMLElement, event: Event): Point => pointer(event, surface);

export interface Drag {
  move(xy: Point): void;
  end?(xy: Point): void;
}

/**
 * `begin` is asked at each plain press; without an answer the press goes on to what lies below. A press that stays
 * within the slop is a click and no drag, and no click follows a drag.
 */
export function onDrag(element: Element, surface: HTMLElement, begin: (press: Event, at: Point) => Drag | null): void {
  type Press = { drag: Drag; at: Point; hasMoved: boolean };
  type Step = D3DragEvent<Element, unknown, Press>;
  const gesture = drag<Element, unknown, Press | null>()
    .container(surface)
    .clickDistance(CLICK_SLOP_PX)
    .subject(({ sourceEvent, x, y }: Step) => {
      const newDrag = begin(sourceEvent, [x, y]);
      return newDrag && { drag: newDrag, at: [x, y], hasMoved: false };
    })
    .on('drag', ({ subject, x, y }: Step) => {
      subject.hasMoved ||= pastSlop(subject.at, { clientX: x, clientY: y });
      if (!subject.hasMoved) return;
      surface.toggleAttribute('data-dragging', true);
      subject.drag.move([x, y]);
    })
    .on('end', ({ subject, x, y }: Step) => {
      surface.toggleAttribute('data-dragging', false);
      if (subject.hasMoved) subject.drag.end?.([x, y]);
    });
  select(element).call(gesture);
}

/** Thousands of lines at full strength would hide the map they lie on. */
export const lineOpacity = (ofAFew: number, count: number): number => ofAFew * Math.min(1, (100 / count) ** 0.4);
