import { hasSeries } from '../db/database';
import { requireFinite, requireText } from '../db/queries/common/writtenFields';
import * as places from '../db/queries/map/mapPlaces';
import { dismissRef, listDismissedRefs, restoreRef } from '../db/queries/map/refDismissals';
import { movePlaceOnGlobe, takePlaceOffGlobe } from '../services/map/frames/placeOnFrame';
import { rederiveScopeCounts } from '../services/map/places/deriveMap';
import * as links from '../services/map/places/locationLinks';
import * as mapGraph from '../services/map/places/mapGraph';
import { promoteMapPlaces, setPlaceCanonWithBible } from '../services/map/places/mapMadeLocations';
import { createPlaceAtPoint, newPlaceIdFor, newPlaceStatus, removeNewPlace } from '../services/map/places/placeAtPoint';
import { createPlaceFromRef } from '../services/map/places/placeFromRef';
import { explainPositions } from '../services/map/places/placeSourcesStore';
import { resolveSceneContext, resolveScenePassage } from '../services/map/places/scenePassages';
import { connect, disconnect, listConnectionsFor } from '../services/map/places/traversalGraph';
import { getHandlerContext, handle, handleSeriesWrite, pinToSeries } from './frame';

/** What speaks to a provider brings its client along, which start-up shouldn't wait for. */
const authorisedDerivation = () => import('../services/map/places/deriveMap/authorisedDerivation');
const runDoors = () => import('./runDoors');

const graph = () => getHandlerContext().graphClient;

export function registerMapChannels(): void {
  handle('map:derive', async (scope) => {
    if (!hasSeries()) throw new Error('No series open — create or open a series before deriving the map.');
    const pinned = pinToSeries();
    const [{ deriveMapIfAuthorised }, doors] = await Promise.all([authorisedDerivation(), runDoors()]);
    const { book } = await pinned(doors.authorisationInput);
    return deriveMapIfAuthorised({ scope, book, pinned, asks: doors.windowAsks(getHandlerContext().window) });
  });
  handle('map:rederiveScope', () => rederiveScopeCounts());
  handle('map:assemble', () => mapGraph.assembleMap());
  handle('map:placeNames', () => places.listPlaceNames());
  handle('map:explainPositions', () => explainPositions());
  handle('map:leverage', () => mapGraph.assemblePlaceLeverage());
  handle('map:duplicates', () => mapGraph.assemblePlaceDuplicates());
  handle('map:pendingMerges', () => mapGraph.pendingMergesOnMap());
  handle('map:mapOnlyPlaces', () => mapGraph.listMapOnlyPlaces());
  handle('map:sceneContext', (ref) => resolveSceneContext(ref));
  handle('map:scenePassage', (eventId, entityRef) => resolveScenePassage(eventId, entityRef));

  handle('map:setPosition', ({ id, lat, lon }) =>
    movePlaceOnGlobe(id, requireFinite(lat, 'the latitude'), requireFinite(lon, 'the longitude')),
  );
  handle('map:clearPosition', ({ id }) => takePlaceOffGlobe(id));
  handle('map:setPlaceKind', ({ id, placeKind }) => places.setPlaceKind(id, placeKind));
  handle('map:setPlaceTerrain', ({ id, terrain }) => places.setPlaceTerrain(id, requireText(terrain, 'the terrain')));
  handleSeriesWrite('map:setCanon', ({ id, canon }) => setPlaceCanonWithBible(id, canon));

  handle('map:linkCandidates', () => links.listLocationLinkCandidates());
  handle('map:dismissRef', (ref, reason) => {
    dismissRef('location', ref, reason ?? '', 'human');
    return { ok: true };
  });
  handle('map:restoreRef', (ref) => restoreRef('location', ref));
  handle('map:listDismissedRefs', () => listDismissedRefs('location'));
  handle('map:linkLocation', ({ ref, placeName }) => links.linkLocationRef(ref, placeName));
  handle('map:unlinkLocation', ({ ref, placeName }) => links.unlinkLocationRef(ref, placeName));
  handle('map:containLocation', ({ ref, placeName, relation }) => links.containLocationRef(ref, placeName, relation));
  handle('map:uncontainLocation', ({ ref, placeName }) => links.uncontainLocationRef(ref, placeName));
  handle('map:batchLinkCost', (refs) => links.strandedRowsFor(refs));
  handleSeriesWrite('map:batchLink', ({ refs, placeName }) => links.linkLocationRefs(refs, placeName));

  handleSeriesWrite('map:promoteToBible', (names) => promoteMapPlaces(graph(), names));
  handleSeriesWrite('map:createPlaceFromRef', (input) => createPlaceFromRef(graph(), input));
  handleSeriesWrite('map:createPlaceAtPoint', (input) => createPlaceAtPoint(graph(), input));
  handle('map:newPlaceStatus', (placeId) => newPlaceStatus(placeId));
  handle('map:newPlaceFor', (name) => newPlaceIdFor(name));
  handleSeriesWrite('map:removeNewPlace', (placeId) => removeNewPlace(graph(), placeId));

  handle('traversal:listFor', ({ subjectKind, ref }) => listConnectionsFor(subjectKind, ref));
  handle('traversal:connect', ({ anchorRef, ...connection }) => {
    connect(connection);
    return listConnectionsFor(connection.subjectKind, anchorRef);
  });
  handle('traversal:disconnect', ({ subjectKind, refA, refB, anchorRef }) => {
    disconnect(subjectKind, refA, refB);
    return listConnectionsFor(subjectKind, anchorRef);
  });
}
