import { DEFAULT_PROFILE } from '../../../../../shared/map/terrain/geoJsonLayers';
import type { ImportOptions } from '../../../../../shared/map/terrain/importInputs';
import type { RegisteredPlace } from '../../../../../shared/map/terrain/importRegistration';
import type { ControlPoint } from '../../../../../shared/map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../../../../../shared/types/ai/lanes';
import type { GeoJsonLayerInput, TerrainTakenBack } from '../../../../../shared/types/map/terrain';
import {
  countTerrainFeatures,
  isImportOwned,
  listPlacesInFrame,
  listPlacesTakenOff,
  listUnusedImports,
  nestingPlaceIds,
  otherFramesTest,
  replaceTerrainFeaturesBySource,
  takePlacesOffFrame,
} from '../../../../db/queries/map/mapFrames';
import { deletePlaces } from '../../../../db/queries/map/mapPlaces';
import { withLocationSearchBehind } from '../../../../db/queries/map/placeSearchIndex';
import { catchUpLocationSearch } from '../../places/locationSearch';
import { registerSources } from './commit';
import { planImportedPlaces } from './planImportedPlaces';
import { IMPORT_FEATURE_SOURCE, idPrefixesOf } from './replacement';
import { requireFrame } from './requireFrame';

/** To be run in one transaction. */
function takeOff(
  frameId: string,
  idPrefixes: readonly string[],
  offered: readonly RegisteredPlace[],
  alignments: readonly AlignmentProposal[],
): TerrainTakenBack {
  requireFrame('takeBackTerrainImport', frameId);
  const brought = { kinds: [], idPrefixes };
  const features = countTerrainFeatures(frameId, IMPORT_FEATURE_SOURCE, brought);
  replaceTerrainFeaturesBySource(frameId, IMPORT_FEATURE_SOURCE, [], brought);

  const { ids, positions } = planImportedPlaces(frameId, offered, undefined, alignments);
  const members = listPlacesInFrame(frameId);
  const withMaps = nestingPlaceIds(frameId, members);
  const isOfOthers = otherFramesTest(frameId);
  // The story's own places and those of other maps were only put here. One at another point was moved since.
  const linked = members.filter((place) => {
    const [x, y] = positions.get(place.id) ?? [];
    const isOwn = isImportOwned(place) && !isOfOthers(place);
    return !isOwn && !withMaps.has(place.id) && x !== undefined && x === place.frameX && y === place.frameY;
  });
  const made = listUnusedImports(frameId, listPlacesTakenOff(frameId)).filter(({ id }) => ids.has(id));
  const gone = new Set([...linked, ...made].map(({ id }) => id));
  takePlacesOffFrame(frameId, [...gone]);
  deletePlaces(made.filter((place) => !isOfOthers(place)).map(({ id }) => id));
  return {
    features,
    places: gone.size,
    kept: members.filter(({ id }) => ids.has(id) && !gone.has(id)).map(({ name }) => name),
  };
}

/**
 * Takes off a frame what an import of these files has brought there. What the author has placed stays, and so does an
 * imported place that the story uses. It waits: the caller pins it.
 */
export async function takeBackTerrainImport(
  frameId: string,
  layers: readonly GeoJsonLayerInput[],
  controlPoints: readonly ControlPoint[],
  profile = DEFAULT_PROFILE,
  opts: ImportOptions & { alignments?: readonly AlignmentProposal[] } = {},
): Promise<TerrainTakenBack> {
  const { places } = await registerSources(layers, controlPoints, profile, opts);
  const idPrefixes = idPrefixesOf(frameId, layers, opts);
  const taken = withLocationSearchBehind(() => takeOff(frameId, idPrefixes, places, opts.alignments ?? []));
  await catchUpLocationSearch();
  return taken;
}
