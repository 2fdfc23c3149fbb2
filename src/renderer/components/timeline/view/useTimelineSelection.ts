import { useState } from 'react';
import { groupHolding } from '../../../../shared/records/variantGroups';
import type { VariantGroup } from '../../../../shared/types/records/variants';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { useRealityStore } from '../../../stores/realityStore';
import { askBeforeLeaving } from '../../../stores/typing';
import { say } from '../../shared/status/say';

export type EditorMode = 'create' | 'edit' | null;
export type TimelineSelection = ReturnType<typeof useTimelineSelection>;

/** The selected event and the editor beside it. A step that would take an open edit away asks first. */
export function useTimelineSelection(
  events: readonly StoryEvent[],
  scenes: readonly VariantGroup[],
  hiddenIds: ReadonlySet<string>,
) {
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [editorMode, setEditorMode] = useState<EditorMode>(null);
  const [focus, setFocus] = useState<{ eventId: string; nonce: number } | null>(null);
  if (selectedId !== null && hiddenIds.has(selectedId) && editorMode !== 'edit') setSelectedId(null);

  /** The form of a new scene belongs to no event, and stays. */
  function select(eventId: string | null, andThen?: () => void): void {
    function leave(): void {
      if (eventId !== selectedId) setEditorMode((mode) => (mode === 'edit' ? null : mode));
      setSelectedId(eventId);
      andThen?.();
    }
    if (editorMode === 'edit' && eventId !== selectedId) askBeforeLeaving({ leave });
    else leave();
  }

  const clearGroup = useRealityStore((store) => store.clearGroup);
  function showAllRealitiesOf(eventId: string): void {
    const group = groupHolding(eventId, scenes);
    if (group) clearGroup(group.key);
  }

  /** An event that a link or a finding names is shown, also when it lies in another reality than the chosen one. */
  function selectAndFocus(eventId: string): void {
    select(eventId, () => {
      if (hiddenIds.has(eventId)) showAllRealitiesOf(eventId);
      setFocus((last) => ({ eventId, nonce: (last?.nonce ?? 0) + 1 }));
      say(`Selected: ${events.find(({ id }) => id === eventId)?.title}.`);
    });
  }

  const place = events.findIndex(({ id }) => id === selectedId);
  return {
    selected: events[place] ?? null,
    position: place + 1,
    editorMode,
    setEditorMode,
    focus,
    select,
    selectAndFocus,
    showAllRealitiesOf,
    beginCreate: () => select(null, () => setEditorMode('create')),
    closeEditorOn(eventId: string | null): void {
      setEditorMode(null);
      setSelectedId(eventId);
    },
  };
}
