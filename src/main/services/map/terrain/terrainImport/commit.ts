import { DEFAULT_PROFILE } from '../../../../../shared/map/terrain/geoJsonLayers';
import { collectImportInputs, type ImportOptions } from '../../../../../shared/map/terrain/importInputs';
import {
  type RegisteredImport,
  registerImport,
  solveImportRegistration,
} from '../../../../../shared/map/terrain/importRegistration';
import type { ControlPoint } from '../../../../../shared/map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../../../../../shared/types/ai/lanes';
import type { GeoJsonLayerInput, ImportFeature, TerrainImportSummary } from '../../../../../shared/types/map/terrain';
import {
  type GivenFeature,
  otherFramesTest,
  putPlacesOnFrame,
  replaceTerrainFeaturesBySource,
  takePlacesOffFrame,
} from '../../../../db/queries/map/mapFrames';
import { deletePlaces, upsertPlace } from '../../../../db/queries/map/mapPlaces';
import { withLocationSearchBehind } from '../../../../db/queries/map/placeSearchIndex';
import { finishInSlices, forEachInSlices } from '../../../tasks/inSlices';
import { planThenWrite } from '../../../tasks/readInSlices';
import { followOnGlobe } from '../../frames/frameGlobeRegistration';
import { takingShipsAlong } from '../../movement/vesselMovement';
import { catchUpLocationSearch } from '../../places/locationSearch';
import { type PlacePlan, planImportedPlaces } from './planImportedPlaces';
import { IMPORT_FEATURE_SOURCE, importFeatureId, type Replacement, replacementOf } from './replacement';
import { requireFrame } from './requireFrame';

async function featuresToStore(frameId: string, features: readonly ImportFeature[]): Promise<GivenFeature[]> {
  const rows: GivenFeature[] = [];
  await forEachInSlices(features, ({ sourceId, coordinates, ...feature }) => {
    const id = importFeatureId(frameId, sourceId);
    rows.push({ ...feature, id, source: IMPORT_FEATURE_SOURCE, coordinates: JSON.stringify(coordinates) });
  });
  return rows;
}

/** To be run in one transaction. */
function writeImport(
  frameId: string,
  features: readonly GivenFeature[],
  scope: Replacement | undefined,
  { toWrite, positions, toRemove, summary }: PlacePlan,
) {
  replaceTerrainFeaturesBySource(frameId, IMPORT_FEATURE_SOURCE, features, scope?.features);
  for (const place of toWrite) upsertPlace(place);
  const follow = followOnGlobe(frameId);
  putPlacesOnFrame(frameId, positions);
  takePlacesOffFrame(
    frameId,
    toRemove.map(({ id }) => id),
  );
  summary.warnings.push(...follow());
  const isOfOthers = otherFramesTest(frameId);
  deletePlaces(toRemove.filter((place) => !isOfOthers(place)).map(({ id }) => id));
  return summary;
}

/** What the files offer, in the frame's coordinates. */
export async function registerSources(
  layers: readonly GeoJsonLayerInput[],
  controlPoints: readonly ControlPoint[],
  profile: string,
  opts: ImportOptions,
): Promise<RegisteredImport> {
  const registration = solveImportRegistration(controlPoints);
  const inputs = await finishInSlices(collectImportInputs(layers, profile, opts));
  const registered = await finishInSlices(registerImport(registration, inputs));
  return { ...registered, warnings: [...inputs.warnings, ...registered.warnings] };
}

/** Replaces what earlier imports brought of the same onto the frame, wholly or not at all. It waits: the caller pins it. */
export async function commitTerrainImport(
  frameId: string,
  layers: readonly GeoJsonLayerInput[],
  controlPoints: readonly ControlPoint[],
  profile = DEFAULT_PROFILE,
  opts: ImportOptions & { alignments?: readonly AlignmentProposal[] } = {},
): Promise<TerrainImportSummary> {
  requireFrame('commitTerrainImport', frameId);
  const registered = await registerSources(layers, controlPoints, profile, opts);
  const { warnings } = registered;
  // A broken file must not count as a new version of the map in which everything is gone.
  if (warnings.length > 0 && registered.features.length + registered.places.length === 0) {
    throw new Error(`Nothing in the loaded sources could be imported, so the map is as it was: ${warnings[0]}`);
  }
  const features = await featuresToStore(frameId, registered.features);
  const scope = replacementOf(frameId, registered, layers, opts);
  const plan = () => {
    // The author may have deleted it while the sources were read.
    requireFrame('commitTerrainImport', frameId);
    return planImportedPlaces(frameId, registered.places, scope?.placeKinds, opts.alignments ?? []);
  };
  const summary = await planThenWrite(plan, (planned) =>
    withLocationSearchBehind(() => takingShipsAlong(() => writeImport(frameId, features, scope, planned))),
  );
  await catchUpLocationSearch();
  return {
    ...summary,
    featuresReplaced: features.length,
    warnings: [...warnings, ...summary.warnings],
  };
}
