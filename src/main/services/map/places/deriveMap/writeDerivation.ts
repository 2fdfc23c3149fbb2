import { groupBy } from '../../../../../shared/common/groupBy';
import { survivingNames } from '../../../../../shared/identity/survivingNames';
import { solveCoordinates } from '../../../../../shared/map/places/coordinateSolver';
import { isPlacedByAuthor, isPositioned } from '../../../../../shared/map/places/placePositions';
import type { MapPlace, PlaceRelation } from '../../../../../shared/types/map/map';
import type { DeriveScope, MapDeriveSummary } from '../../../../../shared/types/map/places';
import { listMergeCanonicals } from '../../../../db/queries/map/containmentEdges';
import { getMapLayout, removePlacePositions, savePlacePositions } from '../../../../db/queries/map/mapLayout';
import {
  deletePlace,
  listPlaces,
  listRelations,
  setStatedRelations,
  upsertPlace,
} from '../../../../db/queries/map/mapPlaces';
import { movePassages, passPlaceOn } from '../../../../db/queries/map/placeMoves';
import type { RelationHint } from '../../../lanes/mapRelationExtractor';
import type { Seeds } from '../seedPlaces';
import { isDerived } from './placeIds';
import { type PlannedPlace, planPlaces } from './planPlaces';
import { planRelations, type StatedRelation } from './planRelations';

/** Only what differs is written: most of a long series' map is as it was. */

const textOf = (list: readonly StatedRelation[] = []): string =>
  list
    .map(({ toRef, relationKind, bearing, distanceLabel }) =>
      JSON.stringify([toRef, relationKind, bearing, distanceLabel]),
    )
    .join();

function writeRelations(wanted: ReadonlyMap<string, StatedRelation[]>, stored: readonly PlaceRelation[]): void {
  const before = groupBy(stored, ({ fromRef }) => fromRef);
  const names = [...new Set([...wanted.keys(), ...before.keys()])];
  const changed = names.filter((name) => textOf(wanted.get(name)) !== textOf(before.get(name)));
  if (changed.length > 0) setStatedRelations(new Map(changed.map((name) => [name, wanted.get(name) ?? []])));
}

/** A place may have got another name since. */
function countLost(
  stored: readonly PlaceRelation[],
  wanted: ReadonlyMap<string, StatedRelation[]>,
  nameNow: (name: string) => string,
): number {
  const keyOf = (from: string, to: string, kind: string) => JSON.stringify([from, to, kind]);
  const kept = new Set(
    [...wanted].flatMap(([from, list]) => list.map(({ toRef, relationKind }) => keyOf(from, toRef, relationKind))),
  );
  const isLost = ({ fromRef, toRef, relationKind }: PlaceRelation) =>
    !kept.has(keyOf(nameNow(fromRef), nameNow(toRef), relationKind));
  return stored.filter(isLost).length;
}

/** A placement that was handed back, and that nothing reaches, is the author's again. */
function solved(places: readonly PlannedPlace[], before: ReadonlyMap<string, MapPlace>): PlannedPlace[] {
  const points = new Map(solveCoordinates(places, listRelations()).map(({ point, why }) => [why.placeId, point]));
  const found = places.map((place): PlannedPlace => {
    const point = points.get(place.id);
    return point && !isPositioned(place) ? { ...place, ...point, positionSource: 'derived', uncertain: false } : place;
  });
  const restored = found.map((place) => {
    const row = before.get(place.id);
    if (isPositioned(place) || !row || !isPlacedByAuthor(row)) return place;
    return { ...place, lat: row.lat, lon: row.lon, positionSource: row.positionSource, uncertain: row.uncertain };
  });
  // What hangs on such a placement is solved from it, as it was before.
  return restored.some((place, at) => place !== found[at]) ? solved(restored, before) : found;
}

const DERIVED_FIELDS = ['name', 'description', 'lat', 'lon', 'positionSource', 'uncertain'] as const;

/** From an earlier answer. "Within" comes from the bible, and is read anew. */
const isHint = (relation: PlaceRelation): relation is PlaceRelation & RelationHint =>
  relation.relationKind !== 'within';

/**
 * Brings the map, as it is now, in step with what the bible asks for. To be run in one transaction. After a failure the
 * `hints` are not all there are: then those of earlier answers stay beside them.
 */
export function writeDerivation(
  { hints, isComplete }: { hints: readonly RelationHint[]; isComplete: boolean },
  scope: DeriveScope,
  collected: Seeds,
): MapDeriveSummary {
  const stored = {
    places: listPlaces(),
    parked: getMapLayout(),
    survivingNames: survivingNames(listMergeCanonicals('location')),
  };
  const plan = planPlaces(collected, stored, scope);
  removePlacePositions(plan.toUnpark);
  savePlacePositions(plan.toPark);
  for (const { id } of plan.pruned) deletePlace(id);

  const storedRelations = listRelations();
  const known = isComplete ? hints : [...hints, ...storedRelations.filter(isHint)];
  const relations = planRelations(collected, plan, storedRelations, known, stored.survivingNames);
  writeRelations(relations, storedRelations);

  const before = new Map(stored.places.map((row) => [row.id, row]));
  const places = solved(plan.places, before);
  for (const place of places) {
    const row = before.get(place.id);
    if (DERIVED_FIELDS.some((field) => row?.[field] !== place[field])) upsertPlace(place);
  }
  for (const [from, to] of plan.renamed) movePassages(from, to);
  for (const [gone, survivor] of plan.survivors) passPlaceOn(gone, survivor);
  return {
    placesUpserted: collected.seeds.size,
    relationsUpserted: [...collected.seeds.keys()].flatMap((name) => relations.get(name) ?? []).length,
    placesPruned: plan.pruned.length,
    prunedNames: plan.pruned.map(({ name }) => name),
    unresolved: places.filter((place) => isDerived(place) && !isPositioned(place)).length,
    lost: {
      relations: countLost(storedRelations, relations, (name) => stored.survivingNames.get(name) ?? name),
      positions: places.flatMap((place) => {
        const row = before.get(place.id);
        return row && isPositioned(row) && !isPositioned(place) ? place.name : [];
      }),
    },
  };
}
