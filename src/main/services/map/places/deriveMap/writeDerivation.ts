import { groupBy } from '../../../../../shared/common/groupBy';
import type { Steps } from '../../../../../shared/common/steps';
import { survivingNames } from '../../../../../shared/identity/survivingNames';
import { isAfloat } from '../../../../../shared/map/movement/vesselPositions';
import { solveCoordinates } from '../../../../../shared/map/places/coordinateSolver';
import { isPlacedByAuthor, isPositioned } from '../../../../../shared/map/places/placePositions';
import type { MapPlace, PlaceRelation } from '../../../../../shared/types/map/map';
import type { DeriveScope, MapDeriveSummary } from '../../../../../shared/types/map/places';
import { listMergeCanonicals } from '../../../../db/queries/map/containmentEdges';
import { getMapLayout, removePlacePositions, savePlacePositions } from '../../../../db/queries/map/mapLayout';
import {
  deletePlaces,
  listPlaces,
  listRelations,
  setStatedRelations,
  upsertPlace,
} from '../../../../db/queries/map/mapPlaces';
import {
  awaitPlaceUnder,
  listAwaitedPlaceIds,
  movePassages,
  passPlaceOn,
  returnPassedOn,
} from '../../../../db/queries/map/placeMoves';
import type { RelationHint } from '../../../lanes/mapRelationExtractor';
import { openVesselLens } from '../../movement/vesselMovement';
import { collectSeedPlaces } from '../seedPlaces';
import { isDerived, returnIdOf } from './placeIds';
import { type PlacePlan, type PlannedPlace, planPlaces } from './planPlaces';
import { planRelations, type StatedRelation } from './planRelations';

/** Only what differs is written: most of a long series' map is as it was. */

const textOf = (list: readonly StatedRelation[] = []): string =>
  list
    .map(({ toRef, relationKind, bearing, distanceLabel }) =>
      JSON.stringify([toRef, relationKind, bearing, distanceLabel]),
    )
    .join();

/** What is stated otherwise than before, by the place that it is stated from. */
function changedRelations(
  relations: ReadonlyMap<string, StatedRelation[]>,
  storedRelations: readonly PlaceRelation[],
): Map<string, StatedRelation[]> {
  const relationsBefore = groupBy(storedRelations, ({ fromRef }) => fromRef);
  const names = [...new Set([...relations.keys(), ...relationsBefore.keys()])];
  const changedNames = names.filter((name) => textOf(relations.get(name)) !== textOf(relationsBefore.get(name)));
  return new Map(changedNames.map((name) => [name, relations.get(name) ?? []]));
}

/** A place may have got another name since. */
function countLost(
  storedRelations: readonly PlaceRelation[],
  relations: ReadonlyMap<string, StatedRelation[]>,
  nameNow: (name: string) => string,
): number {
  const keyOf = (from: string, to: string, kind: string) => JSON.stringify([from, to, kind]);
  const keysAfter = new Set(
    [...relations].flatMap(([from, list]) => list.map(({ toRef, relationKind }) => keyOf(from, toRef, relationKind))),
  );
  const isLost = ({ fromRef, toRef, relationKind }: PlaceRelation) =>
    !keysAfter.has(keyOf(nameNow(fromRef), nameNow(toRef), relationKind));
  return storedRelations.filter(isLost).length;
}

/** A placement that was handed back, and that nothing reaches, is the author's again. */
function* solved(
  places: readonly PlannedPlace[],
  relations: readonly StatedRelation[],
  rows: ReadonlyMap<string, MapPlace>,
  afloat: ReadonlySet<string>,
): Steps<PlannedPlace[]> {
  const solutions = new Map(solveCoordinates(places, relations).map((solution) => [solution.why.placeId, solution]));
  yield;
  const placed = places.map((place): PlannedPlace => {
    const { point, why } = solutions.get(place.id) ?? {};
    if (!point || isPositioned(place)) return place;
    const row = rows.get(place.id);
    // What is aboard a ship goes along with its port. If it moved that in turn, both would wander with each derivation.
    const { lat, lon } = afloat.has(why?.anchorName ?? '') && row && isPositioned(row) ? row : point;
    return { ...place, lat, lon, positionSource: 'derived', uncertain: false };
  });
  const restored = placed.map((place) => {
    const row = rows.get(place.id);
    if (isPositioned(place) || !row || !isPlacedByAuthor(row)) return place;
    return { ...place, lat: row.lat, lon: row.lon, positionSource: row.positionSource, uncertain: row.uncertain };
  });
  // What hangs on such a placement is solved from it, as it was before.
  return restored.some((place, at) => place !== placed[at]) ? yield* solved(restored, relations, rows, afloat) : placed;
}

const DERIVED_FIELDS = ['name', 'description', 'lat', 'lon', 'positionSource', 'uncertain'] as const;

/** From an earlier answer. "Within" comes from the bible, and is read anew. */
const isHint = (relation: PlaceRelation): relation is PlaceRelation & RelationHint =>
  relation.relationKind !== 'within';

interface Derivation {
  plan: PlacePlan;
  relations: Map<string, StatedRelation[]>;
  places: PlannedPlace[];
  summary: MapDeriveSummary;
}

/**
 * Works out how the map, as it is now, comes in step with what the bible asks for. After a failure the `hints` are not all
 * there are: then those of earlier answers stay beside them.
 */
export function* planDerivation(
  { hints, isComplete }: { hints: readonly RelationHint[]; isComplete: boolean },
  scope: DeriveScope,
): Steps<Derivation> {
  const collected = collectSeedPlaces();
  yield;
  const mapNow = {
    places: listPlaces(),
    parked: getMapLayout(),
    awaited: listAwaitedPlaceIds(),
    survivingNames: survivingNames(listMergeCanonicals('location')),
  };
  yield;
  const plan = planPlaces(collected, mapNow, scope);
  yield;
  const storedRelations = listRelations();
  const allHints = isComplete ? hints : [...hints, ...storedRelations.filter(isHint)];
  yield;
  const relationsAfter = planRelations(collected, plan, storedRelations, allHints, mapNow.survivingNames);
  yield;
  const relations = changedRelations(relationsAfter, storedRelations);
  // In the order in which they will be stored: of equally short chains the solver takes the first.
  const list = [...storedRelations.filter(({ fromRef }) => !relations.has(fromRef)), ...[...relations.values()].flat()];
  yield;
  const rows = new Map(mapNow.places.map((row) => [row.id, row]));
  const lens = openVesselLens();
  const afloat = new Set(plan.places.filter(({ id }) => isAfloat(lens, id)).map(({ name }) => name));
  // A place that is parted from another doesn't hold on to where that was put.
  const unpartedRows = new Map([...rows].filter(([id]) => !plan.parted.has(id)));
  const places = yield* solved(plan.places, list, unpartedRows, afloat);
  const differs = (place: PlannedPlace): boolean =>
    DERIVED_FIELDS.some((field) => rows.get(place.id)?.[field] !== place[field]);
  const changedPlaces = places.filter(differs);
  yield;
  const lostRelations = countLost(storedRelations, relationsAfter, (name) => mapNow.survivingNames.get(name) ?? name);
  yield;
  const summary = {
    placesUpserted: collected.seeds.size,
    relationsUpserted: [...collected.seeds.keys()].flatMap((name) => relationsAfter.get(name) ?? []).length,
    placesPruned: plan.pruned.length,
    prunedNames: plan.pruned.map(({ name }) => name),
    unresolved: places.filter((place) => isDerived(place) && !isPositioned(place)).length,
    lost: {
      relations: lostRelations,
      positions: places.flatMap((place) => {
        const row = unpartedRows.get(place.id);
        return row && isPositioned(row) && !isPositioned(place) ? place.name : [];
      }),
    },
  };
  return { plan, relations, places: changedPlaces, summary };
}

/** To be run in one transaction. */
export function writeDerivation({ plan, relations, places, summary }: Derivation): MapDeriveSummary {
  removePlacePositions(plan.toUnpark);
  savePlacePositions(plan.toPark);
  deletePlaces(
    plan.pruned.map(({ id }) => id),
    { mayReturn: true },
  );
  if (relations.size > 0) setStatedRelations(relations);
  for (const place of places) upsertPlace(place);
  for (const [from, to] of plan.renamed) movePassages(from, to);
  returnPassedOn();
  for (const [prunedPlace, survivor] of plan.survivors) passPlaceOn(prunedPlace, survivor, returnIdOf(prunedPlace));
  for (const prunedPlace of plan.pruned) awaitPlaceUnder(returnIdOf(prunedPlace), prunedPlace.id);
  return summary;
}
