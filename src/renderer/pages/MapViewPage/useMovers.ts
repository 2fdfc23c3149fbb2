/*
 * Ties the playback of the movers to the editor of their stops. The choreography is made from the
 * movement that was read, the editor works on that choreography, and after a change `rereadMap`
 * brings movement, audit and timeline up to date together. A finding leads into both: it moves the
 * playback first and then opens the stop.
 */
import { useMemo, useState } from 'react';
import { TIMELINE_TAB } from '../../../shared/app/links';
import type { FindingEnd } from '../../../shared/audits/findingEnds';
import { moverKeyOf } from '../../../shared/map/movement/moverKeys';
import type { SpatialFinding } from '../../../shared/types/audits/audit';
import { useNamedOnly } from '../../components/map/findings/useNamedOnly';
import { useMoverEditor } from '../../components/map/movers/useMoverEditor';
import { useGlobeChoreography } from '../../components/map/playback/useGlobeChoreography';
import { useAddressKeys } from '../../hooks/useAddressKeys';
import type { Gestures } from './useGestures';
import type { MapData } from './useMapData';
import type { View } from './useView';

/** Those who travel on the globe: their playback, the editor of their stops, and the way to it from a finding. */
export function useMovers(map: MapData, view: View, { moveArmed, setMoveArmed }: Gestures) {
  const choreo = useGlobeChoreography({ movement: map.movement, arrivingAt: useAddressKeys().keys.get('scene') });
  const nameById = useMemo(() => new Map(map.places.map(({ id, name }) => [id, name])), [map.places]);
  const [findingNote, setFindingNote] = useState<string | null>(null);

  async function rereadMap(): Promise<void> {
    // If one of these fails, the whole reread rejects to its caller and the panels aren't
    // refreshed.
    await Promise.all([map.rereadMovement(), map.readAudit(), choreo.reloadTimeline()]);
    // A stop may be set at words that name no place, which the Scenes tab then lists.
    void map.refreshPanels();
  }

  const moverEd = useMoverEditor({
    c: choreo,
    // Undefined for an id that is not among the places, also while they are still unread.
    nameOfPlace: (placeId) => nameById.get(placeId),
    reread: rereadMap,
    openTimelineTab: () => view.setRightTab(TIMELINE_TAB),
    moveArmed,
    setMoveArmed,
    onSaved: (message) => view.setNotice({ kind: 'refused', message }),
  });

  async function handleOpenFindingEnd(finding: SpatialFinding, end: FindingEnd): Promise<void> {
    // The old note goes first, so it doesn't stand beside the new finding while the editor is
    // still opening the stop.
    setFindingNote(null);
    choreo.scrubToEvent(end.eventId);
    setFindingNote(await moverEd.openStopFor(moverKeyOf(finding), end));
  }

  return { choreo, moverEd, named: useNamedOnly(rereadMap), rereadMap, findingNote, handleOpenFindingEnd };
}

export type Movers = ReturnType<typeof useMovers>;
