import type { AnchorFitKind, ControlPlace, SolvedAnchor } from '../../types/map/frames';
import type { FrameAnchor, Point } from '../../types/map/map';
import { PIVOT_EPS, RegistrationError, solveSimilarityLeastSquares } from '../terrain/terrainRegistration';
import { applyAnchor } from './frameAnchors';

/** A place's point on a frame, and where the frame's anchor ought to carry it. */
export interface AnchorPair {
  place: ControlPlace;
  src: Point;
  dst: Point;
}

export interface AnchorFit {
  kind: AnchorFitKind;
  anchor: FrameAnchor;
  maxResidual: number;
}

export const toSolvedAnchor = (anchor: FrameAnchor): SolvedAnchor => ({
  tx: anchor.anchorTx,
  ty: anchor.anchorTy,
  scale: anchor.anchorScale,
  rotationDeg: anchor.anchorRotationDeg,
});

/** One place tells nothing of scale and rotation, so the frame keeps those that it has. */
function fitTranslation({ anchorScale, anchorRotationDeg }: FrameAnchor, { src, dst }: AnchorPair): AnchorFit {
  const [x, y] = applyAnchor({ anchorScale, anchorRotationDeg, anchorTx: 0, anchorTy: 0 }, src);
  const anchor = { anchorScale, anchorRotationDeg, anchorTx: dst[0] - x, anchorTy: dst[1] - y };
  return { kind: 'translation', anchor, maxResidual: 0 };
}

function fitSimilarity(pairs: readonly AnchorPair[]): AnchorFit {
  const { tx, ty, scale, rotationDeg, residuals } = solveSimilarityLeastSquares(
    pairs.map(({ src: [importX, importY], dst: [frameX, frameY] }) => ({ importX, importY, frameX, frameY })),
  );
  return {
    kind: pairs.length === 2 ? 'similarity' : 'least-squares',
    anchor: { anchorTx: tx, anchorTy: ty, anchorScale: scale, anchorRotationDeg: rotationDeg },
    maxResidual: residuals.reduce((most, { dx, dy }) => Math.max(most, Math.hypot(dx, dy)), 0),
  };
}

const NO_SCALE = 'these placements would shrink the map to a point — place two of them apart on the globe';

/** The anchor that the pairs ask for, or why there is none. One that couldn't be inverted is never answered. */
export function fitAnchor(anchor: FrameAnchor, pairs: readonly AnchorPair[]): AnchorFit | { refusal: string } {
  try {
    const [first, second] = pairs;
    const fit = first && !second ? fitTranslation(anchor, first) : fitSimilarity(pairs);
    return Math.abs(fit.anchor.anchorScale) >= PIVOT_EPS ? fit : { refusal: NO_SCALE };
  } catch (failure) {
    if (failure instanceof RegistrationError) return { refusal: failure.message };
    throw failure;
  }
}

/** On a map that lies across the date line, longitudes run on past 180. */
export const pastDateLine = ([lon, lat]: Point): Point => [lon < 0 ? lon + 360 : lon, lat];

/**
 * Places more than half the globe apart lie on a map of the world, or on one across the date line. Of three or more the
 * better fit tells which. Two fit either way, and the wrong way stands the map on its head.
 */
export function fitGlobeAnchor(anchor: FrameAnchor, pairs: readonly AnchorPair[]): AnchorFit | { refusal: string } {
  const plain = fitAnchor(anchor, pairs);
  const longitudes = pairs.map(({ dst: [lon] }) => lon);
  if (Math.max(...longitudes) - Math.min(...longitudes) <= 180) return plain;
  const across = fitAnchor(
    anchor,
    pairs.map((pair) => ({ ...pair, dst: pastDateLine(pair.dst) })),
  );
  if ('refusal' in plain || 'refusal' in across) return plain;
  const misfit = ({ anchor, maxResidual }: AnchorFit): number =>
    pairs.length > 2 ? maxResidual / anchor.anchorScale : -Math.cos((anchor.anchorRotationDeg * Math.PI) / 180);
  return misfit(across) < misfit(plain) ? across : plain;
}
