import { inNameOrder } from '../../common/collator';
import type { BibleOnlyLocation } from '../../types/map/frames';
import type { MapPlace } from '../../types/map/map';

/** Before the name of a location that has no place yet, where a place would be named by its id. */
export const BIBLE_KEY = 'bible:';

/** A place, or a location of the bible, that could be put on a local map. */
export interface PlacementRow {
  key: string;
  name: string;
  placeId: string | null;
}

export const placementRows = (
  places: readonly Pick<MapPlace, 'id' | 'name'>[],
  bibleOnly: readonly Pick<BibleOnlyLocation, 'name'>[],
): PlacementRow[] =>
  [
    ...places.map(({ id, name }) => ({ key: `place:${id}`, name, placeId: id })),
    ...bibleOnly.map(({ name }) => ({ key: BIBLE_KEY + name, name, placeId: null })),
  ].sort((one, other) => inNameOrder(one.name, other.name));
