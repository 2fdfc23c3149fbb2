import { messageOf } from '../../../../shared/common/unknownValues';
import { type AnchorFit, type AnchorPair, fitAnchor, toSolvedAnchor } from '../../../../shared/map/frames/anchorFit';
import { manualAnchorRefusal } from '../../../../shared/map/frames/anchorWords';
import {
  hasNoScale,
  isIdentityAnchor,
  isLaidOnGlobe,
  resolveToGlobe,
} from '../../../../shared/map/frames/frameAnchors';
import type { ChildAnchorPreview, ChildAnchorSummary, RegistrationForecast } from '../../../../shared/types/map/frames';
import type { MapFrame } from '../../../../shared/types/map/map';
import { inTransaction } from '../../../db/database';
import { getFrame, isExactGlobeFold, parentChainOf, setChildFrameAnchor } from '../../../db/queries/map/mapFrames';
import {
  applyFrameGlobeRegistration,
  collectTree,
  followsItsMap,
  forecastFor,
  fromGlobeInto,
  type Member,
  membersWithin,
  NOTHING_FORECAST,
  previewFrameGlobeRegistration,
  readMembers,
  registerMembers,
  townAround,
  vouchedPairs,
} from './frameGlobeRegistration';

/** Fits a frame into its parent from those of its places that the author has put on the globe. */

interface ChildModel {
  child: MapFrame;
  /** From the root down to the parent; empty when the frame can't be fitted into them. */
  ancestors: MapFrame[];
  pairs: AnchorPair[];
  fit: AnchorFit | null;
  warnings: string[];
}

type FanOut = Omit<ChildAnchorSummary, 'anchor' | 'kind'>;

function whyBlocked({ name, parentFrameId }: MapFrame, root: MapFrame | undefined): string | null {
  if (parentFrameId === null) {
    return `"${name}" is a ROOT frame — it anchors to the globe, not to a parent. Register it from the globe view instead.`;
  }
  if (!root) {
    return `"${name}" has a broken nesting link (parent "${parentFrameId}" does not exist) — repair the hierarchy first.`;
  }
  // A basemap lies on the globe as it is, and can't be registered.
  if (!isIdentityAnchor(root) || isExactGlobeFold(root)) return null;
  return `the root region "${root.name}" has never been registered on the globe — register it first (its anchor is what turns a globe position into parent-local coordinates).`;
}

function solveAnchor(child: MapFrame, pairs: readonly AnchorPair[]): Pick<ChildModel, 'fit' | 'warnings'> {
  if (pairs.length === 0) {
    const warning = `no author-vouched globe placements among "${child.name}"’s members — place one of its members on the globe first (a second one determines the scale).`;
    return { fit: null, warnings: [warning] };
  }
  const [firstPair, secondPair] = pairs;
  if (firstPair && !secondPair && hasNoScale(child)) {
    // As long as the scale isn't known, all of the map lies on one spot: this is it.
    const [anchorTx, anchorTy] = firstPair.dst;
    return { fit: { kind: 'translation', anchor: { ...child, anchorTx, anchorTy }, maxResidual: 0 }, warnings: [] };
  }
  const fit = fitAnchor(child, pairs);
  return 'refusal' in fit ? { fit: null, warnings: [`solve failed: ${fit.refusal}`] } : { fit, warnings: [] };
}

function buildModel(childFrameId: string): ChildModel {
  const ancestors = parentChainOf(childFrameId);
  const child = ancestors.pop();
  if (!child) throw new Error(`childFrameAnchor: no frame with id "${childFrameId}"`);
  const blocked = whyBlocked(child, ancestors[0]);
  if (blocked) return { child, ancestors: [], pairs: [], fit: null, warnings: [blocked] };
  const onGlobe = vouchedPairs(readMembers().get(child.id) ?? []);
  const intoParent = fromGlobeInto(ancestors, child);
  const pairs = onGlobe.map((pair) => ({ ...pair, dst: intoParent(pair.dst) }));
  return { child, ancestors, pairs, ...solveAnchor(child, pairs) };
}

/**
 * Of the last frame of a path that begins below a basemap, and of all inside it, at their points on the globe. None as
 * long as a scale on the way was never set: a town's streets would lie degrees apart.
 */
function membersUnderBasemap(path: readonly MapFrame[]): Member[] {
  const nested = path.at(-1);
  const membersOf = readMembers();
  return [...(nested ? collectTree(nested) : [])].flatMap(([id, chainInside]) => {
    const chain = [...path, ...chainInside];
    if (chain.some(hasNoScale)) return [];
    const town = townAround(chain, membersOf);
    return (membersOf.get(id) ?? []).map(({ place, point }) => ({ place, point: resolveToGlobe(chain, point), town }));
  });
}

function fanOutEstimate({ child, ancestors }: ChildModel, { anchor }: AnchorFit): RegistrationForecast {
  const [root, ...between] = ancestors;
  if (!root) return NOTHING_FORECAST;
  if (isExactGlobeFold(root)) return forecastFor(membersUnderBasemap([...between, { ...child, ...anchor }]));
  return forecastFor(membersWithin(child.id));
}

export function previewChildFrameAnchor(childFrameId: string): ChildAnchorPreview {
  const model = buildModel(childFrameId);
  const { child, ancestors, pairs, fit, warnings } = model;
  const [root, parent] = [ancestors[0], ancestors.at(-1)];
  return {
    registrable: fit !== null,
    childFrameId,
    childFrameName: child.name,
    parentFrameId: parent?.id ?? null,
    parentFrameName: parent?.name ?? null,
    rootFrameId: root?.id ?? null,
    rootFrameName: root?.name ?? null,
    pairs: pairs.map(({ place }) => place),
    kind: fit?.kind ?? null,
    maxResidualLocal: fit?.maxResidual ?? 0,
    currentAnchor: toSolvedAnchor(child),
    unsolved: hasNoScale(child),
    ...(fit ? fanOutEstimate(model, fit) : NOTHING_FORECAST),
    warnings,
  };
}

const skippedFanOut = (warning: string): FanOut => ({ placed: 0, refreshed: 0, lockedSkipped: 0, warnings: [warning] });

const NO_SCALE =
  'the scale is not known yet, so its places were not put on the globe — place a second one there, or set the scale.';

/**
 * Has the globe positions that came from the frame, and from the maps inside it, follow its new anchor. The rest of the
 * tree stays where it is, unless nobody has registered it yet.
 */
export function fanOut(frameId: string): FanOut {
  const skipped = (why: string) => skippedFanOut(`the anchor was written, but the globe fan-out was skipped: ${why}`);
  const [root, ...path] = parentChainOf(frameId);
  if (root && isExactGlobeFold(root)) {
    return path.some(hasNoScale) ? skipped(NO_SCALE) : registerMembers(membersUnderBasemap(path), root);
  }
  if (root && isLaidOnGlobe(root, false)) return registerMembers(membersWithin(frameId), root);
  const { registrable, warnings: reasons } = previewFrameGlobeRegistration(frameId);
  if (!registrable) return skipped(reasons.join('; '));
  try {
    const { placed, refreshed, lockedSkipped, warnings } = applyFrameGlobeRegistration(frameId);
    return { placed, refreshed, lockedSkipped, warnings };
  } catch (failure) {
    return skipped(messageOf(failure));
  }
}

export function applyChildFrameAnchor(childFrameId: string): ChildAnchorSummary {
  const { child, fit, warnings } = buildModel(childFrameId);
  if (!fit) throw new Error(`applyChildFrameAnchor: "${child.name}" is not registrable — ${warnings.join('; ')}`);
  const anchor = toSolvedAnchor(fit.anchor);
  return inTransaction(() => {
    setChildFrameAnchor(childFrameId, anchor.tx, anchor.ty, anchor.scale, anchor.rotationDeg);
    return { anchor, kind: fit.kind, ...fanOut(childFrameId) };
  });
}

function hasBrokenLink(frameId: string): boolean {
  const aboveTop = parentChainOf(frameId)[0]?.parentFrameId;
  return !!aboveTop && !getFrame(aboveTop);
}

/** The frame keeps its translation. */
export function setChildFrameAnchorManual(
  childFrameId: string,
  anchorScale: number,
  anchorRotationDeg: number,
): ChildAnchorSummary {
  const refused = (why: string): Error => new Error(`setChildFrameAnchorManual: ${why}`);
  const child = getFrame(childFrameId);
  if (!child) throw refused(`no frame with id "${childFrameId}"`);
  if (child.parentFrameId === null) {
    throw refused(`"${child.name}" is a ROOT frame — it anchors to the globe, not to a parent.`);
  }
  const refusal = manualAnchorRefusal(anchorScale, anchorRotationDeg);
  if (refusal) throw refused(refusal);

  return inTransaction<ChildAnchorSummary>(() => {
    setChildFrameAnchor(childFrameId, child.anchorTx, child.anchorTy, anchorScale, anchorRotationDeg);
    const fannedOut = hasBrokenLink(childFrameId)
      ? skippedFanOut('the frame tree has a broken nesting link — globe fan-out skipped')
      : fanOut(childFrameId);
    return { anchor: toSolvedAnchor({ ...child, anchorScale, anchorRotationDeg }), kind: 'manual', ...fannedOut };
  });
}

/** Has what the map, and those inside it, have put on the globe follow its spot there. It puts nothing else there. */
export function layOnParent(frameId: string): void {
  const [root, ...path] = parentChainOf(frameId);
  const isBasemap = isExactGlobeFold(root);
  if (!root || path.length === 0 || !isLaidOnGlobe(root, isBasemap)) return;
  const members = isBasemap ? membersUnderBasemap(path) : membersWithin(frameId);
  registerMembers(members.filter(followsItsMap), root);
}
