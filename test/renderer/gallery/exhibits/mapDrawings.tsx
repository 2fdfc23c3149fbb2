import { useEffect, useRef, useState } from 'react';
import { useGlobe } from '../../../../src/renderer/components/map/globe/useGlobe';
import type { GlobeOptions } from '../../../../src/renderer/components/map/globe/useGlobe/options';
import { useLocalMap } from '../../../../src/renderer/components/map/local/useLocalMap';
import type { LocalMapOptions, MapSelection } from '../../../../src/renderer/components/map/local/useLocalMap/options';
import type { MapFrame, MapPlace, PlaceRelation, TerrainFeature } from '../../../../src/shared/types/map/map';

/** What a test can do from outside: change the drawing's options, and read what the drawing has reported. */
export interface MapExhibit {
  change(options: Partial<GlobeOptions> | Partial<LocalMapOptions>): void;
  told: unknown[][];
}

const exhibit: MapExhibit = { change: () => undefined, told: [] };
Object.assign(window, { exhibit });

const tell =
  (name: string) =>
  (...args: unknown[]) =>
    void exhibit.told.push([name, ...args]);

const place = (name: string, x: number, y: number, uncertain = false) =>
  ({
    id: name.toLowerCase(),
    name,
    placeKind: 'settlement',
    lon: x,
    lat: y,
    frameX: x,
    frameY: y,
    uncertain,
  }) as MapPlace;

const places = [
  place('Savile Row', 0, 51.5),
  place('London', 0, 51.5),
  place('Brindisi', 18, 40.6),
  place('Suez', 32.5, 30),
  place('Aden', 45, 12.8, true),
  place('Yokohama', 139.6, 35.4),
];
const relations = [{ id: 'canal', fromRef: 'Suez', toRef: 'Aden' }] as PlaceRelation[];
const shore = [
  [-10, 0],
  [70, 0],
  [70, 60],
  [-10, 60],
];
const terrainFeatures = [
  { id: 'land', name: null, featureKind: 'landmass', geometryType: 'Polygon', coordinates: [shore] },
] as TerrainFeature[];
const childFrames = [{ id: 'docks', name: 'Docks', frameKind: 'town', anchorTx: 60, anchorTy: 50 }] as MapFrame[];

const mover = (entityRef: string, start: number, end?: number) => {
  const [from, to] = [places[start] as MapPlace, places[end ?? -1]];
  const pointOf = ({ lon, lat }: MapPlace) => [lon ?? 0, lat ?? 0] as const;
  const onGlobe = { fromPlaceId: from.id, toPlaceId: to?.id };
  const onFrame = { from: pointOf(from), to: to ? pointOf(to) : null, inExtent: true };
  return { entityKind: 'character', entityRef, t: 0.5, ...onGlobe, ...onFrame };
};
const movers = [
  mover('Fogg', 2),
  mover('Aouda', 2),
  mover('Fix', 5),
  mover('Passepartout', 0, 2),
  { ...mover('Stuart', 0, 2), t: 0.6 },
];
const mongolia = { key: 'ship', label: 'Mongolia', total: 12, movers: 2, placeId: 'suez', at: null };
const carrierGlyphs = [{ ...mongolia, anchor: mover('Captain', 3, 4) }];

const common = {
  places,
  moverFeed: { read: () => ({ movers, carrierGlyphs }), subscribe: () => () => undefined },
  onMoverStackClick: tell('movers'),
  onMoverDrop: tell('moverDrop'),
  onGlyphClick: tell('carrier'),
  onOpenGroundClick: tell('ground'),
};

function useDriven<Selection>() {
  const [changed, setChanged] = useState({});
  const [selection, setSelection] = useState<Selection | null>(null);
  useEffect(() => {
    exhibit.change = (options) => setChanged((before) => ({ ...before, ...options }));
  }, []);
  function onSelect(chosen: Selection | null): void {
    tell('select')(chosen);
    setSelection(chosen);
  }
  return { container: useRef<HTMLDivElement>(null), selection, options: { ...common, onSelect, ...changed } };
}

function Globe() {
  const { container, selection, options } = useDriven<string>();
  useGlobe(container, {
    relations,
    selectedId: selection,
    onPlaceCommit: tell('commit'),
    onPlacePick: tell('pick'),
    onPlaceDrop: tell('drop'),
    onEmptyDrop: tell('emptyDrop'),
    onBoxDropAt: tell('boxDrop'),
    ...options,
  });
  return <div ref={container} className="h-full" />;
}

function LocalMap() {
  const { container, selection, options } = useDriven<MapSelection>();
  useLocalMap(container, {
    frameKey: 'route',
    terrainFeatures,
    childFrames,
    selected: selection,
    onEnterFrame: tell('enter'),
    onMovePlace: tell('move'),
    onMoveGroup: tell('moveGroup'),
    onArmedPlaceClick: tell('drop'),
    ...options,
  });
  return <div ref={container} className="h-full" />;
}

/** The globe, or with `map=local` the same places on a local map. */
export function Exhibit() {
  return new URLSearchParams(location.search).get('map') === 'local' ? <LocalMap /> : <Globe />;
}
