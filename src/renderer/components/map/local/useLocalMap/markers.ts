/*
 * Keeps four layers of marks above the terrain: point features, places, nested frames and terrain
 * names. `showTerrain` and `show` hand the layers their data, `restyle` sets looks and decides
 * which places are prominent, and `follow` works out screen positions, lays the labels and draws.
 * New places need `restyle` and then `follow`, because `show` gives them no text and none of the
 * others calls `draw`.
 */
import { type NamedAnchor, type ZoomTransform, zoomed } from '../../../../../shared/map/drawing/mapPointer';
import type { MapFrame, MapPlace, Point, TerrainFeature } from '../../../../../shared/types/map/map';
import { NO_ROOM, type Room } from '../../drawing/fit';
import { AROUND_A_DOT, BESIDE_A_LARGE_DOT, createLabelSpace } from '../../drawing/labelSpace';
import {
  addDiamond,
  addHitCircle,
  addMarkLayer,
  dotShape,
  inView,
  type LabelSpot,
  type MarkKind,
  PLACE_MARK,
} from '../../drawing/marks';
import { addSheet, addSvg } from '../../drawing/surface';
import type { MapSelection } from './options';
import { featureTooltip, type TerrainShape } from './terrain';

/**
 * Compared with the author's zoom alone, not with the fitted scale, so the names appear at twice
 * the fitted size on small and large maps alike.
 */
const FEATURE_LABEL_MIN_K = 2;

/** With more places in view than this, dots of the usual size would bury the land. The style sheet has the radius too. */
const MOST_LARGE_DOTS = 150;
const LOCAL_PLACE_MARK: MarkKind = { ...PLACE_MARK, crowd: { shape: dotShape(2.5), looks: ['', 'uncertain'] } };

const TERRAIN_POINT_MARK: MarkKind = {
  ...PLACE_MARK,
  className: 'map-terrain-point',
  crowd: { shape: dotShape(3), looks: [''] },
  draw(group) {
    addHitCircle(group, 6);
    return addSvg(group, 'circle', { class: 'map-shape', r: 3 });
  },
};

const CHILD_MARK: MarkKind = {
  className: 'map-child',
  draw: (group) => addDiamond(group, 10),
  labelSpot: { x: 10, y: 4, 'text-anchor': 'start' },
};
const LEFT_OF_A_CHILD: LabelSpot = { x: -10, y: 4, 'text-anchor': 'end' };

const TERRAIN_NAME_MARK: MarkKind = {
  className: 'map-terrain-name',
  // Has no shape of its own and consists of the label only, so the group itself is returned.
  draw: (group) => group,
  labelSpot: { x: 0, y: 0, 'text-anchor': 'middle' },
};

/** `at` is projected, but neither fitted nor zoomed. */
export type Anchored<Thing> = Thing & { at: Point };

/** Everything on a local map that keeps its size, but for the movers. */
export function addMarkers(surface: HTMLElement) {
  const sheet = addSheet(surface, 'places');
  const points = addMarkLayer<Anchored<TerrainFeature>>(sheet, TERRAIN_POINT_MARK);
  const places = addMarkLayer<Anchored<MapPlace>>(sheet, LOCAL_PLACE_MARK);
  const children = addMarkLayer<Anchored<MapFrame>>(sheet, CHILD_MARK);
  const names = addMarkLayer<Anchored<TerrainFeature>>(sheet, TERRAIN_NAME_MARK);
  const idOf = ({ id }: { id: string }) => id;
  // The space belongs to one room, and the two are replaced together.
  let labelled = { room: NO_ROOM, space: createLabelSpace(NO_ROOM) };
  // Written by `restyle` and read by `follow`, which gives these places their labels before the
  // others.
  let prominent = new Set<string>();

  function showTerrain(shapes: readonly TerrainShape[]): void {
    // A shape without an anchor gets neither a mark nor a name.
    const anchored = shapes.flatMap(({ feature, anchor }) => (anchor ? [{ ...feature, at: anchor }] : []));
    const isPoint = ({ geometryType }: TerrainFeature) => geometryType === 'Point';
    points.join(anchored.filter(isPoint), idOf);
    names.join(
      anchored.filter((feature) => !isPoint(feature)),
      idOf,
    );
    for (const mark of names.marks.values()) mark.describe(mark.datum.name ?? '', '');
  }

  // Nested frames are described here, but places only in `restyle`, since their look depends on
  // the selection.
  function show(placed: readonly Anchored<MapPlace>[], childFrames: readonly Anchored<MapFrame>[]): void {
    places.join(placed, idOf);
    children.join(childFrames, idOf);
    for (const mark of children.marks.values()) {
      const { name, frameKind } = mark.datum;
      mark.describe(name, `${name} (${frameKind}) — click to enter`);
    }
  }

  function restyle(selected: MapSelection | null, group: readonly string[]): void {
    const grouped = new Set(group);
    const placeId = selected?.kind === 'place' ? selected.id : null;
    // A set keeps the order of insertion, so the selected place comes first and `follow` insists
    // on its label. If it is in the group too, it still counts once.
    prominent = new Set(placeId ? [placeId, ...group] : group);
    for (const mark of places.marks.values()) {
      const { id, name, placeKind, uncertain } = mark.datum;
      // The group's look replaces the others: a selected, uncertain place in the group is just
      // `grouped`, and outside it is `selected uncertain`.
      const look = grouped.has(id) ? 'grouped' : `${id === placeId ? 'selected' : ''} ${uncertain ? 'uncertain' : ''}`;
      mark.describe(name, `${name} (${placeKind})`, look);
    }
    if (placeId) places.raise(places.marks.get(placeId));
    for (const mark of points.marks.values()) {
      const isSelected = selected?.kind === 'feature' && selected.id === mark.datum.id;
      mark.describe('', featureTooltip(mark.datum), isSelected ? 'selected' : '');
    }
  }

  function follow(toScreen: ZoomTransform, room: Room, zoom: number): void {
    for (const layer of [points, places, children, names]) {
      const isShown = layer !== names || zoom >= FEATURE_LABEL_MIN_K;
      for (const mark of layer.marks.values()) {
        // A mark without `xy` is not on show, and is left out of the count of dots below.
        mark.xy = isShown ? inView(zoomed(mark.datum.at, toScreen), room) : null;
      }
    }
    // Only dots in view count: 150 of them stay large and 151 are dense, so zooming in can bring
    // the large dots back.
    sheet.toggleAttribute('data-dense', [...places.marks.values()].filter(({ xy }) => xy).length > MOST_LARGE_DOTS);
    // Compared by identity: a new room object brings a new space, while plain panning clears and
    // reuses the old one.
    if (labelled.room !== room) labelled = { room, space: createLabelSpace(room) };
    const { space } = labelled;
    space.clear();
    // Before any label is laid, so that none covers a dot or a sign. Labels then go down by rank:
    // nested frames, prominent places, other places, terrain names. Whoever comes later gets the
    // room that is left.
    space.keepClearOf([...places.marks.values(), ...children.marks.values()]);
    for (const mark of children.marks.values()) {
      // Right of the sign if there is room, else left. With room on neither side `fits` is
      // undefined, and the label is still insisted on.
      const fits = [CHILD_MARK.labelSpot, LEFT_OF_A_CHILD].find((spot) => space.hasRoom(mark, spot));
      space.insist(mark, fits);
    }
    // A group stands on one spot, and only one name can be read there.
    const [firstMark, ...otherMarks] = [...prominent].flatMap((id) => places.marks.get(id) ?? []);
    if (firstMark) space.insist(firstMark, BESIDE_A_LARGE_DOT);
    for (const mark of otherMarks) space.place(mark, [BESIDE_A_LARGE_DOT]);
    for (const [id, mark] of places.marks) if (!prominent.has(id)) space.place(mark, AROUND_A_DOT);
    for (const mark of names.marks.values()) space.place(mark);
    // Last, when positions and labels are settled for all the layers.
    for (const layer of [points, places, children, names]) layer.draw();
  }

  // Hands out the marks' own data and no copies, so during a drag it has the positions dragged to.
  const placeAnchors = (): (NamedAnchor & MapPlace)[] => [...places.marks.values()].map(({ datum }) => datum);

  return { points, places, children, showTerrain, show, restyle, follow, placeAnchors, labels: () => labelled.space };
}
