/*
 * Small helpers that draw on a 2D canvas context. Those that draw leave the colours, widths and
 * fonts they set on the pen, and take dash, alpha and alignment as they find them; only `clipped`
 * restores the pen's state.
 */
import { beginningOf } from '../../../../shared/common/codePoints';
import type { Span } from '../../../../shared/timeline/layout/arrangement';
import { MARGIN, NAME_TRUNCATE, OVERHANG, type Viewport, xOf } from '../../../../shared/timeline/layout/viewport';

export type Pen = CanvasRenderingContext2D;

/** The size at text scale 1: the pen's transform carries the scale. */
export const fontOf = (size: number, family: string, weight = 400): string => `${weight} ${size}px ${family}`;

export function line(pen: Pen, [x1, y1, x2, y2]: [number, number, number, number], colour: string, width = 1): void {
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.beginPath();
  pen.moveTo(x1, y1);
  pen.lineTo(x2, y2);
  pen.stroke();
}

/** From one position to another, as far as the plotting range goes. */
export function stretch(pen: Pen, view: Viewport, [from, to]: Span, y: number, colour: string, width?: number): void {
  // In a view of 3 to 8, a stretch from 1 to 5 is drawn from 3 to 5, and one from 9 to 12 becomes
  // 9 to 8 and is skipped.
  const [start, end] = [Math.max(from, view.span[0]), Math.min(to, view.span[1])];
  if (start < end) line(pen, [xOf(view, start), y, xOf(view, end), y], colour, width);
}

export function circle(
  pen: Pen,
  x: number,
  y: number,
  radius: number,
  fill: string,
  ring?: [colour: string, width: number],
) {
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fillStyle = fill;
  pen.fill();
  if (!ring) return;
  [pen.strokeStyle, pen.lineWidth] = ring;
  pen.stroke();
}

export function text(pen: Pen, words: string, x: number, y: number, font: string, colour: string): void {
  pen.font = font;
  pen.fillStyle = colour;
  pen.fillText(words, x, y);
}

/** Cut short to the room, in the pen's font. */
export function fitted(pen: Pen, words: string, room: number): string {
  let label = words;
  // Starts one above the limit so that a long text loses its tail in one step, not letter by
  // letter. The loop stops at length 1, so in a very narrow room the result can still be too wide.
  let length = Math.min(words.length, NAME_TRUNCATE + 1);
  while (length > 1 && (label.length > NAME_TRUNCATE || pen.measureText(label).width > room)) {
    length -= 1;
    label = `${beginningOf(words, length).trimEnd()}…`;
  }
  return label;
}

/**
 * The right edge is the same for all callers, an overhang past the plotting range; `x` and `y`
 * move only the left and upper edges.
 */
export function clipped(pen: Pen, x: number, y: number, { width, height }: Viewport, paint: () => void): void {
  pen.save();
  pen.beginPath();
  pen.rect(x, y, width - MARGIN.right + OVERHANG - x, height - y);
  pen.clip();
  paint();
  pen.restore();
}
