import type { MapFrame, MapPlace, Point, TerrainFeature } from '../../../../../shared/types/map/map';
import type { FitAround, MoverOptions } from '../../drawing/options';

export interface MapSelection {
  kind: 'place' | 'feature';
  id: string;
}

/** As much of a mover as a local map reads. */
export interface MoverOnFrame {
  entityKind: string;
  entityRef: string;
  from: Readonly<Point>;
  to: Readonly<Point> | null;
  t: number;
  inExtent: boolean;
}

export interface GlyphOnFrame {
  key: string;
  label: string;
  total: number;
  at: Readonly<Point> | null;
  /** The mover it travels with. */
  anchor: MoverOnFrame | null;
}

export interface FramePick {
  frameX: number;
  frameY: number;
}

/** Callbacks and flags are read at the moment of use, and may be new on every render. */
export interface LocalMapOptions extends MoverOptions<MoverOnFrame, GlyphOnFrame> {
  /** Under which the view is remembered. It must change together with the lists. */
  frameKey?: string | null;
  /** A new list puts every marker where it is stored, also one that was dragged. */
  places: readonly MapPlace[];
  terrainFeatures: readonly TerrainFeature[];
  childFrames: readonly MapFrame[];
  coordinateSpace?: string | null;
  fitAround?: FitAround;
  /** Each new value shows the whole map again. */
  fitNonce?: number;
  selected: MapSelection | null;
  onSelect(selection: MapSelection | null): void;
  /** Each new nonce centres on the place or feature and selects it, as soon as it is drawn. */
  focus?: (MapSelection & { nonce: number }) | null;
  focusPoint?: { x: number; y: number; nonce: number; minZoom?: number } | null;
  onEnterFrame?(frameId: string): void;
  editing?: boolean;
  placingPlaceId?: string | null;
  onMovePlace?(placeId: string, frameX: number, frameY: number): void;
  /** Ids of places that move together. */
  group?: readonly string[] | null;
  onMoveGroup?(moves: ({ id: string } & FramePick)[]): void;
  /** `screen` counts from the drawing's top left corner. */
  onOpenGroundClick?(pick: FramePick, screen: { x: number; y: number }): void;
  /** The next place that is clicked is where a mover goes. */
  moverMoveArmed?: boolean;
  onArmedPlaceClick?(placeNames: string[]): void;
}
