/*
 * Answers the page's requests about maps: the tree of frames and the places on them, ready-made
 * basemaps, and the gazetteer of place names. Coordinates are checked here before they go on to
 * the queries and services. Changes to a frame's kind, registration, anchor or existence run
 * inside takingShipsAlong, while their previews are called directly. Basemaps are built through
 * runMapDoor, which receives the work as a function and the wording of its result as another.
 */
import { randomUUID } from 'node:crypto';
import { inListOrder } from '../../shared/common/collator';
import { resolvableName } from '../../shared/map/places/decoratedNames';
import { requireFinite, requireName } from '../db/queries/common/writtenFields';
import { deleteAttributedSource, listAttributedSources } from '../db/queries/map/attributedSources';
import { countAllGazetteerEntries, lookupGazetteerName } from '../db/queries/map/gazetteer';
import * as frames from '../db/queries/map/mapFrames';
import * as childAnchor from '../services/map/frames/childFrameAnchor';
import * as registration from '../services/map/frames/frameGlobeRegistration';
import { assembleFrame } from '../services/map/frames/frameGraph';
import * as placing from '../services/map/frames/placeOnFrame';
import { importGazetteerList } from '../services/map/gazetteer/gazetteerImport';
import { takingShipsAlong } from '../services/map/movement/vesselMovement';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';
import { inShapes, runMapDoor } from './mapDoor';

/** Each brings its outlines along, which start-up shouldn't wait for. */
const countryBasemap = () => import('../services/map/frames/basemaps/countryBasemap');
const marineBasemap = () => import('../services/map/frames/basemaps/marineBasemap');

const PLACE_LIST_FILTERS = [
  { name: 'Place lists', extensions: ['geojson', 'json', 'csv'] },
  { name: 'All files', extensions: ['*'] },
];

/**
 * The channel types can't vouch for a number that the page has sent, so positions, latitudes and
 * longitudes pass through here on their way in.
 */
const coordinate = (given: unknown): number => requireFinite(given, 'a coordinate');
/**
 * Words the outcome of a basemap build from its polygon count; both basemap channels hand it to
 * runMapDoor.
 */
const polygonsWritten = ({ polygons }: { polygons: number }) => inShapes(polygons);

function registerLocalMaps(): void {
  handle('frame:list', () => frames.listFrames().sort(inListOrder));
  handle('frame:assemble', (frameId) => assembleFrame(frameId));
  // The id is made here, so the page can't pick one that is taken. The name is checked first, then
  // both anchors, and the frame is created only after that.
  handle('frame:createChild', ({ parentFrameId, name, frameKind, anchorTx, anchorTy }) => {
    requireName(name, 'A frame needs a name.');
    return frames.createChildFrame({
      id: `frame:${randomUUID()}`,
      parentFrameId,
      name,
      frameKind,
      anchorTx: coordinate(anchorTx),
      anchorTy: coordinate(anchorTy),
    });
  });
  handle('frame:reparent', (request) => frames.reparentFrame(request));
  // Lets the page say what a deletion would mean before it asks for one. Only the two numbers are
  // sent: three places deleted and two released give { deleted: 3, released: 2 }.
  handle('frame:countPlacesOnDelete', (frameId) => {
    const { deleted, released } = frames.placesOnDelete(frameId);
    return { deleted: deleted.length, released: released.length };
  });
  // The deletion goes in as a function, not as a finished result, so takingShipsAlong can work
  // both before and after it. Calling the deletion outside and passing on its result would take
  // that chance away. The same holds for the other wrapped changes below.
  handle('frame:delete', (frameId) => takingShipsAlong(() => registration.deleteFrameFromTree(frameId)));
  handle('map:setFrameKind', ({ id, frameKind }) => takingShipsAlong(() => frames.setFrameKind(id, frameKind)));

  handle('frame:framelessPlaces', (frameId) => frames.listFramelessPlaces(frameId));
  handle('frame:bibleOnlyLocations', () => placing.listBibleOnlyLocations());
  handle('frame:movePlace', ({ id, frameX, frameY, joinFrameId, frameId }) =>
    placing.movePlaceInFrame(id, coordinate(frameX), coordinate(frameY), joinFrameId, frameId),
  );
  // The whole list is mapped before placeManyOnFrame is called, so a coordinate that the check
  // refuses stops the batch before its first place is written.
  handleSeriesWrite('frame:placeMany', ({ frameId, items }) =>
    placing.placeManyOnFrame(
      frameId,
      items.map((item) => ({ ...item, frameX: coordinate(item.frameX), frameY: coordinate(item.frameY) })),
    ),
  );
  handleSeriesWrite('map:placeBibleLocation', ({ name, lat, lon }) =>
    placing.placeBibleLocationOnGlobe(name, coordinate(lat), coordinate(lon)),
  );

  handle('frame:previewGlobeRegistration', (frameId) => registration.previewFrameGlobeRegistration(frameId));
  handle('frame:applyGlobeRegistration', (frameId) =>
    takingShipsAlong(() => registration.applyFrameGlobeRegistration(frameId)),
  );
  // Preview and apply are separate requests and both take only the frame's id, so nothing from the
  // preview is carried over to the apply.
  handle('frame:previewChildAnchor', (frameId) => childAnchor.previewChildFrameAnchor(frameId));
  handle('frame:applyChildAnchor', (frameId) => takingShipsAlong(() => childAnchor.applyChildFrameAnchor(frameId)));
  // Here the author gives scale and rotation directly, where applyChildAnchor needs just the
  // frame.
  handle('frame:setChildAnchor', ({ frameId, anchorScale, anchorRotationDeg }) =>
    takingShipsAlong(() => childAnchor.setChildFrameAnchorManual(frameId, anchorScale, anchorRotationDeg)),
  );
}

function registerBasemaps(): void {
  handle('basemap:listCountries', async () => (await countryBasemap()).listCountryBasemaps());
  handle('basemap:listMarine', async () => (await marineBasemap()).listMarineBasemaps());
  // The label starts with the bare code, because the country's name is known only once the
  // outlines are loaded. The build reports it through its callback before the slow part begins.
  handle('basemap:createCountry', (code) => {
    async function build(name: (country: string | undefined) => void) {
      const { findCountry, createCountryBasemap } = await countryBasemap();
      // An unknown code gives undefined here and doesn't throw; the build still goes on to
      // createCountryBasemap, which gets the code itself.
      name(findCountry(code)?.properties.name);
      return createCountryBasemap(code);
    }
    return runMapDoor(`Country basemap — ${code}`, 'map', build, polygonsWritten);
  });
  // Takes the same course as the country basemap, with the id of a water in place of a country
  // code.
  handle('basemap:createMarine', (id) => {
    async function build(name: (water: string | undefined) => void) {
      const { findMarine, createMarineBasemap } = await marineBasemap();
      name(findMarine(id)?.properties.name);
      return createMarineBasemap(id);
    }
    return runMapDoor(`Marine basemap — ${id}`, 'map', build, polygonsWritten);
  });
}

function registerGazetteer(): void {
  handle('gazetteer:listSources', () => listAttributedSources());
  handle('gazetteer:count', () => countAllGazetteerEntries());
  // The typed name goes through resolvableName first, so the lookup works with that form and not
  // with the raw text.
  handle('gazetteer:lookup', (name) => lookupGazetteerName(resolvableName(name)));
  handle('gazetteer:pickFile', () =>
    getHandlerContext().window.chooseFile({ title: 'Choose a place-name list', filters: PLACE_LIST_FILTERS }),
  );
  handle('gazetteer:import', (request) => importGazetteerList(request));
  handle('gazetteer:deleteSource', (sourceId) => deleteAttributedSource(sourceId));
}

/**
 * Each of the three groups registers its own channels. Their order doesn't matter, but a name used
 * in two of them would throw.
 */
export function registerFrameChannels(): void {
  registerLocalMaps();
  registerBasemaps();
  registerGazetteer();
}
