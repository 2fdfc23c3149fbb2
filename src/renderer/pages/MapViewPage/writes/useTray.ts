import { useMemo } from 'react';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import type { MapPlace } from '../../../../shared/types/map/map';
import type { UnplacedMover } from '../../../../shared/types/map/movement';
import { trayRowKey } from '../../../components/map/places/UnplacedTray';
import type { Gestures } from '../useGestures';
import type { MapData } from '../useMapData';
import type { View } from '../useView';
import type { Placing } from './usePlacing';
import type { SceneLinks } from './useSceneLinks';

/** Arming a row of the Movers tab, and the way out that each row offers. */
export function useTray(
  { places, unplaced }: MapData,
  view: View,
  { unplacedKey, setUnplacedKey }: Gestures,
  { placement, links }: { placement: Placing; links: SceneLinks },
) {
  const handleArmUnplaced = (row: UnplacedMover) => setUnplacedKey(trayRowKey(row));

  /** A scene's words can be connected to a place that only a local map has a position for. */
  async function placeBehind(words: string): Promise<MapPlace | undefined> {
    const place = places.find(({ name }) => name === words);
    if (place) return place;
    const connected = (await taleweft.map.linkCandidates()).find(({ ref }) => norm(ref) === norm(words));
    return places.find(({ name }) => name === connected?.linkedTo);
  }

  function handlePlaceOnGlobeFromTray(words: string): void {
    setUnplacedKey(null);
    void view.attempt(async () => {
      const place = await placeBehind(words);
      if (place) {
        placement.handlePlaceRequest(place.id);
        return;
      }
      view.setNotice({
        kind: 'failed',
        message: `No place on this map is named “${words}”, so there is nothing to position yet. Connect this scene’s setting to a place on the Scenes tab first.`,
      });
    });
  }

  function handleConnectWordsFromTray(row: UnplacedMover): void {
    handleArmUnplaced(row);
    view.setEditing(true);
    view.setRightTab('scenes');
    links.goToWords(row.settingRef);
  }

  return {
    /** Gone as soon as the mover can be drawn. */
    selectedUnplacedRow: useMemo(
      () => (unplacedKey && unplaced.find((row) => trayRowKey(row) === unplacedKey)) || null,
      [unplaced, unplacedKey],
    ),
    handleSelectUnplaced: (row: UnplacedMover) =>
      trayRowKey(row) === unplacedKey ? setUnplacedKey(null) : handleArmUnplaced(row),
    handleArmUnplaced,
    handlePlaceOnGlobeFromTray,
    handleConnectWordsFromTray,
  };
}
