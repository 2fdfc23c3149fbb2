import { useLayoutEffect, useMemo, useRef } from 'react';
import { type FrameGlyph, type FrameMover, frameStaging } from '../../../../shared/map/movement/choreography';
import type { FrameMovement } from '../../../../shared/types/map/frameMovement';
import { type StoryReading, sceneLabelsOf } from './storyReading';
import { type Choreography, useChoreography } from './useChoreography';

/** The playback of a local map. Another map starts at its first scene; the same one, read again, keeps its position. */
export function useFrameChoreography({
  movement,
  story,
  error,
}: {
  movement: FrameMovement | null;
  story: StoryReading | null;
  error: string | null;
}): Choreography<FrameMover, FrameGlyph> {
  const range = movement?.seqRange ?? null;
  const core = useChoreography({
    staging: useMemo(() => frameStaging(movement), [movement]),
    hasMovement: movement !== null,
    story,
    range,
    sceneLabels: useMemo(() => sceneLabelsOf(story?.timeline.events), [story]),
  });

  const playedFrameId = movement?.seqRange ? movement.frameId : null;
  const startedFrameId = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (startedFrameId.current === playedFrameId) return;
    startedFrameId.current = playedFrameId;
    core.closeGlyph();
    core.reset();
  });

  return { ...core, error, arrivalTarget: null, unplaceable: 0 };
}
