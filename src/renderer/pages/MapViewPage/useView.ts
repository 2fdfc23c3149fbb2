import { useState } from 'react';
import { useNavigate } from 'react-router';
import { describeRunOutcome, type RunOutcome } from '../../../shared/ai/runOutcome';
import { framePlaceRoute } from '../../../shared/app/links';
import type { RightTab } from '../../../shared/map/drawing/mapRightTabs';
import { isPositioned } from '../../../shared/map/places/placePositions';
import type { MapPlace } from '../../../shared/types/map/map';
import { heardWhenDone } from '../../components/shared/status/say';

/** What the Locations tab was opened for. */
interface LocationsAsked {
  locateSeed: string | null;
  /** The places under one marker. */
  decomposedIds: readonly string[];
}

const ALL_LOCATIONS: LocationsAsked = { locateSeed: null, decomposedIds: [] };

function useSelection(places: readonly MapPlace[]) {
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [focus, setFocus] = useState<{ id: string; nonce: number } | null>(null);
  const [searchPinnedPlaceId, setSearchPinnedPlaceId] = useState<string | null>(null);

  function handleAuditFocus(id: string): void {
    setSelectedId(id);
    setFocus((last) => ({ id, nonce: (last?.nonce ?? 0) + 1 }));
  }

  function handleSearchArrival(name: string): void {
    const place = places.find((each) => each.name === name);
    if (!place) return;
    setSearchPinnedPlaceId(isPositioned(place) ? null : place.id);
    if (isPositioned(place)) handleAuditFocus(place.id);
    else setSelectedId(place.id);
  }

  return {
    selectedId,
    setSelectedId,
    selected: places.find(({ id }) => id === selectedId) ?? null,
    focus,
    /** Only until it is placed. */
    searchPinnedPlaceId: places.find((place) => place.id === searchPinnedPlaceId && !isPositioned(place))?.id ?? null,
    handleAuditFocus,
    handleSearchArrival,
  };
}

/** Where the author is on the page: her place, her tab, her mode, and what she was last told. */
export function useView(places: readonly MapPlace[]) {
  const navigate = useNavigate();
  const selection = useSelection(places);
  const [{ rightTab, ...locationsAsked }, setTab] = useState({ rightTab: 'inspector' as RightTab, ...ALL_LOCATIONS });
  const [editing, setEditing] = useState(false);
  /** One of the kind `refused` is neutral, and also tells of a success. */
  const [notice, setNotice] = useState<RunOutcome | null>(null);

  const setRightTab = (tab: RightTab, locations?: Partial<LocationsAsked>): void =>
    setTab({ rightTab: tab, ...ALL_LOCATIONS, ...locations });

  /** Runs a write in place of the last notice. Its failure becomes the next. */
  function attempt(write: () => Promise<unknown>): Promise<unknown> {
    setNotice(null);
    return heardWhenDone(write).catch((problem: unknown) => setNotice(describeRunOutcome(problem)));
  }

  function openInInspector(placeId: string): void {
    selection.setSelectedId(placeId);
    setRightTab('inspector');
  }

  /** A place that the globe can't turn to is shown in the Inspector, which can give it a position. */
  function handleSpatialFocus(name: string): void {
    const place = places.find((each) => each.name === name);
    if (!place) return;
    if (isPositioned(place)) selection.handleAuditFocus(place.id);
    else openInInspector(place.id);
  }

  return {
    ...selection,
    ...locationsAsked,
    rightTab,
    setRightTab,
    editing,
    setEditing,
    notice,
    setNotice,
    attempt,
    openInInspector,
    handleSpatialFocus,
    openFrame: (placeId: string, frameId: string) => void navigate(framePlaceRoute(frameId, placeId)),
  };
}

export type View = ReturnType<typeof useView>;
