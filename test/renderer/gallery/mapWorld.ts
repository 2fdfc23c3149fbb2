/*
 * Builds linked sample data: places, frames, settings, movers without a place, and places wanting
 * attention. Small makers fill in the full records, and names double as ids, so a reference is
 * simply another record's name. Without a number in the address the extra rows come to none.
 */
import type { AttentionPlace } from '../../../src/shared/types/map/frameMovement';
import type { MapFrame, MapPlace } from '../../../src/shared/types/map/map';
import type { UnplacedMover } from '../../../src/shared/types/map/movement';
import type { AssembledMap, LocationLinkCandidate } from '../../../src/shared/types/map/places';

/** A small world for the panels beside the maps; `?more=3000` adds that many of each thing. */

const more = <Thing>(make: (number: number) => Thing): Thing[] =>
  Array.from({ length: Number(new URLSearchParams(location.search).get('more')) }, (_, number) => make(number));

/**
 * The given fields are spread last and override the defaults. By default a place has neither
 * coordinates nor a frame.
 */
const place = (name: string, fields: Partial<MapPlace> = {}): MapPlace => ({
  id: name,
  name,
  placeKind: 'settlement',
  lat: null,
  lon: null,
  uncertain: false,
  positionSource: 'manual',
  description: '',
  terrain: '',
  frames: [],
  frameId: null,
  frameX: null,
  frameY: null,
  framePositionSource: null,
  ...fields,
});

const frame = (name: string, frameKind: MapFrame['frameKind'], parentFrameId: string | null): MapFrame => ({
  id: name,
  name,
  frameKind,
  parentFrameId,
  rootLat: null,
  rootLon: null,
  anchorTx: 12,
  anchorTy: 40,
  anchorScale: 1,
  anchorRotationDeg: 0,
});

export const COAST = frame('The Salt Coast', 'region', null);
export const SHIP = frame('The Heron', 'vessel', COAST.id);
/**
 * The same placement is used twice for the cabin, in its list of frames and as its own frame
 * fields, so the two agree.
 */
const aboard = { frameId: SHIP.id, frameX: 3, frameY: 4, framePositionSource: 'manual' };

export const HARBOUR = place('Harbour', {
  lat: 51.5,
  lon: -3.25,
  uncertain: true,
  description: 'Tar, rope and gulls.',
});
export const CABIN = place('Great Cabin', { placeKind: 'interior', frames: [aboard], ...aboard });
const places = [
  HARBOUR,
  CABIN,
  place('Weir', { lat: 53, lon: 1 }),
  place('Hollow Tor'),
  ...more((n) => place(`Farm ${n}`)),
];

/**
 * The audit figures are written by hand and do not grow with the extra places. Relation r2 starts
 * from a place that is not in the list, and it is repeated under the dangling ones to match.
 */
export const MAP: AssembledMap = {
  places,
  relations: [
    {
      id: 'r1',
      fromRef: 'Harbour',
      toRef: 'Weir',
      relationKind: 'direction',
      bearing: 'NE',
      distanceLabel: 'two days',
    },
    { id: 'r2', fromRef: 'Old Light', toRef: 'Harbour', relationKind: 'near', bearing: null, distanceLabel: null },
  ],
  audit: {
    unpositionedCount: 2,
    uncertainCount: 1,
    danglingRelations: [{ id: 'r2', fromRef: 'Old Light', toRef: 'Harbour' }],
  },
};

/**
 * Only a lowercase "harbour" in the text earns a candidate, as with "a harbour tavern".
 */
const setting = (ref: string, eventCount: number, linkedTo: string | null = null): LocationLinkCandidate => ({
  ref,
  eventCount,
  linkedTo,
  candidates: ref.includes('harbour') ? [{ name: 'Harbour', reason: 'contains' }] : [],
});

/**
 * The ditch stays behind the extra rows: with 3000 of them it sits at index 3003. MARA refers to
 * it by this exact text.
 */
export const SETTINGS = [
  setting('the harbour steps at dawn', 4),
  setting('below decks', 3, CABIN.name),
  setting('a harbour tavern', 2),
  ...more((n) => setting(`field ${n}`, 1)),
  setting('a ditch beside the north road', 1),
];

const mover = (entityRef: string, reason: UnplacedMover['reason'], settingRef: string): UnplacedMover => ({
  eventId: 's1',
  seqIndex: 1,
  entityKind: 'character',
  entityRef,
  reason,
  settingRef,
});

export const MARA = mover('Mara', 'no-place-row', 'a ditch beside the north road');
export const UNPLACED = [
  MARA,
  mover('Tobin', 'row-unpositioned', 'Hollow Tor'),
  mover('Ilse', 'no-location', ''),
  ...more((n) => mover(`Reaper ${n}`, 'no-place-row', `field ${n}`)),
];

/**
 * Without a chapter there are no scenes and no movers. With 2, firstSeq is 2, the chapter is c2
 * and Mara is its one mover. Zero would count as no chapter, so numbers start at 1.
 */
function wanted(placeName: string, chapter: number | null): AttentionPlace {
  const scenes = [{ eventId: 's1', seqIndex: 1, title: 'The crossing' }];
  return {
    placeId: placeName,
    placeName,
    reason: '',
    firstSeq: chapter,
    sceneCount: chapter ? 1 : 0,
    chapter: chapter ? { id: `c${chapter}`, title: `Chapter ${chapter}` } : null,
    movers: chapter ? [{ entityKind: 'character', entityRef: 'Mara', scenes }] : [],
  };
}

/**
 * The fixed rows are deliberately out of chapter order. Extra berths run through chapters 3 to 302
 * and then start over, so berth 300 is back in chapter 3.
 */
export const ATTENTION = [
  wanted('Attic', null),
  wanted('Galley', 2),
  wanted('Hold', 1),
  wanted('Bilge', 1),
  ...more((n) => wanted(`Berth ${n}`, 3 + (n % 300))),
];
