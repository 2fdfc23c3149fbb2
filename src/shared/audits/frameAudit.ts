import type { Steps } from '../common/steps';
import { type FramePlane, foldIntoFrame } from '../map/movement/frameMovement';
import type { ProjectedPlaces } from '../map/movement/frameMovement/placeFold';
import { type FrameAuditResult, type FrameFinding, SPATIAL_FINDING_KINDS } from '../types/audits/audit';
import type { FrameWaypoint } from '../types/map/frameMovement';
import type { MovementWaypoint } from '../types/map/movement';
import { withCounts } from './crossVariant';
import { carrierOf, type FlaggedLeg, findingOf, isFlagged } from './legFindings';
import { arcBetween, type LegInput } from './legJudgement';
import { type AuditSnapshot, countLegBasis, isGuessed, type Leg, legsOf, type MeasuredLeg, measureLeg } from './legs';

/**
 * Moves across one local map that nobody could make. A leg that the globe has measured keeps its verdict. Where the globe has
 * only guessed, the map may know better.
 */

type PlacedStop = FrameWaypoint & { frameX: number; frameY: number };
type FrameLeg = Leg<PlacedStop>;

const lengthOf = ({ start, to }: FrameLeg): number => Math.hypot(to.frameX - start.frameX, to.frameY - start.frameY);

const foldedNote = (subject: string): string =>
  ` (Approximate: ${subject} positioned only on the globe, so its position here was folded down through the region's globe anchor — that fold is a planar approximation, not exact frame algebra.)`;
const ONE_FOLDED = foldedNote('One place is');
const BOTH_FOLDED = foldedNote('Both places are');

/** Empty where both points are exact. */
function approximateNote(from: FrameWaypoint, to: FrameWaypoint): string {
  const lenders = [from.positionInheritedFrom, to.positionInheritedFrom].filter((name) => name !== null);
  if (lenders.length > 0) {
    return ` (Approximate: ${lenders.length > 1 ? 'Both places borrow' : 'One place borrows'} a position from another variant of the same place ("${lenders.join('", "')}") — nothing has been asserted about where this variant itself is.)`;
  }
  if (from.origin !== 'globe' && to.origin !== 'globe') return '';
  return from.origin === to.origin ? BOTH_FOLDED : ONE_FOLDED;
}

function scaleOf(leg: FrameLeg, { isOnIdentity, isPlan }: FramePlane, diagonal: number): LegInput['scale'] {
  const { start, to } = leg;
  if (isOnIdentity) {
    return arcBetween({ lat: start.frameY, lon: start.frameX }, { lat: to.frameY, lon: to.frameX });
  }
  const bothFolded = start.origin === 'globe' && to.origin === 'globe';
  return { kind: 'widths', widths: diagonal > 0 ? lengthOf(leg) / diagonal : null, bothFolded, isPlan };
}

function frameFinding(snapshot: AuditSnapshot, leg: FrameLeg, measured: FlaggedLeg, diagonal: number): FrameFinding {
  const { from, to } = leg;
  const distanceLocal = lengthOf(leg);
  const extentDiagonals = diagonal > 0 ? distanceLocal / diagonal : 0;
  const finding = findingOf(snapshot, leg, measured, {
    carrier: carrierOf(snapshot.context.lens, leg.start, to),
    localDistance:
      measured.scale.kind === 'widths'
        ? `${distanceLocal.toFixed(1)} frame units (${extentDiagonals.toFixed(2)}× the width of this map)`
        : undefined,
  });
  const note = approximateNote(from, to);
  const onThisMap: Omit<FrameFinding, keyof typeof finding> = {
    from: [from.frameX, from.frameY],
    to: [to.frameX, to.frameY],
    distanceLocal,
    extentDiagonals,
    seqIndex: to.seqIndex,
    confidence: note ? 'approximate' : 'exact',
  };
  finding.detail += note;
  return Object.assign(finding, onThisMap);
}

function warningsOf({ warnings, unplaceableInFrame }: ProjectedPlaces, hasScale: boolean): string[] {
  const sentences = [...warnings];
  const names = unplaceableInFrame.map(({ placeName }) => placeName);
  if (names.length > 0) {
    sentences.push(
      `${names.length} place(s) could not be expressed in this frame's space (${names.join(', ')}) — any movement through them is UNCHECKED, not clean.`,
    );
  }
  if (!hasScale) {
    sentences.push(
      'This frame has no terrain and no placed members, so it has no extent — there is no scale to measure distance against, so a move between places only this map holds cannot be judged. Import terrain or place a member. Moves the globe also measures are judged by the globe.',
    );
  }
  return sentences;
}

export function* auditFrame(snapshot: AuditSnapshot, plane: FramePlane): Steps<FrameAuditResult> {
  const { frameId, extent, isOnIdentity } = plane;
  const folded = foldIntoFrame(plane, snapshot);
  const diagonal = extent ? Math.hypot(extent.maxX - extent.minX, extent.maxY - extent.minY) : 0;
  const hasScale = isOnIdentity || diagonal > 0;
  const findings: FrameFinding[] = [];
  const legBasis = { storyTime: 0, sceneOrder: 0, unknownDistance: 0, unknownTime: 0 };
  const isPlaced = (stop: MovementWaypoint) => folded.foldOf(stop).point;
  const onThisMap = (leg: Leg<MovementWaypoint>) => {
    const [from, start, to] = [leg.from, leg.start, leg.to].map(folded.waypointAt);
    return { ...leg, from, start, to } as FrameLeg;
  };
  // A country map has the globe's own coordinates. On any other, a place stands where somebody has put it.
  const isGuessHere = (stop: MovementWaypoint) =>
    isGuessed(snapshot.context, { placeId: stop.placeId, berthId: folded.berthIdOf(stop) }) &&
    (isOnIdentity || folded.foldOf(stop).origin !== 'in-frame');
  function measureHere(leg: Leg<MovementWaypoint>, onTheGlobe?: MeasuredLeg): MeasuredLeg {
    const isGuess = isGuessHere(leg.start) || isGuessHere(leg.to);
    if (isGuess && onTheGlobe) return onTheGlobe;
    const localLeg = onThisMap(leg);
    return measureLeg(snapshot.context, localLeg, { scale: scaleOf(localLeg, plane, diagonal), isGuess });
  }
  for (const [mover, onGlobe] of snapshot.globeLegs) {
    yield;
    for (const leg of legsOf(snapshot.context.lens, mover, mover.waypoints.filter(isPlaced))) {
      const arrival = onGlobe.get(leg.to.eventId);
      const onTheGlobe = arrival?.leg.from.eventId === leg.from.eventId ? arrival.measured : undefined;
      const knowsDistance = onTheGlobe && (onTheGlobe.verdict.judged || onTheGlobe.verdict.unknown === 'time');
      const measured = knowsDistance ? onTheGlobe : measureHere(leg, onTheGlobe);
      countLegBasis(legBasis, leg, measured.verdict);
      if (isFlagged(measured)) findings.push(frameFinding(snapshot, onThisMap(leg), measured, diagonal));
    }
  }
  return {
    frameId,
    ...withCounts(SPATIAL_FINDING_KINDS, findings),
    warnings: warningsOf(folded, hasScale),
    extentDiagonal: hasScale && extent ? diagonal : null,
    legBasis,
  };
}
