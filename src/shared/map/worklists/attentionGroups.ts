import { inNameOrder } from '../../common/collator';
import { groupBy } from '../../common/groupBy';
import type { AttentionPlace } from '../../types/map/frameMovement';

/** The places that a local map can't show, by the chapter in which each is first needed. */

export const SORTS = { story: 'Story order', name: 'Name', characters: 'Most characters' };
export type AttentionSort = keyof typeof SORTS;

const NO_CHAPTER = { key: 'no-chapter', title: 'In no chapter' };

type Order = (place: AttentionPlace, otherPlace: AttentionPlace) => number;

/** Stands for a place in the story that is after all others; two of them still subtract to 0. */
const LAST = Number.MAX_VALUE;

const byPlaceName: Order = (one, other) => inNameOrder(one.placeName, other.placeName);
const inStoryOrder: Order = (place, otherPlace) =>
  (place.firstSeq ?? LAST) - (otherPlace.firstSeq ?? LAST) || byPlaceName(place, otherPlace);

function compare(sort: AttentionSort): Order {
  if (sort === 'name') return byPlaceName;
  if (sort === 'story') return inStoryOrder;
  return (one, other) => other.movers.length - one.movers.length || inStoryOrder(one, other);
}

export interface AttentionGroup {
  key: string;
  title: string;
  /** Of its earliest scene. */
  first: number;
  rows: AttentionPlace[];
}

export const attentionGroups = (places: readonly AttentionPlace[], sort: AttentionSort): AttentionGroup[] =>
  [...groupBy(places, ({ chapter }) => chapter?.id ?? NO_CHAPTER.key)]
    .map(([key, rows]) => ({
      key,
      title: rows[0]?.chapter?.title || NO_CHAPTER.title,
      first: key === NO_CHAPTER.key ? Infinity : Math.min(...rows.map(({ firstSeq }) => firstSeq ?? LAST)),
      rows: rows.sort(compare(sort)),
    }))
    .sort((one, other) => one.first - other.first);
