import { useState } from 'react';
import { placementLanding } from '../../../../shared/map/worklists/placementLanding';
import { BIBLE_KEY } from '../../../../shared/map/worklists/placementRows';
import type { MapPlace } from '../../../../shared/types/map/map';
import type { LatLon } from '../../../components/map/globe/useGlobe/options';
import type { Gestures } from '../useGestures';
import type { MapData } from '../useMapData';
import type { View } from '../useView';
import { PLACE_GONE } from './usePlaceWrites';
import type { Registration } from './useRegistration';

/** Putting a place, or a location of the bible, where the author points. */
export function usePlacing(map: MapData, view: View, gestures: Gestures, registration: Registration) {
  const { placing } = gestures;
  const [placeSeveral, setPlaceSeveral] = useState(false);
  const [justPlaced, setJustPlaced] = useState<ReadonlySet<string>>(new Set());

  const handleArmPlace = (id: string, name: string) => gestures.arm({ kind: 'placing', id, name, bible: false });
  const handleArmBible = (name: string) => gestures.arm({ kind: 'placing', id: BIBLE_KEY + name, name, bible: true });

  function handlePlaceRequest(placeId: string): void {
    const place = map.places.find(({ id }) => id === placeId);
    if (place) handleArmPlace(place.id, place.name);
  }

  async function putAt({ id, name, bible }: NonNullable<typeof placing>, point: LatLon): Promise<MapPlace | null> {
    if (bible) {
      const { place, refused } = await taleweft.map.placeBibleLocation({ name, ...point });
      if (refused) view.setNotice({ kind: 'refused', message: `${name} was not placed: ${refused}.` });
      return place;
    }
    const place = await taleweft.map.setPosition({ id, ...point });
    if (!place) view.setNotice({ kind: 'failed', message: PLACE_GONE });
    return place;
  }

  function handlePlacePick(point: LatLon): void {
    if (!placing) return;
    gestures.disarm('placing');
    void view.attempt(async () => {
      const place = await putAt(placing, point);
      const landing = placementLanding(placeSeveral);
      // Before the map is read again, or the row would leave its list for a moment.
      if (place && landing.retainRow) setJustPlaced((ids) => new Set(ids).add(place.id));
      await map.rereadPositions();
      if (!place) return;
      view.handleAuditFocus(place.id);
      if (landing.rightTab) view.setRightTab(landing.rightTab);
      if (place.frames[0]) await registration.refreshRegistrationOffer(place.frames[0].frameId);
    });
  }

  function handleBoxDropAt(point: LatLon): void {
    gestures.setBoxDragging(false);
    handlePlacePick(point);
  }

  return {
    placeSeveral,
    justPlaced,
    switchPlaceSeveral(isOn: boolean): void {
      setPlaceSeveral(isOn);
      setJustPlaced(new Set());
    },
    handleArmPlace,
    handleArmBible,
    handlePlaceRequest,
    handlePlacePick,
    handleBoxDropAt,
  };
}

export type Placing = ReturnType<typeof usePlacing>;
