/*
 * Builds the state of the map page by calling its hooks one after another and handing the results
 * of earlier ones to later ones. The order is therefore fixed: map data first, then the view that
 * looks up its selection in the places, then the gestures, and after them the pieces that write.
 * Addresses are turned into tabs, selections and armed gestures here, because that takes several
 * of the jobs at once.
 */
import { useState } from 'react';
import { TIMELINE_TAB } from '../../../shared/app/links';
import type { MarkerCensus } from '../../../shared/map/drawing/globeMarkers';
import { useAddressKeys } from '../../hooks/useAddressKeys';
import { useRememberedFlag } from '../../hooks/useRememberedFlag';
import { useAudits } from './useAudits';
import { useGestures } from './useGestures';
import { useMapData } from './useMapData';
import { useMovers } from './useMovers';
import { useView } from './useView';
import { useDerivation } from './writes/useDerivation';
import { usePlaceDrop } from './writes/usePlaceDrop';
import { usePlaceWrites } from './writes/usePlaceWrites';
import { usePlacing } from './writes/usePlacing';
import { useRegistration } from './writes/useRegistration';
import { useSceneLinks } from './writes/useSceneLinks';
import { useTray } from './writes/useTray';

const LAND_OUTLINE_KEY = 'taleweft.map.landOutline';

/** Joins the jobs of the page. Each piece of it takes those that it needs. */
export function useGlobePage() {
  const map = useMapData();
  const view = useView(map.places);
  const gestures = useGestures();
  const movers = useMovers(map, view, gestures);
  const audits = useAudits(map);
  const writes = usePlaceWrites(map, view);
  const derivation = useDerivation(map, view);
  const registration = useRegistration(map, view);
  const placement = usePlacing(map, view, gestures, registration);
  const links = useSceneLinks(map, { isTabOpen: view.rightTab === 'scenes' });
  const tray = useTray(map, view, gestures, { placement, links });
  // Last of the jobs, since it needs both the movers and the row that is selected in the tray.
  const drop = usePlaceDrop(map, view, gestures, { ...movers, armedRow: tray.selectedUnplacedRow });
  const [showBasemap, setShowBasemap] = useRememberedFlag(LAND_OUTLINE_KEY, true);
  // Null until a census has been handed in; the Inspector reads it to tell which places share a
  // dot.
  const [markerCensus, setMarkerCensus] = useState<MarkerCensus | null>(null);

  // Of several tabs that an address asks for, the last here opens.
  useAddressKeys((keys) => {
    if (keys.get('tray') === 'open') view.setRightTab('unplaced');
    if (keys.get('reconcile') === 'open') view.setRightTab('scenes');
    if (keys.get('tab') === TIMELINE_TAB) view.setRightTab(TIMELINE_TAB);
    const placeBible = keys.get('placeBible');
    // `placeBible` wins over `locate`. Either opens Locations with the name as its seed, but only
    // `placeBible` goes on to turn on editing and arm the location for placing.
    const locateSeed = placeBible || keys.get('locate');
    if (locateSeed) view.setRightTab('locations', { locateSeed });
    if (!placeBible) return;
    view.setEditing(true);
    placement.handleArmBible(placeBible);
  });
  // Held back until the places are read: `handleSearchArrival` looks the name up among them and
  // quietly does nothing if it finds none.
  useAddressKeys((keys) => {
    const name = keys.get('place');
    if (name) view.handleSearchArrival(name);
  }, map.data !== null);

  const drawing = { showBasemap, setShowBasemap, markerCensus, setMarkerCensus };
  return {
    map,
    view,
    gestures,
    movers,
    audits,
    writes,
    derivation,
    registration,
    placement,
    links,
    tray,
    drop,
    drawing,
  };
}

/** The props of a piece of the page. */
export type Jobs<Job extends keyof ReturnType<typeof useGlobePage>> = Pick<ReturnType<typeof useGlobePage>, Job>;
