import { byName } from '../../../../../shared/common/collator';
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import {
  AUTHOR_OWNED_POSITION,
  isPlacedByAuthor,
  isRevisableProvisional,
} from '../../../../../shared/map/places/placePositions';
import type { MapPlace } from '../../../../../shared/types/map/map';
import type { DeriveScope } from '../../../../../shared/types/map/places';
import type { getMapLayout, ParkedPosition } from '../../../../db/queries/map/mapLayout';
import { clearedPosition, type PlaceInput, rescuedPositionSource } from '../../../../db/queries/map/mapPlaces';
import { type SeedPlace, type Seeds, seedFinder } from '../seedPlaces';
import { derivedIdsOf, isDerived, returnIdOf } from './placeIds';

/** What a derivation makes of the places on the map, worked out before anything is written. */

export interface StoredMap {
  places: readonly MapPlace[];
  parked: ReturnType<typeof getMapLayout>;
  /** The ids of places that were pruned and are on local maps yet, or stops of vessels. */
  awaited: ReadonlySet<string>;
  /** What became of the names of locations that were renamed or merged. */
  survivingNames: ReadonlyMap<string, string>;
}

export type PlannedPlace = Required<PlaceInput>;

export interface PlacePlan {
  /** The whole map afterwards, before the solver has filled in its coordinates. */
  places: PlannedPlace[];
  /** By code units of their names. */
  pruned: MapPlace[];
  /** For each pruned place whose name was linked or merged into another, the place that stands for it now. */
  survivors: Map<MapPlace, PlannedPlace>;
  /** The new name of each place that changes its name, by the old one. */
  renamed: Map<string, string>;
  toPark: ParkedPosition[];
  toUnpark: string[];
  /** The ids of places that stood where another was put, and are parted from it again. */
  parted: ReadonlySet<string>;
}

/** The row that each seed has already. A row serves one seed, and the surer match goes first. */
function matchRows(collected: Seeds, { places, survivingNames }: StoredMap): Map<SeedPlace, MapPlace> {
  const findSeed = seedFinder(collected);
  const rowOf = new Map<SeedPlace, MapPlace>();
  const unclaimed = new Set(places);
  function claim(seedOf: (row: MapPlace) => SeedPlace | undefined): void {
    for (const row of rowOf.size < collected.seeds.size ? unclaimed : []) {
      const seed = seedOf(row);
      if (!seed || rowOf.has(seed)) continue;
      rowOf.set(seed, row);
      unclaimed.delete(row);
    }
  }

  claim(({ name }) => collected.seeds.get(name));
  claim((row) => {
    const seed = findSeed(row.name);
    return seed && isDerived(row) && norm(seed.name) === norm(row.name) ? seed : undefined;
  });
  claim(({ name }) => {
    const survivingName = survivingNames.get(name);
    return survivingName === undefined ? undefined : findSeed(survivingName);
  });
  // A name whose punctuation changed, or whose rename was undone.
  const byId = new Map<string, SeedPlace>();
  for (const seed of [...collected.seeds.values()].filter((one) => !rowOf.has(one)).reverse()) {
    const { plain, full, isTelling } = derivedIdsOf(seed.name);
    for (const id of isTelling ? [full, plain] : [full]) byId.set(id, seed);
  }
  claim(({ id }) => byId.get(id));
  return rowOf;
}

function rewritten(row: MapPlace, { name, description }: SeedPlace, scope: DeriveScope): PlannedPlace {
  const isHandedBack = scope === 'revise-provisional' && isRevisableProvisional(row.positionSource, row.uncertain);
  const staysPut = AUTHOR_OWNED_POSITION.has(row.positionSource) && !isHandedBack;
  // The words of an imported place are kept nowhere else, and a scene that is merely set there brings none of its own.
  const words = description === '' && !isDerived(row) ? row.description : description;
  return { ...row, name, description: words, ...(!staysPut && clearedPosition()) };
}

export function planPlaces(collected: Seeds, mapNow: StoredMap, scope: DeriveScope): PlacePlan {
  const rowOf = matchRows(collected, mapNow);
  const takenIds = new Set(mapNow.places.map(({ id }) => id));
  const toUnpark: string[] = [];

  function born(seed: SeedPlace): PlannedPlace {
    const { plain, full, isTelling } = derivedIdsOf(seed.name);
    const isPlainFree = !takenIds.has(plain);
    const parkedAs = [full, ...(isPlainFree ? [plain] : [])].find((id) => mapNow.parked[id]);
    let id = parkedAs ?? (isPlainFree && isTelling && !mapNow.awaited.has(full) ? plain : full);
    // A renamed place keeps its id, and the name that it left may be given to a new one.
    while (takenIds.has(id)) id += '+';
    takenIds.add(id);
    const place = { ...seed, id, terrain: '', ...clearedPosition() };
    if (!parkedAs) return place;
    toUnpark.push(parkedAs);
    const { lat = null, lon = null } = mapNow.parked[parkedAs] ?? {};
    return { ...place, lat, lon, positionSource: 'manual', uncertain: true };
  }

  const planned = new Map<SeedPlace, PlannedPlace>();
  for (const seed of collected.seeds.values()) {
    const row = rowOf.get(seed);
    planned.set(seed, row ? rewritten(row, seed, scope) : born(seed));
  }

  const returned = toUnpark.flatMap((id) => (mapNow.parked[id]?.lentTo ? mapNow.parked[id] : []));
  // A place that the author has moved since, or marked canon, stays there.
  const isParted = ({ id, lat, lon, uncertain }: MapPlace): boolean =>
    uncertain && returned.some((lent) => lent.lentTo === id && lent.lat === lat && lent.lon === lon);
  const parted = new Set(mapNow.places.filter(isParted).map(({ id }) => id));
  for (const place of planned.values()) if (parted.has(place.id)) Object.assign(place, clearedPosition());

  const claimed = new Set(rowOf.values());
  const unclaimedRows = mapNow.places.filter((row) => !claimed.has(row));
  const pruned = unclaimedRows.filter(isDerived).sort(byName);
  const findSeed = seedFinder(collected, mapNow.survivingNames);
  const survivors = new Map<MapPlace, PlannedPlace>();
  const lentTo = new Map<MapPlace, string>();
  for (const prunedPlace of pruned) {
    const seed = findSeed(prunedPlace.name);
    const [row, place] = seed ? [rowOf.get(seed), planned.get(seed)] : [];
    if (!place) continue;
    survivors.set(prunedPlace, place);
    // It leaves its position to the survivor, unless the author has placed that one too.
    if (!isPlacedByAuthor(prunedPlace) || (row && isPlacedByAuthor(row))) continue;
    lentTo.set(prunedPlace, place.id);
    const { lat, lon, positionSource } = prunedPlace;
    Object.assign(place, { lat, lon, positionSource: rescuedPositionSource(positionSource), uncertain: true });
  }

  return {
    places: [...planned.values(), ...unclaimedRows.filter((row) => !isDerived(row))],
    pruned,
    survivors,
    renamed: new Map([...rowOf].flatMap(([seed, row]) => (row.name === seed.name ? [] : [[row.name, seed.name]]))),
    toPark: pruned
      .filter(isPlacedByAuthor)
      .map((row) => ({ placeId: returnIdOf(row), lat: row.lat, lon: row.lon, lentTo: lentTo.get(row) })),
    toUnpark,
    parted,
  };
}
