import type { Steps } from '../../../../../shared/common/steps';
import { DEFAULT_PROFILE } from '../../../../../shared/map/terrain/geoJsonLayers';
import type { ImportOptions } from '../../../../../shared/map/terrain/importInputs';
import type { RegisteredPlace } from '../../../../../shared/map/terrain/importRegistration';
import type { ControlPoint } from '../../../../../shared/map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../../../../../shared/types/ai/lanes';
import type { MapPlace } from '../../../../../shared/types/map/map';
import type { GeoJsonLayerInput, TerrainTakenBack } from '../../../../../shared/types/map/terrain';
import {
  countTerrainFeatures,
  type FeatureSelection,
  isImportOwned,
  listPlacesInFrame,
  listPlacesTakenOff,
  listUnusedImports,
  nestingPlaceIds,
  otherFramesTest,
  replaceTerrainFeaturesBySource,
  takePlacesOffFrame,
} from '../../../../db/queries/map/mapFrames';
import { clearPlacePosition, deletePlaces, getPlace, upsertPlace } from '../../../../db/queries/map/mapPlaces';
import { withLocationSearchBehind } from '../../../../db/queries/map/placeSearchIndex';
import { planThenWrite, readInSlices } from '../../../tasks/readInSlices';
import { followOnGlobe, listRegisteredFrom } from '../../frames/frameGlobeRegistration';
import { takingShipsAlong } from '../../movement/vesselMovement';
import { catchUpLocationSearch } from '../../places/locationSearch';
import { registerSources } from './commit';
import { planImportedPlaces } from './planImportedPlaces';
import { IMPORT_FEATURE_SOURCE, idPrefixesOf } from './replacement';
import { requireFrame } from './requireFrame';

interface TakeBackPlan {
  brought: FeatureSelection;
  /** From the frame. */
  toTakeOff: string[];
  toDelete: MapPlace[];
  summary: TerrainTakenBack;
}

/** Nothing here writes. */
function* planTakeBack(
  frameId: string,
  idPrefixes: readonly string[],
  candidates: readonly RegisteredPlace[],
  alignments: readonly AlignmentProposal[],
): Steps<TakeBackPlan> {
  requireFrame('takeBackTerrainImport', frameId);
  const brought = { kinds: [], idPrefixes };
  const { ids, positions } = yield* planImportedPlaces(frameId, candidates, undefined, alignments);
  const members = listPlacesInFrame(frameId);
  const withMaps = nestingPlaceIds(frameId, members);
  const isOfOthers = otherFramesTest(frameId);
  const names = new Set(members.map(({ name }) => name));
  // A name that was aligned to another place is on this frame only as a spot, once the alignment is forgotten.
  const alignedSpots = new Set(candidates.flatMap(({ name, at }) => (names.has(name) ? [] : at.join())));
  // The story's own places and those of other maps were only put here. One at another point was moved since.
  const guests = members.filter((place) => {
    const spot = `${place.frameX},${place.frameY}`;
    const isAligned = !ids.has(place.id) && place.framePositionSource === null && alignedSpots.has(spot);
    const isOwn = isImportOwned(place) && !isOfOthers(place);
    return !isOwn && !withMaps.has(place.id) && (isAligned || positions.get(place.id)?.join() === spot);
  });
  const unusedImports = yield* listUnusedImports(frameId, ({ id }) => ids.has(id), listPlacesTakenOff(frameId));
  const takenIds = new Set([...guests, ...unusedImports].map(({ id }) => id));
  const summary: TerrainTakenBack = {
    features: countTerrainFeatures(frameId, IMPORT_FEATURE_SOURCE, brought),
    places: takenIds.size,
    kept: members.filter(({ id }) => ids.has(id) && !takenIds.has(id)).map(({ name }) => name),
  };
  return { brought, toTakeOff: [...takenIds], toDelete: unusedImports.filter((place) => !isOfOthers(place)), summary };
}

/** Reads the loaded files, and answers how to work out from the series of that moment what would be taken back. */
async function takeBackPlanner(
  frameId: string,
  layers: readonly GeoJsonLayerInput[],
  controlPoints: readonly ControlPoint[],
  profile = DEFAULT_PROFILE,
  opts: ImportOptions & { alignments?: readonly AlignmentProposal[] } = {},
) {
  const { places } = await registerSources(layers, controlPoints, profile, opts);
  return () => planTakeBack(frameId, idPrefixesOf(frameId, layers, opts), places, opts.alignments ?? []);
}

/** What `takeBackTerrainImport` would take, and leave. It waits: the caller pins it. */
export async function previewTerrainTakeBack(
  ...request: Parameters<typeof takeBackPlanner>
): Promise<TerrainTakenBack> {
  const plan = await takeBackPlanner(...request);
  return (await readInSlices(plan)).summary;
}

/**
 * Takes off a frame what an import of these files has brought there. What the author has placed stays, and so does an
 * imported place that the story uses. It waits: the caller pins it.
 */
export async function takeBackTerrainImport(...request: Parameters<typeof takeBackPlanner>): Promise<TerrainTakenBack> {
  const [frameId] = request;
  const plan = await takeBackPlanner(...request);
  const write = ({ brought, toTakeOff, toDelete, summary }: TakeBackPlan): TerrainTakenBack => {
    replaceTerrainFeaturesBySource(frameId, IMPORT_FEATURE_SOURCE, [], brought);
    const registered = listRegisteredFrom(frameId);
    const follow = followOnGlobe(frameId);
    takePlacesOffFrame(frameId, toTakeOff);
    follow();
    deletePlaces(toDelete.map(({ id }) => id));
    // The map had put it on the globe as well, and does so anew when it is imported there again.
    for (const place of toTakeOff.flatMap((id) => (registered.has(id) ? (getPlace(id) ?? []) : []))) {
      if (place.frames.length > 0) continue;
      clearPlacePosition(place.id);
      upsertPlace({ ...place, lat: null, lon: null, uncertain: false, positionSource: 'imported' });
    }
    return summary;
  };
  const summary = await planThenWrite(plan, (planned) =>
    withLocationSearchBehind(() => takingShipsAlong(() => write(planned))),
  );
  await catchUpLocationSearch();
  return summary;
}
