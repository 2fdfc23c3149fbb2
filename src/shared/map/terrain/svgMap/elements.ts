import { attr, IDENTITY, multiply, parseTransform, type SvgMatrix, upToLast } from './attributes';
import { DRAWN_TAGS } from './shapes';

/** Finds the drawn elements of an SVG text in one pass, without building a tree. */

export interface SvgElement {
  tag: string;
  /** The text of its attributes. */
  raw: string;
  /** The id of the outermost group around it. */
  layer: string;
  /** Null when it, or a group around it, is rotated or skewed. */
  matrix: SvgMatrix | null;
}

/** Without comments, and without what follows the last tag. */
export function markupOf(svgText: string): string {
  const pieces: string[] = [];
  let from = 0;
  for (;;) {
    const opening = svgText.indexOf('<!--', from);
    const closing = opening < 0 ? -1 : svgText.indexOf('-->', opening + '<!--'.length);
    if (closing < 0) return upToLast('>', pieces.join('') + svgText.slice(from));
    pieces.push(svgText.slice(from, opening));
    from = closing + '-->'.length;
  }
}

const TAG = new RegExp(`<(/?)(g|defs|${DRAWN_TAGS.join('|')})\\b([^>]*)>`, 'g');

const OUTSIDE_GROUPS = { layer: '(root)', matrix: IDENTITY };

function matrixWithin(outer: SvgMatrix | null, raw: string): SvgMatrix | null {
  const ownMatrix = parseTransform(attr(raw, 'transform') ?? '');
  return outer && ownMatrix && multiply(outer, ownMatrix);
}

export function* elementsOf(markup: string): Generator<SvgElement> {
  const groups: Pick<SvgElement, 'layer' | 'matrix'>[] = [];
  let defsDepth = 0;
  for (const [, isEnd, tag = '', raw = ''] of markup.matchAll(TAG)) {
    const opens = !isEnd && !raw.endsWith('/');
    const outerGroup = groups.at(-1) ?? OUTSIDE_GROUPS;
    if (tag === 'defs') {
      if (isEnd) defsDepth = Math.max(0, defsDepth - 1);
      if (opens) defsDepth += 1;
    } else if (tag === 'g') {
      if (isEnd) groups.pop();
      if (!opens) continue;
      const layer = groups.length > 0 ? outerGroup.layer : attr(raw, 'id') || '(unnamed layer)';
      groups.push({ layer, matrix: matrixWithin(outerGroup.matrix, raw) });
    } else if (!isEnd && defsDepth === 0) {
      yield { tag, raw, layer: outerGroup.layer, matrix: matrixWithin(outerGroup.matrix, raw) };
    }
  }
}
