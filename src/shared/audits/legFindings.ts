import { counted } from '../common/counted';
import { readVesselPhrase } from '../map/movement/vesselPhrases';
import { defaultRateFor } from '../timeline/travelRates';
import type { LegFinding, LegJudgement, LegReason, SpatialFindingKind } from '../types/audits/audit';
import type { VesselLens } from '../types/map/movement';
import type { GlideStop } from '../types/timeline/storyClock';
import { classifyCrossVariant } from './crossVariant';
import { FASTEST_KMH, type JudgedLeg, MAX_ARC_PER_SCENE_DEG, MAX_WIDTHS_PER_SCENE, paceLine } from './legJudgement';
import {
  type AuditSnapshot,
  type GlobeContext,
  type Leg,
  legFindingId,
  type MeasuredLeg,
  type Stop,
  sceneNumber,
} from './legs';

/** What the globe and the local maps say of a leg that was flagged. */

export const deg1 = (value: number): string => value.toFixed(1);

function sceneWords({ scenes }: GlobeContext, { eventId }: GlideStop): string {
  const scene = scenes.get(eventId);
  return scene?.title ? `scene ${scene.number} “${scene.title}”` : `scene ${scene?.number ?? 0}`;
}

export interface CarrierNote {
  judgedFrom: string;
  carrierPace: string;
}

function carrierPace(vesselName: string): string {
  const rate = defaultRateFor(readVesselPhrase(vesselName)?.typeWord ?? '');
  return rate
    ? `${Math.round(rate.kmh)} km/h, assumed from a ${rate.typeWord}'s usual pace`
    : `${vesselName} has no pace recorded`;
}

/** The vessel that an end of the leg is aboard, or else whatever carried the mover there. */
export function carrierOf({ membership }: VesselLens, from: Stop, to: Stop): CarrierNote | null {
  const carrier = membership.get(from.placeId) ?? membership.get(to.placeId) ?? from.carriedBy ?? to.carriedBy;
  return carrier ? { judgedFrom: carrier.frameName, carrierPace: carrierPace(carrier.frameName) } : null;
}

function whyImpossible(reason: LegReason, perScene: number, { scale, fastest }: MeasuredLeg): string {
  if (reason === 'pace') return `faster than the ${Math.round(FASTEST_KMH[fastest])} km/h ${fastest} makes`;
  if (reason === 'there-and-back') return 'and back again within one scene';
  return scale.kind === 'arc'
    ? `${deg1(perScene)}° of arc per scene, past the ${MAX_ARC_PER_SCENE_DEG}° bound`
    : `${perScene.toFixed(2)} map-widths per scene, past the ${MAX_WIDTHS_PER_SCENE} bound`;
}

export type FlaggedLeg = MeasuredLeg & { verdict: JudgedLeg & { reason: LegReason } };

export const isFlagged = (leg: MeasuredLeg): leg is FlaggedLeg => leg.verdict.judged && leg.verdict.flagged;

export type MoveFinding = LegFinding<SpatialFindingKind> & { judgement: LegJudgement };

/** `localDistance` says how long a leg is that has no kilometres. */
export function findingOf(
  { context, axes }: AuditSnapshot,
  { mover, from, to }: Leg,
  measured: FlaggedLeg,
  { carrier, localDistance }: { carrier: CarrierNote | null; localDistance?: string },
): MoveFinding {
  const { verdict, scale, departure, sceneSteps } = measured;
  const { entityKind, entityRef } = mover;
  const { reason, basis, pace, perScene } = verdict;
  const isBilocation = reason === 'bilocation';
  const kind = isBilocation ? 'instantaneous-bilocation' : 'impossible-travel';
  const distance = scale.kind === 'arc' ? `${Math.round(scale.km)} km` : localDistance;
  const since = departure.eventId === from.eventId ? '' : ` since ${sceneWords(context, departure)}`;
  const move = isBilocation
    ? `"${entityRef}" is at "${from.placeName}" and "${to.placeName}" at the same story moment (${sceneWords(context, to)}): ${distance} apart with no story time between them.`
    : `"${entityRef}" moves from "${from.placeName}" to "${to.placeName}", ${sceneWords(context, from)} → ${sceneWords(context, to)}: ${distance} over ${counted(sceneSteps, 'scene')}${since}, ${whyImpossible(reason, perScene ?? 0, measured)}.`;
  return {
    id: legFindingId(kind, mover, from.eventId, to.eventId),
    kind,
    title: isBilocation ? `${entityRef} in two places at once` : `${entityRef} travels too far, too fast`,
    detail: carrier ? `${move} Judged from ${carrier.judgedFrom}'s stop at that scene (${carrier.carrierPace}).` : move,
    crossVariant: classifyCrossVariant(axes, [from.eventId, to.eventId], [from.placeName, to.placeName]),
    entityKind,
    entityRef,
    fromPlace: from.placeName,
    toPlace: to.placeName,
    fromEventId: from.eventId,
    toEventId: to.eventId,
    seqDelta: to.seqIndex - from.seqIndex,
    judgement: {
      reason,
      basis,
      paceLine: paceLine(verdict),
      pace,
      sceneSteps,
      fromScene: sceneNumber(context, from.eventId),
      toScene: sceneNumber(context, to.eventId),
      judgedFrom: carrier?.judgedFrom ?? null,
      carrierPace: carrier?.carrierPace ?? null,
    },
  };
}
