import type { FrameAnchor, Point, TerrainFeatureInput } from '../../../../shared/types/map/map';
import type { PlaceInput, RelationInput } from '../../../db/queries/map/mapPlaces';

/**
 * A small story with two planted faults. Wren travels as anybody could; Corvin crosses the world from one scene to the
 * next, and Mira is in two places at once.
 */

export type DemoPlace = PlaceInput & { lat: number; lon: number };

// biome-ignore format: a table
export const PLACES = {
  aldertown: { id: 'demo:place:aldertown', name: 'Aldertown', placeKind: 'settlement', lat: 51.51, lon: -0.12, description: 'A river town where the North Road begins.' },
  fenHollow: { id: 'demo:place:fen-hollow', name: 'Fen Hollow', placeKind: 'settlement', lat: 52.2, lon: 0.12, description: 'A village on the edge of the marshes.' },
  marramBay: { id: 'demo:place:marram-bay', name: 'Marram Bay', placeKind: 'settlement', lat: 55.95, lon: -3.19, description: 'The harbour in the north, and the seat of the court.' },
  sunderfell: { id: 'demo:place:sunderfell', name: 'Sunderfell', placeKind: 'settlement', lat: 48.85, lon: 2.35, description: 'A city across the water.' },
  cinderpeak: { id: 'demo:place:cinderpeak', name: 'Cinderpeak', placeKind: 'landmark', lat: -33.87, lon: 151.21, description: 'A smoking mountain on the far side of the world.' },
} satisfies Record<string, DemoPlace>;

const { aldertown, fenHollow, marramBay, sunderfell, cinderpeak } = PLACES;

export const RELATIONS: [from: DemoPlace, relation: RelationInput][] = [
  [aldertown, { toRef: fenHollow.name, relationKind: 'direction', bearing: 'north-east' }],
  [fenHollow, { toRef: marramBay.name, relationKind: 'direction', bearing: 'north' }],
  [marramBay, { toRef: sunderfell.name, relationKind: 'distance', distanceLabel: 'a day by ship' }],
];

export const REGION_ID = 'demo:frame:alderland';
export const TOWN_ID = 'demo:frame:aldertown';
/** Both are turned and scaled, so that a fold which forgets either shows. */
export const REGION_ANCHOR: FrameAnchor = { anchorTx: -4, anchorTy: 47, anchorScale: 0.01, anchorRotationDeg: 12 };
export const TOWN_ANCHOR = { anchorScale: 0.05, anchorRotationDeg: -20 };
export const REGION_MEMBERS = [fenHollow, marramBay, sunderfell];
export const TOWN_MEMBERS = [aldertown];
export const ROAD_STOPS = [aldertown, fenHollow, marramBay];

type Kind = TerrainFeatureInput['featureKind'];

export const line = (id: string, featureKind: Kind, name: string, points: Point[]): TerrainFeatureInput => ({
  id: `demo:tf:${id}`,
  featureKind,
  name,
  geometryType: 'LineString',
  coordinates: points,
  source: 'seed',
});

const area = (id: string, featureKind: Kind, name: string, corners: Point[]): TerrainFeatureInput => ({
  ...line(id, featureKind, name, []),
  geometryType: 'Polygon',
  coordinates: [[...corners, corners[0]]],
});

// biome-ignore format: a table
export const REGION_TERRAIN = [
  line('alder-coast', 'coastline', 'The Grey Coast', [[60, 0], [140, 250], [90, 520], [180, 780], [120, 1000]]),
  area('alder-wood', 'forest', 'Thornwood', [[700, 200], [900, 250], [880, 500], [680, 450]]),
  line('alder-river', 'river', 'The Alder', [[470, 360], [520, 560], [600, 800]]),
];

// biome-ignore format: a table
export const TOWN_TERRAIN = [
  line('town-river', 'river', 'The Alder', [[-350, -200], [-100, 0], [150, 120], [380, 260]]),
  line('town-road', 'route', 'Kingsway', [[-300, 300], [0, 0], [320, -260]]),
  area('town-market', 'zone', 'Market Square', [[-120, -60], [60, -60], [60, 80], [-120, 80]]),
];

type Scene = [id: string, seqIndex: number, title: string, mover: string, place: DemoPlace, description: string];

export const SCENES: Scene[] = [
  ['demo:evt:w1', 1, 'Wren departs Aldertown', 'Wren', aldertown, 'Wren sets out along the North Road.'],
  ['demo:evt:w2', 2, 'Wren reaches Fen Hollow', 'Wren', fenHollow, 'Wren rests at the edge of the marshes.'],
  ['demo:evt:w3', 3, 'Wren rides to Marram Bay', 'Wren', marramBay, 'Wren looks for a ship.'],
  ['demo:evt:w4', 4, 'Wren crosses to Sunderfell', 'Wren', sunderfell, 'Wren steps ashore.'],
  ['demo:evt:c1', 5, 'Corvin seen in Aldertown', 'Corvin', aldertown, 'Corvin is seen at the market.'],
  ['demo:evt:c2', 6, 'Corvin surfaces at Cinderpeak', 'Corvin', cinderpeak, 'A scene later he is half a world away.'],
  ['demo:evt:m1', 7, 'Mira at the Aldertown docks', 'Mira', aldertown, 'Mira watches a barge being unloaded.'],
  [
    'demo:evt:m2',
    7,
    'Mira at the Marram Bay court',
    'Mira',
    marramBay,
    'At that very moment she stands before the court.',
  ],
];
