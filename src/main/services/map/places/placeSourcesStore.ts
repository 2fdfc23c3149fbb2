import { existsSync } from 'node:fs';
import { isDeepStrictEqual as same } from 'node:util';
import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { createSerialQueue } from '../../../../shared/common/serialQueue';
import { messageOf } from '../../../../shared/common/unknownValues';
import { solveCoordinates } from '../../../../shared/map/places/coordinateSolver';
import { explainSentence } from '../../../../shared/map/places/placeSources';
import type { PositionExplanation } from '../../../../shared/types/map/places';
import { currentDatabasePath, hasSeries, inTransaction, isIsolatable, runInSeriesContext } from '../../../db/database';
import { listPlaces, listRelations } from '../../../db/queries/map/mapPlaces';
import {
  deletePlaceSources,
  listPlaceSources,
  type PlaceSource,
  upsertPlaceSource,
} from '../../../db/queries/map/placeSourceRows';
import { letOthersWork } from '../../tasks/inSlices';

/** Solves the map afresh and writes nothing. A coordinate of the solver's own explains no other. */
export function explainPositions(): PositionExplanation[] {
  const places = listPlaces().map((place) =>
    place.positionSource === 'derived' ? { ...place, lat: null, lon: null } : place,
  );
  return solveCoordinates(places, listRelations()).map(({ why }) => why);
}

const sourceOf = (why: PositionExplanation): PlaceSource => ({
  placeName: why.name,
  sentence: explainSentence(why),
  anchorName: why.anchorName ?? '',
  hops: why.hops,
  kind: why.kind,
});

/** Each row that changes renews its place in the search index, which takes a while for thousands. */
const ROWS_AT_ONCE = 150;

/** A long refresh would otherwise write its older account over that of a later one. */
const afterOtherRefreshes = createSerialQueue();

async function refresh(): Promise<{ computed: number; written: number; removed: number }> {
  const series = currentDatabasePath();
  async function pause(): Promise<void> {
    await letOthersWork();
    if (currentDatabasePath() !== series) throw new Error('Another series was opened meanwhile.');
  }
  await pause();
  // Whatever is written to the map from here on asks for a refresh of its own.
  const sourcesNow = explainPositions().map(sourceOf);
  await pause();
  const storedSources = new Map(listPlaceSources().map((source) => [source.placeName, source]));
  const changedSources = sourcesNow.filter((source) => !same(source, storedSources.get(source.placeName)));
  for (const { placeName } of sourcesNow) storedSources.delete(placeName);
  if (storedSources.size > 0) deletePlaceSources([...storedSources.keys()]);
  for (const sources of inGroupsOf(changedSources, ROWS_AT_ONCE)) {
    await pause();
    inTransaction(() => sources.forEach(upsertPlaceSource));
  }
  return { computed: sourcesNow.length, written: changedSources.length, removed: storedSources.size };
}

/** Brings `place_sources` in step with the map. Rows that are right stay untouched. */
export const refreshPlaceSources = () => afterOtherRefreshes(refresh);

/** The series that wait for a refresh, by their paths. */
const waitingSeries = new Set<string>();

/** Asks for one refresh after all writes of this turn. */
export function schedulePlaceSourcesRefresh(): void {
  const series = currentDatabasePath();
  if (waitingSeries.has(series)) return;
  waitingSeries.add(series);
  setImmediate(() => {
    afterOtherRefreshes(async () => {
      waitingSeries.delete(series);
      // On a connection of its own: that of a pinned write is closed by now.
      if (isIsolatable(series) ? existsSync(series) : hasSeries()) await runInSeriesContext(series, refresh);
    }).catch((failure) => console.error(`place_sources refresh failed — ${messageOf(failure)}`));
  });
}
