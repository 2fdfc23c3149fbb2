import { inNameOrder } from '../../../common/collator';
import { groupBy } from '../../../common/groupBy';
import type { MapFrame, MapPlace } from '../../../types/map/map';
import { DRIVES_RELATION } from '../../../types/map/movement';
import type { Members, Scene, Stay } from './members';

/** Where a carrier is at a scene: with its driver, on its voyage, with most of its members, or in its own carrier. */

export const MAX_DEPTH = 16;

export type Carrier = Pick<MapFrame, 'id' | 'name' | 'frameKind' | 'parentFrameId'>;

interface CarrierPlace {
  place: MapPlace;
  /** The names of the frames walked through, from the inside outward. */
  chain: string[];
  fromWaypoint: boolean;
}

export interface CarrierWorld {
  members: Members;
  frames: ReadonlyMap<string, Carrier>;
  waypointPlace: (frameId: string, scene: Scene) => MapPlace | undefined;
  onTooDeep: (frame: Carrier, scene: Scene) => void;
}

export interface CarrierPlaces {
  carrierPlaceAt: (frameId: string, scene: Scene) => CarrierPlace | null;
  /** Whether the place stands on the frame, or on one that is inside it at that scene. */
  isAboard: (place: MapPlace, frameId: string, scene: Scene) => boolean;
}

export const isDriver = ({ relation }: Stay): boolean => relation === DRIVES_RELATION;

const at = (place: MapPlace | undefined, fromWaypoint = false): CarrierPlace | null =>
  place ? { place, chain: [], fromWaypoint } : null;

function commonest(places: readonly MapPlace[]): MapPlace | undefined {
  const tally = Array.from(
    groupBy(places, (place) => place),
    ([place, { length }]) => ({ place, votes: length }),
  );
  return tally.sort(
    (entry, otherEntry) =>
      otherEntry.votes - entry.votes ||
      inNameOrder(entry.place.name, otherEntry.place.name) ||
      inNameOrder(entry.place.id, otherEntry.place.id),
  )[0]?.place;
}

export function locateCarriers({ members, frames, waypointPlace, onTooDeep }: CarrierWorld): CarrierPlaces {
  const passengerStays = members.stays.filter((stay) => !isDriver(stay));
  const driversOf = groupBy(members.stays.filter(isDriver), ({ frameId }) => frameId);
  const membersOf = groupBy(passengerStays, ({ frameId }) => frameId);
  const carriersOf = groupBy(
    passengerStays.toSorted((one, other) => inNameOrder(one.frameId, other.frameId)),
    ({ mover, subjectRef }) => mover?.key ?? `frame:${subjectRef}`,
  );
  const covering = (stays: Stay[] | undefined, scene: Scene): Stay[] =>
    stays?.filter((stay) => stay.covers(scene)) ?? [];

  function carriedPlace(key: string, scene: Scene, depth: number, path: readonly string[]): CarrierPlace | null {
    for (const { frameId } of covering(carriersOf.get(key), scene)) {
      const place = framePlace(frameId, scene, depth + 1, path);
      if (place) return place;
    }
    return null;
  }

  const memberPlace = (key: string, scene: Scene, depth: number, path: readonly string[]): CarrierPlace | null =>
    at(members.placementOf(key, scene)) ?? carriedPlace(key, scene, depth, path);

  function placeByKind(frame: Carrier, scene: Scene, depth: number, path: readonly string[]): CarrierPlace | null {
    const { id, frameKind } = frame;
    if (frameKind === 'group') {
      const movers = covering(membersOf.get(id), scene).flatMap(({ mover }) => mover?.key ?? []);
      // Two stays of one member that overlap are still one voice.
      return at(commonest([...new Set(movers)].flatMap((key) => members.placementOf(key, scene) ?? [])));
    }
    if (frameKind !== 'vessel' && frameKind !== 'wardrobe') return null;
    const driver = covering(driversOf.get(id), scene)[0]?.mover;
    if (driver) return memberPlace(driver.key, scene, depth + 1, path);
    return frameKind === 'vessel' ? at(waypointPlace(id, scene), true) : null;
  }

  function framePlace(frameId: string, scene: Scene, depth: number, outerPath: readonly string[]): CarrierPlace | null {
    const frame = frames.get(frameId);
    if (!frame) return null;
    if (depth > MAX_DEPTH || outerPath.includes(frameId)) {
      onTooDeep(frame, scene);
      return null;
    }
    const path = [...outerPath, frameId];
    const place = placeByKind(frame, scene, depth, path) ?? carriedPlace(`frame:${frameId}`, scene, depth, path);
    return place && { ...place, chain: [frame.name, ...place.chain] };
  }

  const placesByFrame = new Map([...frames.keys()].map((id) => [id, new Map<Scene, CarrierPlace | null>()]));

  return {
    carrierPlaceAt(frameId, scene) {
      const places = placesByFrame.get(frameId);
      if (!places?.has(scene)) places?.set(scene, framePlace(frameId, scene, 0, []));
      return places?.get(scene) ?? null;
    },
    isAboard(place, frameId, scene) {
      const frameIds = new Set(place.frames.map((ref) => ref.frameId));
      for (const id of frameIds) {
        const parentId = frames.get(id)?.parentFrameId;
        if (parentId) frameIds.add(parentId);
        for (const stay of covering(carriersOf.get(`frame:${id}`), scene)) frameIds.add(stay.frameId);
      }
      return frameIds.has(frameId);
    },
  };
}
