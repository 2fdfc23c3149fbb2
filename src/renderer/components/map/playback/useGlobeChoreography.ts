import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import {
  choreographyArrival,
  type DrawnGlyph,
  type DrawnMover,
  globeStaging,
  rangeWithEvents,
} from '../../../../shared/map/movement/choreography';
import type { AssembledMovement } from '../../../../shared/types/map/movement';
import { readStory, type StoryReading, sceneLabelsOf } from './storyReading';
import { type Choreography, useChoreography } from './useChoreography';

export interface GlobeChoreography extends Choreography<DrawnMover, DrawnGlyph> {
  /** Its failure is the caller's. */
  reloadTimeline(): Promise<void>;
  scrubToEvent(eventId: string): void;
  setClipped(clipped: { hidden: number; total: number }): void;
}

function useStoryReading() {
  const [story, setStory] = useState<StoryReading | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const newestTurn = useRef(0);
  const reloadTimeline = useCallback(async () => {
    const turn = ++newestTurn.current;
    const answer = await readStory();
    if (turn === newestTurn.current) setStory(answer);
  }, []);
  useEffect(() => {
    reloadTimeline().catch((problem: unknown) => setFailure(unwrapIpcMessage(problem)));
  }, [reloadTimeline]);
  return { story, error: story ? null : failure, reloadTimeline };
}

/** The globe's playback. `arrivingAt` is the name of a scene at which the playhead is to stand. */
export function useGlobeChoreography({
  movement,
  arrivingAt,
}: {
  movement: AssembledMovement | null;
  arrivingAt: string | null;
}): GlobeChoreography {
  const { story, error, reloadTimeline } = useStoryReading();
  const events = story?.timeline.events;
  const seqRange = movement?.seqRange ?? null;
  const core = useChoreography({
    staging: useMemo(() => globeStaging(movement), [movement]),
    hasMovement: movement !== null,
    story,
    range: useMemo(() => rangeWithEvents(seqRange, events ?? []), [seqRange, events]),
    sceneLabels: useMemo(() => sceneLabelsOf(events && [...events].reverse()), [events]),
  });
  const { playhead } = core;

  const arrivalTarget = useMemo(
    () => (events && arrivingAt ? { sceneName: arrivingAt, arrival: choreographyArrival(events, arrivingAt) } : null),
    [events, arrivingAt],
  );
  const hasStarted = useRef(false);
  useLayoutEffect(() => {
    const seqIndex = arrivalTarget?.arrival.seqIndex ?? null;
    if (seqIndex === null) return;
    hasStarted.current = true;
    playhead.restAt(seqIndex);
  }, [playhead, arrivalTarget]);
  useLayoutEffect(() => {
    if (hasStarted.current || !seqRange) return;
    hasStarted.current = true;
    playhead.restAt(seqRange.min);
  }, [playhead, seqRange]);

  const [awaitedEventId, setAwaitedEventId] = useState<string | null>(null);
  useLayoutEffect(() => {
    if (awaitedEventId === null || !events) return;
    const event = events.find(({ id }) => id === awaitedEventId);
    if (event) playhead.restAt(event.seqIndex);
    setAwaitedEventId(null);
  }, [playhead, awaitedEventId, events]);

  const audit = movement?.audit;
  return {
    ...core,
    error,
    arrivalTarget,
    unplaceable: audit
      ? audit.unlocatedPresence.length + audit.unresolvedPlaces.length + audit.unpositionedPlaces.length
      : 0,
    reloadTimeline,
    scrubToEvent(eventId) {
      playhead.pause();
      setAwaitedEventId(eventId);
    },
    setClipped: (clipped) => playhead.setState({ clipped }),
  };
}
