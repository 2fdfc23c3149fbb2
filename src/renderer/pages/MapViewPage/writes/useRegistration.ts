import { useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import { isPositioned } from '../../../../shared/map/places/placePositions';
import type { GlobeRegistrationPreview } from '../../../../shared/types/map/frames';
import type { MapData } from '../useMapData';
import type { View } from '../useView';

export const isActionable = ({ registrable, willPlace, willRefresh }: GlobeRegistrationPreview): boolean =>
  registrable && willPlace + willRefresh > 0;

/** The offer to put the other places of a local map on the globe, going by those that the author has put there. */
export function useRegistration(map: MapData, { attempt, setNotice }: View) {
  const [offer, setOffer] = useState<GlobeRegistrationPreview | null>(null);
  const [registering, setRegistering] = useState(false);

  async function refreshRegistrationOffer(frameId: string, { always = false } = {}): Promise<void> {
    const preview = await taleweft.frame.previewGlobeRegistration(frameId);
    setOffer(always || isActionable(preview) ? preview : null);
  }

  async function handleApplyRegistration(): Promise<void> {
    if (!offer || registering) return;
    setRegistering(true);
    await attempt(async () => {
      const { placed, refreshed, warnings } = await taleweft.frame.applyGlobeRegistration(offer.rootFrameId);
      setOffer(null);
      const done = `Positioned ${counted(placed + refreshed, 'place')} from the local map of ${offer.rootFrameName}.`;
      setNotice({ kind: 'refused', message: [done, ...warnings].join('\n') });
      await map.rereadPositions();
    });
    setRegistering(false);
  }

  // A map whose places are all on the globe would stand in the way of those that have some to give.
  const onFrames = map.places.filter(({ frames }) => frames.length > 0);
  const firstFrameId = (onFrames.find((place) => !isPositioned(place)) ?? onFrames[0])?.frames[0]?.frameId;
  return {
    offer,
    registering,
    dismiss: () => setOffer(null),
    refreshRegistrationOffer,
    handleApplyRegistration,
    /** Absent while no place is on a local map. */
    handleOfferRegistration:
      firstFrameId === undefined
        ? undefined
        : () => void attempt(() => refreshRegistrationOffer(firstFrameId, { always: true })),
  };
}

export type Registration = ReturnType<typeof useRegistration>;
