import { inGroupsOf } from '../../../../../shared/common/inGroupsOf';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import type { BasemapSummary } from '../../../../../shared/types/map/frames';
import type { FeatureKind, Point } from '../../../../../shared/types/map/map';
import { inTransaction } from '../../../../db/database';
import {
  assignPlaceToFrame,
  getFrame,
  replaceTerrainFeaturesBySource,
  upsertFrame,
} from '../../../../db/queries/map/mapFrames';
import { getPlace, listPlaces } from '../../../../db/queries/map/mapPlaces';
import { forEachInSlices } from '../../../tasks/inSlices';
import { mainlandCentroid, measure, type Outline, polygonsOf } from './catalogue';

interface BasemapInput {
  feature: Outline;
  frameId: string;
  source: string;
  featureKind: FeatureKind;
  /** Stamped on every polygon. */
  properties: Record<string, unknown>;
  /** Whether a place there is put on the frame. */
  holds(point: Point): boolean;
}

const PLACES_IN_ONE_COMMIT = 25;

function writeOutline({ feature, frameId, source, featureKind, properties }: BasemapInput): void {
  const { name } = feature.properties;
  const [rootLon, rootLat] = mainlandCentroid(feature);
  const terrain = polygonsOf(feature).map(({ type, coordinates }, polygonIndex) => ({
    id: `${frameId}:poly:${polygonIndex}`,
    featureKind,
    geometryType: type,
    coordinates,
    name,
    source,
    properties: { ...properties, polygonIndex },
  }));
  inTransaction(() => {
    upsertFrame({ id: frameId, name, frameKind: 'region', rootLat, rootLon });
    replaceTerrainFeaturesBySource(frameId, source, terrain);
  });
}

async function adoptPlaces({ frameId, holds }: BasemapInput) {
  const counts = { adopted: 0, notAdopted: 0, alsoOnAnotherFrame: 0, refusedAboard: 0 };

  function adopt(placeId: string): void {
    // Read again: the author may have moved it since the list was made.
    const place = getPlace(placeId);
    if (!place || !isPositioned(place)) return;
    if (!holds([place.lon, place.lat])) counts.notAdopted += 1;
    else if (!assignPlaceToFrame(placeId, frameId, place.lon, place.lat)) counts.refusedAboard += 1;
    else {
      counts.adopted += 1;
      if (place.frames.some((ref) => ref.frameId !== frameId)) counts.alsoOnAnotherFrame += 1;
    }
  }

  const placeIds = listPlaces().map(({ id }) => id);
  await forEachInSlices(inGroupsOf(placeIds, PLACES_IN_ONE_COMMIT), (group) =>
    inTransaction(() => group.forEach(adopt)),
  );
  return counts;
}

/** Makes or refreshes a root frame whose coordinates are the globe's, and puts on it every place that it holds. */
export async function createBasemapFrame(input: BasemapInput): Promise<BasemapSummary> {
  const { feature, frameId } = input;
  const reused = getFrame(frameId) !== null;
  writeOutline(input);
  const { polygonCount: polygons, vertexCount: vertices } = measure(feature);
  return { frameId, name: feature.properties.name, polygons, vertices, reused, ...(await adoptPlaces(input)) };
}
