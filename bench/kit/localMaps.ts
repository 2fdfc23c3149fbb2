import { assignPlaceToFrame, setTerrainFeatures, upsertFrame } from '../../src/main/db/queries/map/mapFrames';
import { listPlaces } from '../../src/main/db/queries/map/mapPlaces';

export const MAPS = 30;
const PLACES_A_MAP = 50;
const POINTS_OF_COAST = 5_000;

/** One region with towns inside it. Half of the places are on one of them, and each has a long coast. */
export function addLocalMaps(): void {
  const places = listPlaces();
  const coordinates = Array.from({ length: POINTS_OF_COAST }, (_, at) => [at / 5, 500 + 500 * Math.sin(at)]);
  for (let map = 0; map < MAPS; map += 1) {
    const id = `map-${map}`;
    const inRegion = map > 0 && { frameKind: 'town', parentFrameId: 'map-0', anchorTx: map * 30 };
    upsertFrame({ id, name: `Map ${map}`, frameKind: 'region', anchorScale: 0.01, ...inRegion });
    setTerrainFeatures(id, [{ featureKind: 'coastline', geometryType: 'LineString', coordinates }]);
    for (const [at, place] of places.slice(map * PLACES_A_MAP, (map + 1) * PLACES_A_MAP).entries()) {
      assignPlaceToFrame(place.id, id, at * 20, (at * 370) % 1000);
    }
  }
}
