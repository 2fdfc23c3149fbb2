/*
 * Passes the places to two list panels and leads from a row to the globe or the Inspector.
 */
import { useMemo } from 'react';
import { LocationListPanel } from '../../../components/map/places/LocationListPanel';
import { PlaceSourcesPanel } from '../../../components/map/places/PlaceSourcesPanel';
import type { Jobs } from '../useGlobePage';

/** The two tabs that list the places, and write nothing. */

export function SourcesTab({ map: { data, explanations }, view }: Jobs<'map' | 'view'>) {
  // Stays null while the explanations are unread, so the panel can tell that from an empty map.
  const explanationById = useMemo(
    () => explanations && new Map(explanations.map((why) => [why.placeId, why])),
    [explanations],
  );
  return (
    <PlaceSourcesPanel
      data={data}
      explanations={explanationById}
      onFocus={view.handleAuditFocus}
      onOpenInspector={view.openInInspector}
    />
  );
}

/**
 * `armedId` may be a place's id or the key of a location without a place. Clearing the restriction
 * opens the same tab without options, which also resets the search seed.
 */
export const LocationsTab = ({ map, view, gestures, placement }: Jobs<'map' | 'view' | 'gestures' | 'placement'>) => (
  <LocationListPanel
    data={map.data}
    frames={map.frames}
    bibleOnly={map.bibleOnly}
    seedQuery={view.locateSeed}
    restrictToIds={view.decomposedIds}
    editing={view.editing}
    armedId={gestures.placing?.id ?? null}
    onFocus={view.handleAuditFocus}
    onOpenInspector={view.openInInspector}
    onClearRestrict={() => view.setRightTab('locations')}
    onArmPlace={placement.handleArmPlace}
    onArmBible={placement.handleArmBible}
  />
);
