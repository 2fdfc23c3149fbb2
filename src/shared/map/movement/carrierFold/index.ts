import { inNameOrder } from '../../../common/collator';
import { groupBy } from '../../../common/groupBy';
import type { Steps } from '../../../common/steps';
import { carrierSplitId } from '../../../identity/findingIds';
import type { WhatIfs } from '../../../timeline/whatIfs';
import type { MapPlace } from '../../../types/map/map';
import type {
  CarriedJoin,
  CarrierFinding,
  CarrierRoster,
  EventPresence,
  FrameMembership,
  PresenceJoin,
} from '../../../types/map/movement';
import { type Carrier, type CarrierPlaces, isDriver, locateCarriers, MAX_DEPTH } from './carrierPlaces';
import { indexMembers, type Members, type MoverMerge, type Scene, type Stay } from './members';

/** Scenes rarely say where everybody is: whoever is inside a carrier is where that is, unless the scene knows better. */

export interface CarrierFoldInput {
  join: PresenceJoin;
  /** In story order: those from which the join was made. */
  events: readonly Scene[];
  /** The events that only might have happened. Nobody draws a carrier there. */
  whatIfs: WhatIfs;
  memberships: readonly FrameMembership[];
  frames: readonly Carrier[];
  placeById: ReadonlyMap<string, MapPlace>;
  vesselPlaceIdAt: (frameId: string, seqIndex: number) => string | null;
  merges: readonly MoverMerge[];
}

interface Fold extends CarrierPlaces {
  members: Members;
  frames: ReadonlyMap<string, Carrier>;
  /** Without the drivers. */
  passengerStays: Stay[];
  findings: Findings;
}

type Findings = ReturnType<typeof collectFindings>;

function collectFindings(events: readonly Scene[]) {
  const numberOf = new Map(events.map((scene, at) => [scene, at + 1]));
  const findings = new Map<string, CarrierFinding>();
  const where = (frame: Carrier, scene: Scene) => ({
    frameId: frame.id,
    frameName: frame.name,
    eventId: scene.id,
    seqIndex: scene.seqIndex,
    sceneNumber: numberOf.get(scene) ?? 0,
    sceneTitle: scene.title,
  });
  return {
    split(frame: Carrier, scene: Scene, memberRef: string, memberPlace: string, carrierPlace: string): void {
      const id = carrierSplitId(frame.id, memberRef, scene.id);
      if (findings.has(id)) return;
      const sentence = `${memberRef} is with ${frame.name} over this scene, but the scene puts ${memberRef} at ${memberPlace} while ${frame.name} is at ${carrierPlace}. The scene's placement is used.`;
      findings.set(id, { id, kind: 'split', memberRef, memberPlace, carrierPlace, sentence, ...where(frame, scene) });
    },
    depth(frame: Carrier, scene: Scene): void {
      const id = `carrier-depth:${frame.id}:${scene.id}`;
      const sentence = `${frame.name} is carried inside itself, or more than ${MAX_DEPTH} carriers deep, at this scene, so nothing it carries was placed from it.`;
      const nobody = { memberRef: '', memberPlace: null, carrierPlace: null };
      findings.set(id, { id, kind: 'depth', ...nobody, sentence, ...where(frame, scene) });
    },
    inStoryOrder: (): CarrierFinding[] =>
      [...findings.values()].sort((one, other) => one.seqIndex - other.seqIndex || inNameOrder(one.id, other.id)),
  };
}

interface Passenger {
  mover: NonNullable<Stay['mover']>;
  frame: Carrier;
  covers: Stay['covers'];
}

/** By name, which is their order at every scene; the stays of one keep theirs. */
const passengersOf = ({ passengerStays, frames, members }: Fold): Passenger[] =>
  passengerStays
    .flatMap(({ mover, frameId, covers }) => {
      const frame = frames.get(frameId);
      return mover && frame && members.isInStory(mover.key) ? [{ mover, frame, covers }] : [];
    })
    .sort((one, other) => inNameOrder(one.mover.displayName, other.mover.displayName));

/** By the key of each member that a carrier brings to the scene. */
function carriedAt(scene: Scene, passengers: readonly Passenger[], fold: Fold): Map<string, EventPresence> {
  const carried = new Map<string, EventPresence>();
  for (const { mover, frame, covers } of passengers) {
    const carrier = covers(scene) && fold.carrierPlaceAt(frame.id, scene);
    if (!carrier) continue;
    const { place, chain, fromWaypoint } = carrier;
    const ownPlace = fold.members.placementOf(mover.key, scene);
    // The ship's cabin and the port where it lies are two places, and no contradiction.
    if (ownPlace && ownPlace.id !== place.id && !fold.isAboard(ownPlace, frame.id, scene)) {
      fold.findings.split(frame, scene, mover.displayName, ownPlace.name, place.name);
    }
    if (ownPlace || carried.has(mover.key)) continue;
    // Where the others stand is too little to go by for one whom the scene has, but doesn't locate.
    if (!fromWaypoint && fold.members.isUnlocated(mover.key, scene)) continue;
    carried.set(mover.key, {
      eventId: scene.id,
      seqIndex: scene.seqIndex,
      entityKind: mover.kind,
      entityRef: mover.displayName,
      place,
      stampedName: place.name,
      inheritedFrom: null,
      uncertain: false,
      carriedBy: { frameId: frame.id, frameName: frame.name, chain },
    });
  }
  return carried;
}

function roster(events: readonly Scene[], { passengerStays, frames, carrierPlaceAt }: Fold): CarrierRoster {
  const places: CarrierRoster['places'] = [];
  const scenes = new Set<number>();
  for (const [frameId, stays] of groupBy(passengerStays, (stay) => stay.frameId)) {
    if (!frames.has(frameId)) continue;
    for (const scene of events.filter((event) => stays.some(({ covers }) => covers(event)))) {
      scenes.add(scene.seqIndex);
      const placeId = carrierPlaceAt(frameId, scene)?.place.id;
      if (placeId !== undefined) places.push({ frameId, seqIndex: scene.seqIndex, placeId });
    }
  }
  const involved = new Set(
    passengerStays.flatMap(({ frameId, mover, subjectRef }) => (mover ? frameId : [frameId, subjectRef])),
  );
  return {
    frames: [...frames.values()]
      .filter(({ id }) => involved.has(id))
      .map(({ id, name, frameKind }) => ({ id, name, kind: frameKind }))
      .sort((one, other) => inNameOrder(one.id, other.id)),
    members: passengerStays.map(({ frameId, subjectKind, subjectRef, mover, fromSeq, toSeq }) => ({
      frameId,
      subjectKind,
      subjectRef: mover?.displayName ?? subjectRef,
      fromSeq,
      toSeq,
    })),
    places: places.sort((one, other) => inNameOrder(one.frameId, other.frameId) || one.seqIndex - other.seqIndex),
    scenes: [...scenes].sort((one, other) => one - other),
  };
}

function openFold(input: CarrierFoldInput): Fold {
  const members = indexMembers(input.join, input.events, input.memberships, input.merges);
  const frames = new Map(input.frames.map((frame) => [frame.id, frame]));
  const findings = collectFindings(input.events);
  const waypointPlace = (frameId: string, { seqIndex }: Scene) => {
    const placeId = input.vesselPlaceIdAt(frameId, seqIndex);
    return placeId === null ? undefined : input.placeById.get(placeId);
  };
  const places = locateCarriers({ members, frames, waypointPlace, onTooDeep: findings.depth });
  return { ...places, members, frames, findings, passengerStays: members.stays.filter((stay) => !isDriver(stay)) };
}

export function* foldCarriers(input: CarrierFoldInput): Steps<CarriedJoin> {
  const { join, events, memberships } = input;
  if (memberships.length === 0) return { ...join, carrierFindings: [] };
  const fold = openFold(input);
  const passengers = passengersOf(fold);
  const placed = groupBy(join.presences, ({ eventId }) => eventId);
  const unlocated = groupBy(join.unlocatedPresence, ({ eventId }) => eventId);

  const presences: EventPresence[] = [];
  const unlocatedPresence: PresenceJoin['unlocatedPresence'] = [];
  for (const scene of events) {
    yield;
    const carried = carriedAt(scene, passengers, fold);
    presences.push(...(placed.get(scene.id) ?? []), ...carried.values());
    unlocatedPresence.push(...(unlocated.get(scene.id) ?? []).filter((one) => !carried.has(fold.members.keyOf(one))));
  }
  // Before the findings are read: it looks for carriers that no passenger has asked for.
  const carrierRoster = roster(
    events.filter(({ id }) => !input.whatIfs.has(id)),
    fold,
  );
  return { ...join, presences, unlocatedPresence, carrierFindings: fold.findings.inStoryOrder(), carrierRoster };
}
