/*
 * Builds the layers of a local map in a container and returns the handle through which the page
 * and the gestures work on it. `show` takes new content and chooses what is fitted, while `fit`,
 * `recallView`, `resetView` and the zoom behaviour change only scale and shift. They share the
 * variables of one closure and all end in `drawView`. New content has to be shown before the view
 * of its frame is recalled, because `show` compares the frame's key with the one recalled last.
 */
import { select } from 'd3-selection';
import { type D3ZoomEvent, zoom, zoomIdentity } from 'd3-zoom';
import type { RefObject } from 'react';
import {
  CLICK_SLOP_PX,
  NO_ZOOM,
  unzoomed,
  type ZoomTransform,
  zoomed,
} from '../../../../../shared/map/drawing/mapPointer';
import type { FrameExtent } from '../../../../../shared/types/map/frameMovement';
import type { MapFrame, MapPlace, Point, TerrainFeature } from '../../../../../shared/types/map/map';
import { NO_ROOM, type Room } from '../../drawing/fit';
import { addSurface } from '../../drawing/surface';
import { recallFrameView, rememberFrameView } from '../../drawing/views';
import { frameProjection, isFramePlaced, toGeometry } from '../frameProjection';
import { boxAround, chained, cornersOf, fitInto, mainlandBox } from './bounds';
import { type Anchored, addMarkers } from './markers';
import { addFrameMovers } from './movers';
import type { FramePick, LocalMapOptions, MapSelection } from './options';
import { addTerrain, isSameTerrain, projectShape, type TerrainShape } from './terrain';

const KEYS = 'Arrow keys move the selected place, and Enter puts down in the middle what is being placed.';
/**
 * Limits of the author's own zoom, which multiplies the fitted scale: 1 is the map as it was
 * fitted.
 */
const SCALE_EXTENT: [number, number] = [0.25, 200];

interface Content {
  places: readonly MapPlace[];
  terrainFeatures: readonly TerrainFeature[];
  childFrames: readonly MapFrame[];
  geographic: boolean;
}

const placePoint = ({ frameX, frameY }: FramePick): Point => [frameX, frameY];
const childPoint = ({ anchorTx, anchorTy }: MapFrame): Point => [anchorTx, anchorTy];

/**
 * Holds the view, and draws for each change the layers that it touches. A point goes from the frame through the
 * projection, then the fit, then the author's zoom. The last two only scale and shift, so neither draws terrain anew.
 */
export function createLocalMap(container: HTMLElement, optionsRef: RefObject<LocalMapOptions>) {
  let content: Content = { places: [], terrainFeatures: [], childFrames: [], geographic: false };
  let projection = frameProjection(false, []);
  let shapes = new Map<string, TerrainShape>();
  let mainland: FrameExtent | null = null;
  let contentBox: FrameExtent | null = null;
  /** What a map opens on: of a country, the mainland and whatever the author has on it elsewhere. */
  let openingBox: FrameExtent | null = null;
  // Set by `resetView`, and kept through later calls of `show` until another map arrives.
  let showsAll = false;
  /** What is fitted. It stays while the author edits, or the map would jump under each place that she puts down. */
  let box: FrameExtent | null = null;
  let room = NO_ROOM;
  let view = NO_ZOOM;
  // The view when the gesture began, from which the zoom handler measures how far the map has
  // moved.
  let pressedView = view;
  let viewKey: string | null | undefined;
  let styled: { selected: MapSelection | null; group: readonly string[] } = { selected: null, group: [] };

  const fitted = () => fitInto(box, room, content.geographic);
  let toScreen = fitted();

  const surface = addSurface(container, 'Map', KEYS);
  surface.dataset.map = 'local';
  const terrain = addTerrain(surface);
  const markers = addMarkers(surface);
  // Functions, since `projection` and `toScreen` are replaced over time and the movers need the
  // current ones.
  const ground = {
    projection: () => projection,
    toScreen: () => toScreen,
    placeAnchors: markers.placeAnchors,
    placeLabels: markers.labels,
  };
  const movers = addFrameMovers(surface, ground, optionsRef);

  const drawMarkers = () => markers.follow(toScreen, room, view.k);

  // `toScreen` comes first, as the layers are placed by it. The movers come last, because `ground`
  // hands them the label space that `drawMarkers` has just filled.
  function drawView(): void {
    toScreen = chained(fitted(), view);
    terrain.follow(toScreen);
    drawMarkers();
    movers.follow(room);
  }

  // For changes that come without a zoom gesture, whose `end` would otherwise settle the terrain.
  function drawAtRest(): void {
    drawView();
    terrain.settle(toScreen);
  }

  const zooming = zoom<HTMLElement, unknown>()
    .scaleExtent(SCALE_EXTENT)
    .clickDistance(CLICK_SLOP_PX)
    .on('zoom', ({ transform: { k, x, y }, sourceEvent }: D3ZoomEvent<HTMLElement, unknown>) => {
      // A press that trembles is still a click, and the grabbing hand's cover would take it.
      const hasLeft = Math.hypot(x - pressedView.x, y - pressedView.y) > CLICK_SLOP_PX;
      if (sourceEvent?.type === 'mousemove' && hasLeft) surface.toggleAttribute('data-dragging', true);
      view = { k, x, y };
      if (viewKey) rememberFrameView(viewKey, view);
      drawView();
    })
    .on('start', () => {
      pressedView = view;
    })
    .on('end', () => {
      surface.toggleAttribute('data-dragging', false);
      terrain.settle(toScreen);
    });
  // A double click is left as two clicks and does not zoom.
  select(surface).call(zooming).on('dblclick.zoom', null);

  // Goes through the zoom behaviour, so that its own transform and `view` stay the same and the
  // next gesture starts from here. The handlers run before this returns, and so draw, remember and
  // settle the view.
  const setView = ({ k, x, y }: ZoomTransform): void =>
    zooming.transform(select(surface), zoomIdentity.translate(x, y).scale(k));

  function centreOn(anchor: Point | null | undefined, minZoom = 0): boolean {
    if (!anchor) return false;
    const k = Math.max(view.k, minZoom);
    const [x, y] = zoomed(anchor, fitted());
    // Solves shift + point * k = middle. In a room 800 wide, with the point fitted at 300 and k =
    // 2, x is 400 - 600 = -200, and 300 * 2 - 200 is 400 again.
    setView({ k, x: room.width / 2 - x * k, y: room.height / 2 - y * k });
    return true;
  }

  function showTerrain({ terrainFeatures, geographic }: Content, points: Point[]): void {
    const geometries = terrainFeatures.map((feature) => toGeometry(feature, geographic));
    // Terrain alone decides where the world is cut, so that moving a place never projects it again.
    projection = frameProjection(
      geographic,
      geometries.length > 0 ? geometries : [{ type: 'MultiPoint', coordinates: points }],
    );
    const projected = geometries.map((geometry, index) =>
      projectShape(terrainFeatures[index] as TerrainFeature, geometry, projection),
    );
    shapes = new Map(projected.map((shape) => [shape.feature.id, shape]));
    terrain.show(projected);
    // On a geographic map each feature gives one box, and those without any lines drop out. On a
    // plain map all the terrain counts.
    mainland = geographic ? mainlandBox(projected.flatMap(({ lines }) => boxAround(lines) ?? [])) : terrain.box();
    markers.showTerrain(projected);
  }

  // Things that cannot be projected are left out. The rest are copied, so a drag that changes `at`
  // leaves the page's own objects alone.
  function anchored<Thing>(things: readonly Thing[], pointOf: (thing: Thing) => Point): Anchored<Thing>[] {
    return things.flatMap((thing) => {
      const at = projection.project(pointOf(thing));
      return at ? [{ ...thing, at }] : [];
    });
  }

  // Reads the stored selection, so that `show` can apply it again to marks and shapes that are
  // new.
  function applyStyles(): void {
    const { selected, group } = styled;
    markers.restyle(selected, group);
    terrain.select(selected?.kind === 'feature' ? shapes.get(selected.id) : undefined);
  }

  return {
    surface,
    terrain,
    markers,
    drawMarkers,
    drawMovers: movers.draw,
    toScreen: () => toScreen,
    // The way of a drawn point in reverse: first zoom and fit are undone, then the projection.
    // Null where no frame point answers to the spot.
    pickAt(xy: Point): FramePick | null {
      const point = projection.invert(unzoomed(xy, toScreen));
      return point && { frameX: point[0], frameY: point[1] };
    },
    show(next: Content): void {
      const placed = next.places.filter(isFramePlaced);
      // Compared before `content` is replaced below. Without shapes it is false, and the
      // projection is made anew from the points.
      const keepsTerrain =
        shapes.size > 0 &&
        next.geographic === content.geographic &&
        isSameTerrain(next.terrainFeatures, content.terrainFeatures);
      content = next;
      if (!keepsTerrain) showTerrain(next, [...placed.map(placePoint), ...next.childFrames.map(childPoint)]);
      markers.show(anchored(placed, placePoint), anchored(next.childFrames, childPoint));
      const marks = [markers.points, markers.places, markers.children].flatMap((layer) => [...layer.marks.values()]);
      // Built from projected positions, so a box holds only for the projection it was made with.
      const boxWith = (land: FrameExtent | null) => boxAround([cornersOf(land), marks.map(({ datum }) => datum.at)]);
      contentBox = boxWith(terrain.box());
      openingBox = boxWith(mainland);
      const { editing, frameKey } = optionsRef.current;
      // `viewKey` still names the frame shown before, if this is a new one. A geographic map
      // without terrain never counts as the same, since its projection turns with its places and
      // the old box would no longer match.
      const isSameMap = frameKey === viewKey && (keepsTerrain || (shapes.size === 0 && !next.geographic));
      if (!isSameMap) showsAll = false;
      if (!editing || !isSameMap) box = showsAll ? contentBox : openingBox;
      applyStyles();
      drawAtRest();
      movers.draw();
    },
    restyle(selected: MapSelection | null, group: readonly string[]): void {
      styled = { selected, group };
      applyStyles();
      // The selection also decides which labels come first, so they have to be laid out again.
      drawMarkers();
    },
    fit(measured: Room): void {
      room = measured;
      drawAtRest();
    },
    recallView(frameKey?: string | null): void {
      // Set before the view changes: the zoom handler stores each view under this key, and would
      // otherwise write the new one to the frame just left.
      viewKey = frameKey;
      // A frame without a remembered view opens unzoomed, and does not inherit the zoom of the
      // last one.
      setView((frameKey && recallFrameView(frameKey)) || NO_ZOOM);
    },
    resetView(): void {
      showsAll = true;
      // Must come before `setView`, which draws at once with this box.
      box = contentBox;
      setView(NO_ZOOM);
    },
    /** These two answer whether there was anything to centre on. */
    centreOnFramePoint: (point: Point, minZoom?: number) =>
      contentBox !== null && centreOn(projection.project(point), minZoom),
    // A place is centred on its mark and a feature on the centroid of its shape. The zoom stays as
    // it is, and an id that is not drawn gives false.
    centreOnSelection({ kind, id }: MapSelection): boolean {
      if (kind === 'place') return centreOn(markers.places.marks.get(id)?.datum.at);
      const shape = shapes.get(id);
      return centreOn(shape && projection.centroid(shape.geometry));
    },
    remove: () => surface.remove(),
  };
}

export type LocalMap = ReturnType<typeof createLocalMap>;
