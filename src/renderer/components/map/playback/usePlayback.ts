import { useState } from 'react';
import { useStore } from 'zustand';
import { isAtEnd, type SeqRange, type StoryTiming } from '../../../../shared/map/movement/choreography';
import { createPlayhead } from './playhead';
import { useStorySweep } from './useStorySweep';
import { useSweepAxis } from './useSweepAxis';

/** The playhead of a map and its controls. `scenes` are the positions at which somebody has a stop. */
export function usePlayback(range: SeqRange | null, scenes: readonly number[], timing: StoryTiming) {
  const [playhead] = useState(createPlayhead);
  const playing = useStore(playhead, (state) => state.playing);
  const [speed, setSpeed] = useState(1);
  const [sweepAxis, setSweepAxis] = useSweepAxis();
  const canAnimate = range !== null && range.max > range.min && scenes.length >= 2;
  const reading = useStorySweep({ playhead, canAnimate, range, speed, axis: sweepAxis, timing });

  function togglePlay(): void {
    const state = playhead.getState();
    if (state.playing || !range) {
      playhead.pause();
      return;
    }
    if (isAtEnd(state.seqIndex, range)) playhead.restAt(range.min);
    playhead.setState({ playing: true });
  }

  function stepScene(direction: 1 | -1): void {
    const { seqIndex } = playhead.getState();
    const scene = direction > 0 ? scenes.find((each) => each > seqIndex) : scenes.findLast((each) => each < seqIndex);
    playhead.restAt(scene ?? seqIndex);
  }

  return {
    playhead,
    range,
    scenes,
    canAnimate,
    playing,
    speed,
    setSpeed,
    togglePlay,
    stepScene,
    reset: () => playhead.restAt(range?.min ?? playhead.getState().seqIndex),
    scrubTo: playhead.restAt,
    sweepAxis,
    setSweepAxis,
    ...reading,
    storyTimeOffered: timing.span !== null,
  };
}

export type Playback = ReturnType<typeof usePlayback>;
