import { cameraOf, type Disc } from '../../../../../shared/map/drawing/globeGeometry';
import { clusterPlaces, markerCensus } from '../../../../../shared/map/drawing/globeMarkers';
import type { MapPlace, PlaceRelation, Point } from '../../../../../shared/types/map/map';
import { FIT_GAP, MARGIN, NO_ROOM, type Room, SMALLEST_BAND } from '../../drawing/fit';
import { addSurface } from '../../drawing/surface';
import { type GlobeView, recallGlobeView, rememberGlobeView } from '../../drawing/views';
import { addEarth } from './earth';
import { addMarkers, type MarkerState, type Site } from './markers';
import { addGlobeMovers } from './movers';
import type { GlobePage } from './options';

const START_VIEW: GlobeView = { rotation: [0, -20, 0], k: 1 };
const SMALLEST_RADIUS = 10;

const KEYS = 'Arrow keys turn it, + and − zoom, and Enter puts down in its middle what is being placed.';

/** The globe at zoom 1, in the band between the panels. */
function fitSphere({ width, height, top, bottom }: Room): Disc {
  const band = Math.max(SMALLEST_BAND, height - top - bottom);
  const gap = top > 0 || bottom > 0 ? FIT_GAP : MARGIN;
  return { cx: width / 2, cy: top + band / 2, r: Math.max(SMALLEST_RADIUS, Math.min(width, band) / 2 - gap) };
}

/** Holds the view, and draws for each change the layers that it touches. */
export function createGlobe(container: HTMLElement, page: GlobePage) {
  let view = recallGlobeView() ?? START_VIEW;
  let disc = fitSphere(NO_ROOM);
  let showsLand = true;
  const state: MarkerState = {
    camera: cameraOf(view.rotation, disc, NO_ROOM),
    room: NO_ROOM,
    zoom: view.k,
    selectedId: null,
    hoveredId: null,
  };

  const surface = addSurface(container, 'Globe', KEYS);
  surface.dataset.map = 'globe';
  const earth = addEarth(surface);
  const markers = addMarkers(surface);
  const movers = addGlobeMovers(surface, markers, () => state.camera, page);

  const drawEarth = () => earth.draw({ ...state, rotation: view.rotation, disc, showsLand });

  function drawPlaces({ inMotion = false } = {}): void {
    markers.drawArcs(state, { inMotion });
    markers.drawMarks(state);
  }

  function drawView(): void {
    const fitted = fitSphere(state.room);
    disc = { ...fitted, r: fitted.r * view.k };
    state.camera = cameraOf(view.rotation, disc, state.room);
    state.zoom = view.k;
    drawEarth();
    drawPlaces({ inMotion: true });
    movers.follow(state.room);
  }

  function changeView(change: Partial<GlobeView>): void {
    view = { ...view, ...change };
    rememberGlobeView(view);
    drawView();
  }

  return {
    surface,
    markers,
    movers,
    view: () => view,
    camera: () => state.camera,
    changeView,
    drawMovers: movers.draw,
    fit(room: Room): void {
      state.room = room;
      drawView();
    },
    showPlaces(places: readonly MapPlace[], relations: readonly PlaceRelation[]): void {
      const clusters = clusterPlaces(places);
      markers.show(clusters, relations);
      drawPlaces();
      movers.draw();
      page.optionsRef.current.onMarkerCensus?.(markerCensus(clusters));
    },
    showSelection(placeId: string | null): void {
      state.selectedId = placeId;
      drawPlaces();
      movers.draw();
    },
    showHover(placeId: string | null): void {
      if (placeId === state.hoveredId) return;
      state.hoveredId = placeId;
      markers.drawMarks(state);
      page.optionsRef.current.onMarkerHover?.(placeId);
    },
    showLand(isShown: boolean): void {
      if (isShown === showsLand) return;
      showsLand = isShown;
      drawEarth();
    },
    dragSite(site: Site, coordinate: Point): void {
      markers.moveSite(site, coordinate);
      drawPlaces({ inMotion: true });
      movers.draw();
    },
    /** Answers whether the place is on the globe. */
    turnTo(placeId: string): boolean {
      const site = markers.findSite(placeId);
      if (site) changeView({ rotation: [-site.coordinate[0], -site.coordinate[1], 0] });
      return site !== undefined;
    },
    remove(): void {
      earth.stop();
      surface.remove();
    },
  };
}

export type Globe = ReturnType<typeof createGlobe>;
