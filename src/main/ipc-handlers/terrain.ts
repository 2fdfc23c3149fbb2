/*
 * Handles the import of map terrain, from choosing files to taking an import back. Loaded sources
 * stay in a session between requests, so preview, commit and take-back receive a frame and control
 * points from the page and fetch the layers themselves. Coordinates are checked before any of that
 * work starts. Proposing alignments is the paid step: it loads the provider code on demand and
 * needs the run to be authorised first.
 */
import { randomUUID } from 'node:crypto';
import { inListOrder } from '../../shared/common/collator';
import { DEFAULT_PROFILE } from '../../shared/map/terrain/geoJsonLayers';
import { type ControlPoint, RegistrationError } from '../../shared/map/terrain/terrainRegistration';
import type { Quantity } from '../../shared/types/app/task';
import type { TerrainImportSummary } from '../../shared/types/map/terrain';
import { requireFinite, requireName } from '../db/queries/common/writtenFields';
import { getFrame, listFrames, upsertFrame } from '../db/queries/map/mapFrames';
import { alignImportedNames } from '../services/map/terrain/paidAlignments';
import {
  commitTerrainImport,
  previewTerrainImport,
  previewTerrainTakeBack,
  seedFrameMembershipFromContainment,
  takeBackTerrainImport,
} from '../services/map/terrain/terrainImport';
import { clearSources, loadedSources, loadSources, setExcludedLayers } from '../services/map/terrain/terrainSession';
import { getHandlerContext, handle, handleSeriesWrite, pinToSeries } from './frame';
import { inShapes, runMapDoor } from './mapDoor';

/** What speaks to a provider brings its client along, which start-up shouldn't wait for. */
const paidParts = () =>
  Promise.all([
    import('../services/ai/runAuthorisation'),
    import('../services/lanes/ingestEngines'),
    import('./runDoors'),
  ]);

/** A list of towns brings no shapes. */
const outcomeOfImport = ({ featuresReplaced, placesCreated: count }: TerrainImportSummary): Quantity =>
  featuresReplaced === 0 && count > 0 ? { count, noun: count === 1 ? 'place' : 'places' } : inShapes(featuresReplaced);

/**
 * The first filter joins the extensions of the other three, so a mixed set of files can be picked
 * in one go. A new format has to be added there as well as in a filter of its own.
 */
const SOURCE_FILTERS = [
  { name: 'Map sources (SVG, GeoJSON, burgs CSV)', extensions: ['svg', 'geojson', 'json', 'csv'] },
  { name: 'SVG map', extensions: ['svg'] },
  { name: 'GeoJSON', extensions: ['geojson', 'json'] },
  { name: 'Burgs CSV', extensions: ['csv'] },
];

/**
 * Throws at the first coordinate that is not finite, since a single NaN or infinity would spread
 * through any arithmetic done with the points. It returns the same array, not a copy, so it can be
 * used inline; an empty list passes.
 */
function checked(points: ControlPoint[]): ControlPoint[] {
  for (const { importX, importY, frameX, frameY } of points) {
    for (const value of [importX, importY, frameX, frameY]) requireFinite(value, 'each coordinate of a control point');
  }
  return points;
}

/** Only a failure's sentence reaches the page, which knows refused control points by this name. */
function namingRefusal(failure: unknown): never {
  throw failure instanceof RegistrationError ? new Error(`${failure.name}: ${failure.message}`) : failure;
}

export function registerTerrainChannels(): void {
  handle('terrain:listFrames', () => listFrames().sort(inListOrder));
  // A latitude or longitude left out becomes null, meaning none was given. The checks compare with
  // null rather than testing for truth, because 0 is a real coordinate and must be checked and
  // kept too.
  handle('terrain:createFrame', ({ name, frameKind, rootLat = null, rootLon = null }) => {
    requireName(name, 'A frame needs a name.');
    if (rootLat !== null) requireFinite(rootLat, 'the latitude');
    if (rootLon !== null) requireFinite(rootLon, 'the longitude');
    // A fresh id means the upsert adds a frame instead of changing an existing one. The frame is
    // then read back, so the page gets the stored record.
    const id = randomUUID();
    upsertFrame({ id, name, frameKind, rootLat, rootLon });
    return getFrame(id);
  });
  handle('terrain:loadSources', async () => {
    const paths = await getHandlerContext().window.chooseFiles({ filters: SOURCE_FILTERS });
    // A dismissed dialog and an empty choice both give null, and the loader is not called.
    return paths?.length ? loadSources(paths) : null;
  });
  handle('terrain:clearSources', () => clearSources());
  handle('terrain:setExcludedLayers', (layers) => setExcludedLayers(layers));
  handle('terrain:preview', (frameId, controlPoints) => {
    const { layers, options } = loadedSources();
    const points = checked(controlPoints);
    return pinToSeries()(() => previewTerrainImport(frameId, layers, points, DEFAULT_PROFILE, options));
  });
  handle('terrain:proposeAlignments', async (names) => {
    // Pinned before the first await, so the series is settled when the request arrives and not
    // after the imports have loaded, when another one could be open.
    const pinned = pinToSeries();
    const [{ authoriseRun, spendFor }, { placeAlignerFor }, doors] = await paidParts();
    const asks = doors.windowAsks(getHandlerContext().window);
    // The callback gets the count of names from the aligner service, so the author is asked about
    // an exact amount, say 12 place names. When authorisation is refused it gives null in place of
    // an aligner.
    const proposals = await pinned(() =>
      alignImportedNames(names, async (count) => {
        const spend = spendFor('Propose alignments for imported place names', {
          amount: { count, basis: 'exact', noun: 'place name' },
        });
        const authorisation = await authoriseRun({ ...doors.authorisationInput(), spend }, asks);
        return authorisation.ok ? placeAlignerFor(authorisation.provider) : null;
      }),
    );
    // A null or undefined result is turned into an explicit cancellation; an empty list of
    // proposals would still be passed on as a result.
    return proposals ?? { cancelled: true };
  });
  handle('terrain:commit', (frameId, controlPoints, alignments) => {
    const { layers, options } = loadedSources();
    const points = checked(controlPoints);
    // The outcome reported for the import depends on what it changed: no shapes and 12 places
    // gives `12` with `places`, while 3 shapes and 12 places is counted by its 3 shapes. The catch
    // covers the door's own failures; errors from the two lines above it are thrown as they are.
    return runMapDoor(
      'Terrain import',
      'map',
      () => commitTerrainImport(frameId, layers, points, DEFAULT_PROFILE, { ...options, alignments }),
      outcomeOfImport,
      '',
    ).catch(namingRefusal);
  });
  // Takes the same arguments and options as the take-back itself, so the preview describes that
  // operation when the page sends the same values to both.
  handle('terrain:previewTakeBack', (frameId, controlPoints, alignments) => {
    const { layers, options } = loadedSources();
    const points = checked(controlPoints);
    return pinToSeries()(() =>
      previewTerrainTakeBack(frameId, layers, points, DEFAULT_PROFILE, { ...options, alignments }),
    );
  });
  handleSeriesWrite('terrain:takeBack', (frameId, controlPoints, alignments) => {
    const { layers, options } = loadedSources();
    // `alignments` is written after the spread, so the list sent by the page wins over one in the
    // loaded options.
    return takeBackTerrainImport(frameId, layers, checked(controlPoints), DEFAULT_PROFILE, { ...options, alignments });
  });
  handle('terrain:seedContainment', (frameId) => seedFrameMembershipFromContainment(frameId));
}
