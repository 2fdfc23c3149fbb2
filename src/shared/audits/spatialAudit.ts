import type { Steps } from '../common/steps';
import { SPATIAL_FINDING_KINDS, type SpatialAuditResult, type SpatialFinding } from '../types/audits/audit';
import type { VesselLens, VesselRef } from '../types/map/movement';
import { withCounts } from './crossVariant';
import { carrierOf, deg1, type FlaggedLeg, findingOf, isFlagged } from './legFindings';
import { type AuditSnapshot, countLegBasis, type Leg } from './legs';

/** Moves across the globe that nobody could make. */

function sameVesselFor({ membership }: VesselLens, fromPlaceId: string, toPlaceId: string): VesselRef | null {
  const vessel = membership.get(fromPlaceId);
  return vessel && vessel.frameId === membership.get(toPlaceId)?.frameId ? vessel : null;
}

/** Whoever goes from the deck to the saloon isn't to blame for where the two are drawn. */
function blameVessel(finding: SpatialFinding, vessel: string): Pick<SpatialFinding, 'title' | 'detail'> {
  const { kind, entityRef, fromPlace, toPlace, arcDegrees } = finding;
  return kind === 'instantaneous-bilocation'
    ? {
        title: `${vessel} drawn in two places`,
        detail: `"${fromPlace}" and "${toPlace}" are both aboard ${vessel}, which has no recorded position at this point in the story — so each is drawn at its own old coordinate, ${deg1(arcDegrees)}° of arc apart. "${entityRef}" is not in two places: ONE VESSEL IS DRAWN TWICE. Give ${vessel} a position at this scene and everything aboard it will share it.`,
      }
    : {
        title: `${vessel} drawn too far apart`,
        detail: `"${fromPlace}" and "${toPlace}" are both aboard ${vessel}, which has no recorded position here, so each is drawn at its own old coordinate — ${deg1(arcDegrees)}° of arc apart. "${entityRef}" did not travel: the vessel is drawn twice. Give ${vessel} a position and everything aboard it will share it.`,
      };
}

function spatialFinding(snapshot: AuditSnapshot, leg: Leg, measured: FlaggedLeg, arcDegrees: number): SpatialFinding {
  const { lens } = snapshot.context;
  const sameVessel = sameVesselFor(lens, leg.from.placeId, leg.to.placeId);
  const carrier = sameVessel ? null : carrierOf(lens, leg.start, leg.to);
  const finding = Object.assign(findingOf(snapshot, leg, measured, { carrier }), { sameVessel, arcDegrees });
  return sameVessel ? { ...finding, ...blameVessel(finding, sameVessel.frameName) } : finding;
}

export function* auditGlobe(snapshot: AuditSnapshot): Steps<SpatialAuditResult> {
  const findings: SpatialFinding[] = [];
  const legBasis = { storyTime: 0, sceneOrder: 0, unknownDistance: 0, unknownTime: 0 };
  let legsMeasured = 0;
  for (const journey of snapshot.globeLegs.values()) {
    yield;
    for (const { leg, measured, arcDegrees } of journey.values()) {
      if (measured.verdict.judged && leg.from.placeId !== leg.to.placeId) legsMeasured += 1;
      countLegBasis(legBasis, leg, measured.verdict);
      if (isFlagged(measured)) findings.push(spatialFinding(snapshot, leg, measured, arcDegrees));
    }
  }
  const ofMovers = findings.filter(({ sameVessel }) => !sameVessel);
  return {
    ...withCounts(SPATIAL_FINDING_KINDS, findings, ofMovers),
    legsMeasured,
    sameVesselCount: findings.length - ofMovers.length,
    legBasis,
  };
}
