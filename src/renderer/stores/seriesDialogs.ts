import { create } from 'zustand';
import type { SeriesRecord } from '../../shared/types/app/series';
import { askBeforeLeaving } from './typing';

/** A collection as it was fetched from a shelf, and the licence that the shelf lists for it. */
export interface ShelfCopy {
  file: string;
  licenseListed: string | null;
}

export type SeriesDialog =
  | { kind: 'create' | 'edit' }
  | { kind: 'delete' | 'collection'; series: SeriesRecord }
  | { kind: 'import'; shelfCopy?: ShelfCopy; onClosed?(): void };

interface SeriesDialogsState {
  dialog: SeriesDialog | null;
  show(dialog: SeriesDialog): void;
  close(dialog: SeriesDialog): void;
}

/**
 * Which dialog over whole series is open. Any page can open one, but none holds it: creating a series mounts every page
 * anew, and a dialog inside would be gone in the middle of its own work.
 */
export const useSeriesDialogs = create<SeriesDialogsState>((set) => ({
  dialog: null,
  // A new series opens at once and takes the page along, with whatever is typed on it.
  show: (dialog) =>
    dialog.kind === 'create' ? askBeforeLeaving({ leavesSeries: true, leave: () => set({ dialog }) }) : set({ dialog }),
  close: (closedDialog) => set(({ dialog }) => ({ dialog: dialog === closedDialog ? null : dialog })),
}));
