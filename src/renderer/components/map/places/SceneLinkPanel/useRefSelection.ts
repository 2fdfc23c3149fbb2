import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { pruneSelection, selectAllVisible, toggleRef } from '../../../../../shared/map/places/refBatch';
import type { LocationLinkCandidate } from '../../../../../shared/types/map/places';
import type { Ticks } from '../../../shared/lists/useTicks';

type Selection = { selected: ReadonlySet<string>; anchorIndex: number | null };

const NOTHING: Selection = { selected: new Set(), anchorIndex: null };

/**
 * The settings that are ticked for one batch. Unlike the ticks of other lists, one that a search hides is gone for
 * good, and so is one that has been connected: the page counts rows for exactly what "Assign" would write.
 */
export function useRefSelection(
  visible: readonly LocationLinkCandidate[],
  onSelectionChange: (refs: string[]) => void,
): Ticks<LocationLinkCandidate> & { selected: ReadonlySet<string> } {
  const [{ selected, anchorIndex }, setSelection] = useState(NOTHING);
  const [madeAmong, setMadeAmong] = useState(visible);
  if (madeAmong !== visible) {
    setMadeAmong(visible);
    const visibleRefs = pruneSelection(selected, visible);
    setSelection({ selected: visibleRefs.size === selected.size ? selected : visibleRefs, anchorIndex: null });
  }

  const report = useEffectEvent(onSelectionChange);
  useEffect(() => {
    report([...selected]);
  }, [selected]);

  const selectable = useMemo(() => selectAllVisible(visible), [visible]);
  function toggle(ref: string, shiftKey: boolean): void {
    const index = visible.findIndex((row) => row.ref === ref);
    setSelection(toggleRef(selected, visible, index, shiftKey, anchorIndex));
  }

  return {
    selected,
    rows: visible.filter(({ ref }) => selected.has(ref)),
    shownCount: selectable.size,
    hiddenCount: 0,
    has: (ref) => selected.has(ref),
    toggle: (ref) => toggle(ref, false),
    extendTo: (ref) => toggle(ref, true),
    add: (refs) => setSelection({ selected: pruneSelection(new Set([...selected, ...refs]), visible), anchorIndex }),
    toggleShown: () =>
      setSelection(selected.size === selectable.size ? NOTHING : { selected: selectable, anchorIndex: null }),
    clear: () => setSelection(NOTHING),
  };
}
