import { useEffect, useState } from 'react';
import type { FrameAssembly } from '../../../shared/types/map/frames';
import type { Point } from '../../../shared/types/map/map';
import type { LocalMapOptions, MapSelection } from '../../components/map/local/useLocalMap/options';
import { useArmed } from '../../components/map/useArmed';
import { useAddressKeys } from '../../hooks/useAddressKeys';

/** `id` is that of a place, or `BIBLE_KEY` and the name of a location that has none yet. */
type Gesture = { kind: 'placing'; id: string } | { kind: 'move'; moverKey: string };

/** What is selected on the map, where it looks, and what the next click on it will do. Only edit mode outlasts a frame. */
export function useMapView(frameId: string | null, data: FrameAssembly | null) {
  const [editing, setEditing] = useState(false);
  const [selected, setSelected] = useState<MapSelection | null>(null);
  const [group, setGroup] = useState<readonly string[] | null>(null);
  const [focus, setFocus] = useState<LocalMapOptions['focus']>(null);
  const [focusPoint, setFocusPoint] = useState<LocalMapOptions['focusPoint']>(null);
  const [fitNonce, setFitNonce] = useState(0);
  const { armed, arm, disarm } = useArmed<Gesture>({ escapeInFields: false, onIdleEscape: () => handleSelect(null) });

  function handleSelect(selection: MapSelection | null): void {
    setGroup((ids) => (selection?.kind === 'place' && ids?.includes(selection.id) ? ids : null));
    setSelected(selection);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each frame
  useEffect(() => {
    handleSelect(null);
    setFocus(null);
    setFocusPoint(null);
    disarm();
  }, [frameId]);

  function showPlace(id: string): void {
    handleSelect({ kind: 'place', id });
    setFocus({ kind: 'place', id, nonce: Date.now() });
  }
  const { replaceKeys } = useAddressKeys((keys) => {
    const id = keys.get('place');
    if (id === null || !data) return;
    if (data.places.some((place) => place.id === id)) showPlace(id);
    replaceKeys({ frame: data.frame.id });
  }, data !== null);

  return {
    editing,
    setEditing(on: boolean): void {
      setEditing(on);
      if (on) return;
      setGroup(null);
      disarm('placing');
    },
    selected,
    handleSelect,
    group,
    setGroup,
    placing: armed?.kind === 'placing' ? armed.id : null,
    setPlacing: (id: string | null) => (id === null ? disarm('placing') : arm({ kind: 'placing', id })),
    moveArmed: armed?.kind === 'move' ? armed.moverKey : null,
    setMoveArmed: (moverKey: string | null) => (moverKey === null ? disarm('move') : arm({ kind: 'move', moverKey })),
    showPlace,
    focus,
    focusPoint,
    centreOn: ([x, y]: Readonly<Point>, minZoom?: number) => setFocusPoint({ x, y, minZoom, nonce: Date.now() }),
    fitNonce,
    fit: () => setFitNonce((nonce) => nonce + 1),
  };
}

export type MapView = ReturnType<typeof useMapView>;
