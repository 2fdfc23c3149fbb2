import type { PlaceKind } from '../../../../shared/types/map/map';
import type { LatLon } from '../../../components/map/globe/useGlobe/options';
import type { MapData } from '../useMapData';
import type { View } from '../useView';

export const PLACE_GONE = 'That place is no longer on the map, so nothing was changed.';

/** The edits of a place that is on the map. */
export function usePlaceWrites(map: MapData, { attempt, setNotice, setSelectedId }: View) {
  const edit = (write: () => Promise<unknown>, reread: () => Promise<void>): void =>
    void attempt(async () => {
      if ((await write()) === null) setNotice({ kind: 'failed', message: PLACE_GONE });
      await reread();
    });

  /** Also after a failure the map is read again: a marker must not stay where it was dropped and isn't stored. */
  const handlePlaceCommit = (moves: ({ placeId: string } & LatLon)[]): void =>
    void attempt(async () => {
      try {
        for (const { placeId, lat, lon } of moves) {
          if (!(await taleweft.map.setPosition({ id: placeId, lat, lon }))) throw new Error(PLACE_GONE);
        }
      } finally {
        await map.rereadPositions();
      }
    });

  async function merge(ref: string, placeName: string): Promise<void> {
    const linked = await taleweft.map.linkLocation({ ref, placeName });
    if (!linked.ok) throw new Error(linked.reason || 'Could not link those two places.');
  }

  return {
    handlePlaceCommit,
    handleSetPlaceKind: (id: string, placeKind: PlaceKind) =>
      edit(() => taleweft.map.setPlaceKind({ id, placeKind }), map.rereadModel),
    handleSetPlaceTerrain: (id: string, terrain: string) =>
      edit(() => taleweft.map.setPlaceTerrain({ id, terrain }), map.rereadModel),
    handleSetCanon: (id: string, canon: boolean) =>
      edit(() => taleweft.map.setCanon({ id, canon }), map.rereadPositions),
    handleClearPosition: (id: string) => edit(() => taleweft.map.clearPosition({ id }), map.rereadPositions),
    handleSetExactPosition: (id: string, lat: number, lon: number) =>
      edit(() => taleweft.map.setPosition({ id, lat, lon }), map.rereadPositions),
    handleMerge: (aName: string, bName: string) => edit(() => merge(aName, bName), map.refreshPanels),
    handleUnmerge: (placeName: string, ref: string) =>
      edit(() => taleweft.map.unlinkLocation({ ref, placeName }), map.refreshPanels),
    handleRemovedNew(): void {
      setSelectedId(null);
      void attempt(map.rereadPositions);
    },
  };
}
