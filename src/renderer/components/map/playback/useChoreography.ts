import { useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import type { CarrierGlyph } from '../../../../shared/map/movement/carrierRoster';
import {
  type ChoreographyArrival,
  createStageReader,
  type MoverOnLeg,
  movementScenes,
  type SeqRange,
  type Stage,
  type Staging,
  storyTimingOf,
} from '../../../../shared/map/movement/choreography';
import { moverKeyOf } from '../../../../shared/map/movement/moverKeys';
import type { StopWaypoint } from '../../../../shared/map/movement/moverStops';
import { voyageSpansFrom } from '../../../../shared/timeline/glideParameter';
import type { WhatIfs } from '../../../../shared/timeline/whatIfs';
import type { StoryEvent, TimelineLayout } from '../../../../shared/types/timeline/timeline';
import type { MoverFeed } from '../drawing/options';
import type { StoryReading } from './storyReading';
import { type Playback, usePlayback } from './usePlayback';

const NO_EVENTS: readonly StoryEvent[] = [];
const NO_LAYOUT: TimelineLayout = {};
const NO_WHAT_IFS: WhatIfs = new Map();

/** The story as a map plays it. It doesn't change while the playhead moves: `useStage` and `moverFeed` follow that. */
export interface Choreography<Mover = MoverOnLeg, Glyph = unknown> extends Playback {
  timeline: StoryReading['timeline'] | null;
  /** Those of the timeline; none until it is read. */
  events: readonly StoryEvent[];
  timelineLayout: TimelineLayout;
  error: string | null;
  ready: boolean;
  /** It is ready, and nobody moves. */
  isEmpty: boolean;
  arrivalTarget: { sceneName: string; arrival: ChoreographyArrival } | null;
  /** How many presences and places can't be plotted. */
  unplaceable: number;
  stageAt(seqIndex: number): Stage<Mover, Glyph>;
  moverFeed: MoverFeed<Mover, Glyph>;
  waypointsOf(moverKey: string): readonly StopWaypoint[];
  sceneLabels: ReadonlyMap<number, string>;
  openGlyph: { glyph: CarrierGlyph; sceneLabel: string } | null;
  openGlyphAt(key: string): void;
  closeGlyph(): void;
}

/** What the globe and a local map share; each adds where its playhead starts. */
export function useChoreography<Stop extends StopWaypoint, Mover extends MoverOnLeg, Glyph>(input: {
  staging: Staging<Stop, Mover, Glyph>;
  hasMovement: boolean;
  story: StoryReading | null;
  range: SeqRange | null;
  sceneLabels: ReadonlyMap<number, string>;
}): Omit<Choreography<Mover, Glyph>, 'error' | 'arrivalTarget' | 'unplaceable'> {
  const { staging, hasMovement, story, range, sceneLabels } = input;
  const { movements } = staging;
  const events = story?.timeline.events ?? NO_EVENTS;
  const whatIfs = story?.whatIfs ?? NO_WHAT_IFS;
  const timing = useMemo(() => storyTimingOf(events, whatIfs), [events, whatIfs]);
  const scenes = useMemo(() => movementScenes(movements), [movements]);
  const playback = usePlayback(range, scenes, timing);
  const { playhead } = playback;

  const { stageAt, carriersAt } = useMemo(
    () => createStageReader(staging, timing.clock, voyageSpansFrom(story?.readings ?? [])),
    [staging, timing, story],
  );
  const moverFeed = useMemo(
    (): MoverFeed<Mover, Glyph> => ({
      read() {
        const { dots, carrierGlyphs } = stageAt(playhead.getState().seqIndex);
        return { movers: dots, carrierGlyphs };
      },
      subscribe: (onChange) =>
        playhead.subscribe((state, oldState) => {
          if (state.seqIndex !== oldState.seqIndex) onChange();
        }),
    }),
    [playhead, stageAt],
  );

  const [openGlyph, setOpenGlyph] = useState<Choreography['openGlyph']>(null);
  function openGlyphAt(key: string): void {
    const { scene, glyphs } = carriersAt(playhead.getState().seqIndex);
    const glyph = glyphs.find(({ placeId }) => placeId === key);
    if (glyph && scene !== null) setOpenGlyph({ glyph, sceneLabel: sceneLabels.get(scene) ?? 'this scene' });
  }

  const ready = hasMovement && story !== null;
  return {
    ...playback,
    timeline: story?.timeline ?? null,
    events,
    timelineLayout: story?.layout ?? NO_LAYOUT,
    ready,
    isEmpty: ready && (range === null || movements.length === 0),
    stageAt,
    moverFeed,
    waypointsOf: (key) => movements.find((mover) => moverKeyOf(mover) === key)?.waypoints ?? [],
    sceneLabels,
    openGlyph,
    openGlyphAt,
    closeGlyph: () => setOpenGlyph(null),
  };
}

/**
 * Something about the stage at the playhead. The component is drawn again only when that changes, so `pick` answers a
 * plain value or a flat record of them, and the component that asks is a small one.
 */
export const useStage = <Mover, Glyph, Picked>(
  { playhead, stageAt }: Choreography<Mover, Glyph>,
  pick: (stage: Stage<Mover, Glyph>, seqIndex: number) => Picked,
): Picked =>
  useStore(
    playhead,
    useShallow(({ seqIndex }) => pick(stageAt(seqIndex), seqIndex)),
  );
