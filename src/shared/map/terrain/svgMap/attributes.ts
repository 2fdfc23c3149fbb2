import type { Point } from '../../../types/map/map';

/** The values of an SVG tag's attributes. No pattern here goes back over a long text, whatever a file holds. */

export const NUMBER = /-?(?:\d*\.\d+|\d+)(?:[eE][-+]?\d+)?/g;

export const numbersIn = (text: string): number[] => (text.match(NUMBER) ?? []).map(Number);

/** A pattern that looks for a closing sign would search all of a tail without one, from each place in it. */
export const upToLast = (sign: string, text: string): string => text.slice(0, text.lastIndexOf(sign) + 1);

const patterns = new Map<string, RegExp>();

/** `d` is not found in `id`, nor `width` in `stroke-width`. */
export function attr(raw: string, name: string): string | null {
  const pattern = patterns.get(name) ?? new RegExp(`(?<![\\w:-])${name}\\s*=\\s*"([^"]*)"`);
  patterns.set(name, pattern);
  return pattern.exec(raw)?.[1] ?? null;
}

/** The unit after the number is ignored. */
export function numAttr(raw: string, name: string): number | null {
  const value = Number.parseFloat(attr(raw, name) ?? '');
  return Number.isFinite(value) ? value : null;
}

export function parsePointList(raw: string): Point[] {
  const numbers = numbersIn(raw);
  return Array.from({ length: Math.floor(numbers.length / 2) }, (_, at) => numbers.slice(2 * at, 2 * at + 2) as Point);
}

/** In SVG's order: (x, y) goes to (a·x + c·y + e, b·x + d·y + f). */
export type SvgMatrix = Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>;

export const IDENTITY: SvgMatrix = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };

/** First `n`, then `m`. */
export const multiply = (m: SvgMatrix, n: SvgMatrix): SvgMatrix => ({
  a: m.a * n.a + m.c * n.b,
  b: m.b * n.a + m.d * n.b,
  c: m.a * n.c + m.c * n.d,
  d: m.b * n.c + m.d * n.d,
  e: m.a * n.e + m.c * n.f + m.e,
  f: m.b * n.e + m.d * n.f + m.f,
});

export const applyMatrix = (m: SvgMatrix, x: number, y: number): Point => [
  m.a * x + m.c * y + m.e,
  m.b * x + m.d * y + m.f,
];

function matrixOf(name: string, [a, b, c, d, e, f]: number[]): SvgMatrix | null {
  if (name === 'translate') return { ...IDENTITY, e: a ?? 0, f: b ?? 0 };
  if (name === 'scale') return { ...IDENTITY, a: a ?? 1, d: b ?? a ?? 1 };
  return name === 'matrix' && f !== undefined ? ({ a, b, c, d, e, f } as SvgMatrix) : null;
}

const TRANSFORM_FUNCTION = /(?<![a-z])([a-z]+)\s*\(([^)]*)\)/g;

/** Null when it rotates or skews. */
export function parseTransform(value: string): SvgMatrix | null {
  let matrix = IDENTITY;
  for (const [, name = '', args = ''] of upToLast(')', value).toLowerCase().matchAll(TRANSFORM_FUNCTION)) {
    const step = matrixOf(name, numbersIn(args));
    if (!step) return null;
    matrix = multiply(matrix, step);
  }
  return matrix;
}
