/*
 * Gathers what still waits for a position into one ordered, searchable and shortened list of dots,
 * and puts the state of that list into words. Unpositioned places and stranded movers become dots
 * separately, are sorted separately and are then joined, places first, before the search and the
 * cut. The sentence is built from the finished contents. Demand is counted apart from this: a
 * caller runs demandOf first and hands its map in, or leaves it out.
 */
import { inNameOrder } from '../../common/collator';
import { counted } from '../../common/counted';
import { groupBy } from '../../common/groupBy';
import { filterList, type ListNoun, type ListSlice, listFilterSentence } from '../../common/listSearch';
import type { MapPlace } from '../../types/map/map';
import type { UnplacedMover } from '../../types/map/movement';
import { isPositioned } from '../places/placePositions';

/** What the globe can't draw as a dot: places without a position, and movers on words that name no place. */

export const UNPLACED_BOX_VISIBLE = 12;
const UNPLACED_BOX_NOUN: ListNoun = { one: 'dot', many: 'dots' };

export type UnplacedBoxDot = {
  key: string;
  label: string;
  /** How many stranded appearances a position for it would free. */
  demand: number;
  pinned?: true;
} & ({ kind: 'place'; draggable: true; placeId: string } | { kind: 'stranded'; draggable: false; settingRef: string });

export interface UnplacedBoxContents extends Omit<ListSlice<UnplacedBoxDot>, 'rows'> {
  dots: UnplacedBoxDot[];
  /** Those that the search keeps, and that are not shown. */
  remainder: number;
  places: number;
  stranded: number;
  /** Appearances in scenes that name no place at all: the Movers tab has them. */
  withoutSetting: number;
  orderedBy: 'demand' | 'alphabetical';
}

interface BoxInput {
  places: readonly Pick<MapPlace, 'id' | 'name' | 'lat' | 'lon'>[];
  unplaced: readonly UnplacedMover[];
  /**
   * Its mere presence sets orderedBy to 'demand', even if the map is empty. Without it each place
   * has demand 0, so the order falls through to the names.
   */
  demandByPlaceId?: ReadonlyMap<string, number> | undefined;
  visible?: number;
  pinnedPlaceId?: string | null | undefined;
  query?: string;
}

/**
 * A negative result puts dot first, and a 0 passes on to the next rule. With demands 5 and 2 the
 * second rule gives 2 - 5 = -3, so the 5 leads, unless the other one is pinned.
 */
const inBoxOrder = (dot: UnplacedBoxDot, otherDot: UnplacedBoxDot): number =>
  Number(otherDot.pinned ?? false) - Number(dot.pinned ?? false) ||
  otherDot.demand - dot.demand ||
  inNameOrder(dot.label, otherDot.label);

const placeDots = ({ places, demandByPlaceId, pinnedPlaceId }: BoxInput): UnplacedBoxDot[] =>
  places
    .filter((place) => !isPositioned(place))
    .map(({ id, name }) => ({
      kind: 'place',
      key: `place:${id}`,
      label: name,
      demand: demandByPlaceId?.get(id) ?? 0,
      draggable: true,
      placeId: id,
      ...(id === pinnedPlaceId && { pinned: true }),
    }));

/** One for each mover, with the words of its first such scene. */
function strandedDots({ unplaced }: BoxInput): UnplacedBoxDot[] {
  // The map keeps the order of insertion and the first entry for a key stays, so a mover stranded
  // in three scenes gives one dot with the first scene's words. The kind is part of the key, so
  // that a same-named mover of another kind keeps its own dot.
  const dots = new Map<string, UnplacedBoxDot>();
  for (const { reason, entityKind, entityRef, settingRef } of unplaced) {
    const key = `stranded:${entityKind}:${entityRef}`;
    if (reason !== 'no-place-row' || dots.has(key)) continue;
    dots.set(key, { kind: 'stranded', key, label: entityRef, demand: 0, draggable: false, settingRef });
  }
  return [...dots.values()];
}

export function unplacedBoxContents(input: BoxInput): UnplacedBoxContents {
  const { query = '', visible = UNPLACED_BOX_VISIBLE } = input;
  const places = placeDots(input).sort(inBoxOrder);
  const stranded = strandedDots(input).sort(inBoxOrder);
  // A stranded dot is also found by the words of its setting, which its label doesn't show.
  const { rows, ...slice } = filterList([...places, ...stranded], query, (dot) =>
    dot.kind === 'place' ? [dot.label] : [dot.label, dot.settingRef],
  );
  // The cut comes after the search, so that a match far down the list can still appear. With 15
  // matches and 12 visible, remainder is 3.
  const dots = rows.slice(0, visible);
  return {
    ...slice,
    dots,
    remainder: rows.length - dots.length,
    places: places.length,
    stranded: stranded.length,
    withoutSetting: input.unplaced.filter(({ reason }) => reason === 'no-location').length,
    orderedBy: input.demandByPlaceId ? 'demand' : 'alphabetical',
  };
}

export function unplacedBoxSentence(contents: UnplacedBoxContents, totalPlaces: number): string {
  const { total, places, stranded, withoutSetting, reason } = contents;
  if (total === 0 && withoutSetting > 0) {
    const ofPlaces = totalPlaces === 0 ? 'This series has no places on the map yet' : 'Every place has a position';
    return `${ofPlaces}. ${counted(withoutSetting, 'appearance')} in scenes without a setting ${withoutSetting === 1 ? 'waits' : 'wait'} on the Movers tab.`;
  }
  if (totalPlaces === 0) {
    const consequence = total > 0 ? ', so nobody can be drawn there.' : ' — nothing is waiting to be positioned.';
    return `This series has no places on the map yet${consequence}`;
  }
  // Here withoutSetting is 0 too, or the first branch would have returned; otherwise this sentence
  // would hide appearances that still wait.
  if (total === 0)
    return 'Every place on the map has a position, and every character can be drawn. Nothing is waiting.';
  const ofSearch = listFilterSentence(contents, UNPLACED_BOX_NOUN);
  const ofPlaces = `${places} ${places === 1 ? 'place is' : 'places are'} not on the globe yet — drag one onto the map to place it.`;
  const ofStranded = `${stranded} ${stranded === 1 ? 'character is' : 'characters are'} stranded on wording that names no place, so ${stranded === 1 ? 'it' : 'they'} cannot be dropped anywhere yet.`;
  // The counts of places and stranded were taken before the search, so they describe the whole
  // box. When the search matches nothing they are left out, and only the sentence about the search
  // remains.
  const population = reason === 'no-matches' ? [] : [places > 0 && ofPlaces, stranded > 0 && ofStranded];
  return [...population, ofSearch].filter(Boolean).join(' ');
}

/** For each place, how many appearances wait only for its position. */
export function demandOf(places: BoxInput['places'], unplaced: readonly UnplacedMover[]): Map<string, number> {
  // Scene wording and place names must go through the same key to meet: " The Docks" and "the
  // docks" both become "the docks". Two places whose names share a key are each given the full
  // count.
  const keyOf = (words: string): string => words.trim().toLowerCase();
  const waitingMovers = groupBy(
    unplaced.filter(({ reason }) => reason === 'row-unpositioned'),
    ({ settingRef }) => keyOf(settingRef),
  );
  return new Map(places.map(({ id, name }) => [id, waitingMovers.get(keyOf(name))?.length ?? 0]));
}
