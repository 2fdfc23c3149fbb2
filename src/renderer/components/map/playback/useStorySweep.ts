import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { isAtEnd, type SeqRange, type StoryTiming, sweepOf } from '../../../../shared/map/movement/choreography';
import type { GlideBasis } from '../../../../shared/types/timeline/storyClock';
import type { Playhead } from './playhead';

/** A hidden window gets no frames. The first one afterwards must not carry all the minutes in between. */
const LONGEST_STEP_SECONDS = 0.1;

/** Moves the playhead on with every frame while it plays, and stops it at the end. */
export function useStorySweep(input: {
  playhead: Playhead;
  canAnimate: boolean;
  range: SeqRange | null;
  speed: number;
  axis: GlideBasis;
  timing: StoryTiming;
}): { sweepBasis: GlideBasis; storyTimeUnavailable: boolean } {
  const { playhead, canAnimate, range, speed, axis, timing } = input;
  const sweep = useMemo(() => sweepOf(range, timing, axis), [range, timing, axis]);
  const playing = useStore(playhead, (state) => state.playing);

  useEffect(() => {
    if (!playing) return;
    if (!canAnimate || !range) return playhead.pause();
    let lastMs: number | undefined;
    const step = (nowMs: number) => {
      const state = playhead.getState();
      if (!state.playing) return;
      const seconds = Math.min((nowMs - (lastMs ?? nowMs)) / 1000, LONGEST_STEP_SECONDS);
      lastMs = nowMs;
      const seqIndex = sweep.advance(state.seqIndex, seconds * speed);
      if (isAtEnd(seqIndex, range)) playhead.restAt(range.max);
      else playhead.setState({ seqIndex });
      frame = requestAnimationFrame(step);
    };
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, [playhead, playing, canAnimate, range, speed, sweep]);

  return { sweepBasis: sweep.basis, storyTimeUnavailable: axis !== sweep.basis };
}
