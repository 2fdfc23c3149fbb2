import { asList } from '../../../../shared/common/unknownValues';
import { COUNTRY_BASEMAP_SOURCE } from '../../../../shared/map/frames/basemapSources';
import type { FrameAssembly } from '../../../../shared/types/map/frames';
import type { TerrainFeature } from '../../../../shared/types/map/map';
import { keptUntilWritten } from '../../../db/keptUntilWritten';
import {
  getFrame,
  listChildFrames,
  listPlacesInFrame,
  listTerrainFeatures,
  parentChainOf,
} from '../../../db/queries/map/mapFrames';

/** Whether there is nothing to draw. A polygon isn't judged beyond being empty. */
function isDegenerate({ geometryType, coordinates }: TerrainFeature): boolean {
  if (coordinates.length === 0) return true;
  const [x, y] = asList(coordinates[0]);
  return geometryType === 'LineString' && coordinates.map(asList).every((point) => point[0] === x && point[1] === y);
}

/** After a write the page asks for the map and for its audit, and both need the terrain. Nobody may change it. */
const terrainByFrame = keptUntilWritten(() => new Map<string, TerrainFeature[]>());

/** Whoever has read the places of the frame may hand them over. */
export function assembleFrame(frameId: string, places = listPlacesInFrame(frameId)): FrameAssembly {
  const frame = getFrame(frameId);
  if (!frame) throw new Error(`assembleFrame: no frame with id "${frameId}"`);
  const terrain = terrainByFrame();
  const terrainFeatures = terrain.get(frameId) ?? listTerrainFeatures(frameId);
  terrain.set(frameId, terrainFeatures);
  return {
    frame,
    parentChain: parentChainOf(frameId),
    places,
    terrainFeatures,
    children: listChildFrames(frameId),
    audit: {
      framelessPlacesInFrame: places.filter(({ frameX, frameY }) => frameX === null || frameY === null).length,
      degenerateFeatures: terrainFeatures.filter(isDegenerate).length,
      parentUnresolved: frame.parentFrameId !== null && !getFrame(frame.parentFrameId),
    },
    // Only a country's map is projected. That of a sea is drawn flat, though `isGeographicFrame` counts it.
    coordinateSpace: terrainFeatures.some(({ source }) => source === COUNTRY_BASEMAP_SOURCE) ? 'geographic' : 'local',
  };
}
