import { createStore, type StoreApi } from 'zustand';

/**
 * What changes with every frame while a story plays. It is kept outside of the page's state: the bar, the drawings and
 * the pace line listen to it, and no panel is drawn again.
 */
interface PlayheadState {
  /** Need not be a whole number. */
  seqIndex: number;
  playing: boolean;
  /** The position, or while playing the one from which it set out. */
  restedAt: number;
  /** How many of how many movers are behind the globe. */
  clipped: { hidden: number; total: number };
}

export interface Playhead extends StoreApi<PlayheadState> {
  /** Playing ends. */
  restAt(seqIndex: number): void;
  pause(): void;
}

export function createPlayhead(): Playhead {
  const store = createStore<PlayheadState>(() => ({
    seqIndex: 0,
    playing: false,
    restedAt: 0,
    clipped: { hidden: 0, total: 0 },
  }));
  const restAt = (seqIndex: number) => store.setState({ seqIndex, restedAt: seqIndex, playing: false });
  return { ...store, restAt, pause: () => restAt(store.getState().seqIndex) };
}
