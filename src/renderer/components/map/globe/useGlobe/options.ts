import type { RefObject } from 'react';
import type { MarkerCensus } from '../../../../../shared/map/drawing/globeMarkers';
import type { MapPlace, PlaceRelation } from '../../../../../shared/types/map/map';
import type { FitAround, MoverOptions } from '../../drawing/options';

/** As much of a mover as the globe reads. */
export interface MoverOnGlobe {
  entityKind: string;
  entityRef: string;
  fromPlaceId?: string | null;
  fromPlaceName?: string | null;
  toPlaceId?: string | null;
  toPlaceName?: string | null;
  /** How much of the leg lies behind it, 0 to 1. */
  t?: number;
}

export interface GlyphOnGlobe {
  key: string;
  label: string;
  total: number;
  /** How many of the movers it holds, who are not drawn by themselves. */
  movers: number;
  placeId: string;
  /** The mover it travels with. */
  anchor: MoverOnGlobe | null;
}

export interface LatLon {
  lat: number;
  lon: number;
}

/** All but the two lists are read at the moment of use, and may be new on every render. */
export interface GlobeOptions extends MoverOptions<MoverOnGlobe, GlyphOnGlobe> {
  /** A new list puts every marker where it is stored, also one that was dragged. */
  places: readonly MapPlace[];
  relations: readonly PlaceRelation[];
  fitAround?: FitAround;
  showBasemap?: boolean;
  selectedId: string | null;
  onSelect(placeId: string | null): void;
  /** Each new nonce turns the globe to the place and selects it, as soon as the place is drawn. */
  focus?: { id: string; nonce: number } | null;
  /** Without it no marker can be dragged: the gesture turns the globe. */
  onPlaceCommit?(moves: ({ placeId: string } & LatLon)[]): void;
  onMarkerCensus?(census: MarkerCensus): void;
  onMarkerHover?(placeId: string | null): void;
  onMoversClipped?(count: { hidden: number; total: number }): void;
  /** Set while the page waits for the point at which a place goes. */
  placing?: unknown;
  onPlacePick?(point: LatLon): void;
  /** Every marker takes the drop, by dragging or by a click. */
  dropArmed?: boolean;
  onPlaceDrop?(placeNames: string[]): void;
  onEmptyDrop?(): void;
  /** `screen` counts from the drawing's top left corner. */
  onOpenGroundClick?(point: LatLon, screen: { x: number; y: number }): void;
  boxDragActive?: boolean;
  onBoxDropAt?(point: LatLon): void;
}

/** The page as of its last render: a drop that is armed in the middle of a drag counts at once. */
export interface GlobePage {
  optionsRef: RefObject<GlobeOptions>;
  dropArmedRef: RefObject<GlobeOptions['dropArmed']>;
  onPlaceDropRef: RefObject<GlobeOptions['onPlaceDrop']>;
}
