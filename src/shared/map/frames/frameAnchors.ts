import type { FrameAnchor, MapFrame, Point } from '../../types/map/map';

/**
 * How points pass between a local map, those around it and the globe. Longitude and latitude count as plane coordinates
 * here: nothing is projected, and only `longitudeNear` wraps.
 */

type Anchored = FrameAnchor & { id: string };
/** From a root down to one frame. */
type ParentChain = readonly Anchored[];

export const isIdentityAnchor = ({ anchorTx, anchorTy, anchorScale, anchorRotationDeg }: FrameAnchor): boolean =>
  anchorTx === 0 && anchorTy === 0 && anchorScale === 1 && anchorRotationDeg === 0;

/**
 * Whether anybody has said where on the globe a root lies, and not only its origin: the coordinates of an invented world are
 * no degrees. A map that was laid there at its own degrees has an anchor that changes nothing, and its origin at 0, 0.
 */
export const isLaidOnGlobe = (root: Pick<MapFrame, keyof FrameAnchor | 'rootLat' | 'rootLon'>, isBasemap: boolean) =>
  isBasemap || !isIdentityAnchor(root) || (root.rootLat === 0 && root.rootLon === 0);

type Nested = FrameAnchor & { parentFrameId: string | null };

/** Nobody has said yet how large a map is on the one around it: it still has the scale that it was made with. */
export const hasNoScale = ({ parentFrameId, anchorScale, anchorRotationDeg }: Nested): boolean =>
  parentFrameId !== null && anchorScale === 1 && anchorRotationDeg === 0;

/** All of a town without a scale lies on one spot of the country, and nothing of the country lies on its streets. */
export const withKnownScale = <Frame extends Nested>(frame: Frame): Frame =>
  hasNoScale(frame) ? { ...frame, anchorScale: 0 } : frame;

/** The same meridian, named so that it lies within half a turn of `near`. */
export const longitudeNear = (longitude: number, near: number): number =>
  longitude - 360 * Math.round((longitude - near) / 360);

function turnOf({ anchorRotationDeg }: FrameAnchor): { cos: number; sin: number } {
  const radians = (anchorRotationDeg * Math.PI) / 180;
  return { cos: Math.cos(radians), sin: Math.sin(radians) };
}

export function applyAnchor(frame: FrameAnchor, [x, y]: Readonly<Point>): Point {
  const { cos, sin } = turnOf(frame);
  const { anchorTx, anchorTy, anchorScale } = frame;
  return [anchorTx + anchorScale * (x * cos - y * sin), anchorTy + anchorScale * (x * sin + y * cos)];
}

function invertAnchor(frame: Anchored, [x, y]: Readonly<Point>): Point {
  const { id, anchorTx, anchorTy, anchorScale } = frame;
  if (anchorScale === 0) {
    throw new Error(`resolveFromGlobe: frame "${id}" has anchorScale 0 — a degenerate anchor cannot be inverted`);
  }
  const { cos, sin } = turnOf(frame);
  const [dx, dy] = [(x - anchorTx) / anchorScale, (y - anchorTy) / anchorScale];
  return [cos * dx + sin * dy, -sin * dx + cos * dy];
}

export const resolveToGlobe = (chain: ParentChain, point: Readonly<Point>): Point =>
  chain.reduceRight<Point>((inner, frame) => applyAnchor(frame, inner), [...point]);

export const resolveFromGlobe = (chain: ParentChain, point: Readonly<Point>): Point =>
  chain.reduce<Point>((outer, frame) => invertAnchor(frame, outer), [...point]);

/** Through the deepest frame that both lie in. */
export function resolveAcrossFrames(fromChain: ParentChain, toChain: ParentChain, point: Readonly<Point>): Point {
  const [fromRoot, toRoot] = [fromChain[0], toChain[0]];
  if (!fromRoot || !toRoot) throw new Error('resolveAcrossFrames: an empty parent chain cannot be folded');
  if (fromRoot.id !== toRoot.id) {
    throw new Error(
      `resolveAcrossFrames: frames are in different trees (roots "${fromRoot.id}" vs "${toRoot.id}") — no common ancestor exists; fold through the globe instead`,
    );
  }
  const parting = fromChain.findIndex(({ id }, depth) => id !== toChain[depth]?.id);
  const shared = parting < 0 ? fromChain.length : parting;
  return resolveFromGlobe(toChain.slice(shared), resolveToGlobe(fromChain.slice(shared), point));
}

/** The anchor that keeps a frame where it is when `intoTarget` carries its parent's space into another. */
export function solveAnchorInto(child: FrameAnchor, intoTarget: (point: Point) => Point): FrameAnchor {
  const [anchorTx, anchorTy] = intoTarget(applyAnchor(child, [0, 0]));
  const [unitX, unitY] = intoTarget(applyAnchor(child, [1, 0]));
  const [dx, dy] = [unitX - anchorTx, unitY - anchorTy];
  return {
    anchorTx,
    anchorTy,
    anchorScale: Math.hypot(dx, dy),
    anchorRotationDeg: (Math.atan2(dy, dx) * 180) / Math.PI,
  };
}

/** Root first. It begins at the highest frame that exists, and a circle of parents ends it. */
export function chainOf<Frame extends { id: string; parentFrameId: string | null }>(
  frameId: string,
  frameWithId: (id: string) => Frame | null | undefined,
): Frame[] {
  const frames = new Map<string, Frame>();
  let frame = frameWithId(frameId);
  while (frame && !frames.has(frame.id)) {
    frames.set(frame.id, frame);
    frame = frame.parentFrameId === null ? null : frameWithId(frame.parentFrameId);
  }
  return [...frames.values()].reverse();
}
