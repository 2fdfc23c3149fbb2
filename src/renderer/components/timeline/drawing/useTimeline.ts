import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { arrangeTimeline, type TimelineInputs, wholeSpanOf } from '../../../../shared/timeline/layout/arrangement';
import type { EventOverride, StoryEvent, TimelineLayout } from '../../../../shared/types/timeline/timeline';
import { useCanvasTextScale } from '../../../appearance';
import { useCanvasPalette } from '../../../canvasPalette';
import { type Scene, TimelineSurface } from './TimelineSurface';

/** Hand over the same lists and sets as long as nothing changes: each new one arranges all events anew. */
export interface TimelineOptions extends TimelineInputs {
  /** For a host that keeps the selection. Without it the drawing keeps its own. */
  selectedId?: string | null;
  /** Every new nonce selects and centres the event. */
  focus?: { eventId: string; nonce: number } | null;
  playhead?: number | null | undefined;
  onSelect?(event: StoryEvent | null): void;
  onLayoutCommit?(overrides: EventOverride[]): void;
}

/** The saved positions, under those that were dragged since they were handed over. */
function useDrops(saved: TimelineLayout | undefined) {
  const [drops, setDrops] = useState<{ over: typeof saved; layout: TimelineLayout } | null>(null);
  const layout = drops && drops.over === saved ? drops.layout : saved;
  const drop = ({ eventId, seqIndex }: EventOverride) =>
    setDrops({ over: saved, layout: { ...layout, [eventId]: seqIndex } });
  return { layout, drop };
}

/** Draws the timeline into an element that is there from the start, has a height of its own and scrolls vertically. */
export function useTimeline(container: RefObject<HTMLElement | null>, options: TimelineOptions): void {
  const { events, tracks, reveal, ordering = 'fabula', toldRank, variantGroups, focus, playhead } = options;
  const { hiddenEventIds, filteredOutEventIds, hiddenTrackKeys } = options;
  const { layout, drop } = useDrops(options.layout);
  const arrangement = useMemo(
    () =>
      arrangeTimeline({
        events,
        tracks,
        layout,
        reveal,
        ordering,
        toldRank,
        variantGroups,
        hiddenEventIds,
        filteredOutEventIds,
        hiddenTrackKeys,
      }),
    [
      events,
      tracks,
      layout,
      reveal,
      ordering,
      toldRank,
      variantGroups,
      hiddenEventIds,
      filteredOutEventIds,
      hiddenTrackKeys,
    ],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a drop at the edge must not move everything else
  const wholeSpan = useMemo(() => wholeSpanOf(arrangement), [events, ordering]);

  const [ownId, setOwnId] = useState<string | null>(null);
  const { selectedId = ownId } = options;
  const selected = useMemo(() => events.find(({ id }) => id === selectedId) ?? null, [events, selectedId]);
  const [palette, textScale] = [useCanvasPalette(), useCanvasTextScale()];

  const onSelect = useEffectEvent((event: StoryEvent | null) => {
    setOwnId(event?.id ?? null);
    options.onSelect?.(event);
  });
  const onDrop = useEffectEvent((override: EventOverride) => {
    drop(override);
    options.onLayoutCommit?.([override]);
  });

  const surface = useRef<TimelineSurface | null>(null);
  useLayoutEffect(() => {
    if (!container.current) return;
    const draggable = ordering === 'fabula';
    const scene: Scene = { arrangement, wholeSpan, selected, palette, textScale, draggable, onSelect, onDrop };
    surface.current ??= new TimelineSurface(container.current, scene);
    surface.current.show(scene);
  }, [container, arrangement, wholeSpan, selected, palette, textScale, ordering]);
  useLayoutEffect(
    () => () => {
      surface.current?.close();
      surface.current = null;
    },
    [],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the two orders have scales of their own
  useLayoutEffect(() => surface.current?.showSpan(null), [ordering]);
  useLayoutEffect(() => surface.current?.movePlayhead(playhead ?? Number.NaN), [playhead]);

  const focusOn = useEffectEvent((eventId: string) => {
    const event = events.find(({ id }) => id === eventId);
    if (!event) return;
    onSelect(event);
    surface.current?.focusOn(event);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same event can be asked for again
  useEffect(() => {
    if (focus) focusOn(focus.eventId);
  }, [focus?.nonce]);
}
