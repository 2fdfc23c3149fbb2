import { create } from 'zustand';
import type { SeriesRecord } from '../../shared/types/app/series';
import type { Cancelled, SeriesExportSummary } from '../../shared/types/ipc/series';
import { mayLeave } from './typing';

interface SeriesState {
  /** Every series of the installation, oldest first. */
  series: SeriesRecord[];
  activeSeries: SeriesRecord | null;
  /** A create or a switch is under way. */
  loading: boolean;
  /** The open series was asked for, whatever the answer. */
  seriesLoaded: boolean;
  loadSeries(): Promise<void>;
  loadActiveSeries(): Promise<void>;
  createSeries(name: string, description?: string): Promise<SeriesRecord>;
  renameSeries(id: string, name: string): Promise<SeriesRecord>;
  /** Answers `false` when the author stays with what she is typing. */
  switchSeries(id: string): Promise<boolean>;
  deleteSeries(id: string): Promise<void>;
  exportSeries(id: string, destDir?: string): Promise<SeriesExportSummary | Cancelled>;
}

export const useSeriesStore = create<SeriesState>((set, get) => ({
  series: [],
  activeSeries: null,
  loading: false,
  seriesLoaded: false,

  async loadSeries() {
    set({ series: await taleweft.series.list() });
  },

  async loadActiveSeries() {
    try {
      set({ activeSeries: await taleweft.series.getActive() });
    } finally {
      set({ seriesLoaded: true });
    }
  },

  async createSeries(name, description) {
    set({ loading: true });
    try {
      const created = await taleweft.series.create(description === undefined ? { name } : { name, description });
      set({ series: await taleweft.series.list(), activeSeries: created, seriesLoaded: true });
      return created;
    } finally {
      set({ loading: false });
    }
  },

  async renameSeries(id, name) {
    const renamed = await taleweft.series.update(id, { name });
    const series = await taleweft.series.list();
    set({ series, activeSeries: get().activeSeries?.id === id ? renamed : get().activeSeries });
    return renamed;
  },

  async switchSeries(id) {
    if (!(await mayLeave({ leavesSeries: true }))) return false;
    set({ loading: true });
    try {
      set({ activeSeries: await taleweft.series.switch(id), seriesLoaded: true });
      return true;
    } finally {
      set({ loading: false });
    }
  },

  async deleteSeries(id) {
    await taleweft.series.delete(id);
    await get().loadSeries();
  },

  exportSeries: (id, destDir) =>
    destDir === undefined ? taleweft.series.export(id) : taleweft.series.export(id, destDir),
}));

/** Empty while none is open. */
export const idOfOpenSeries = ({ activeSeries } = useSeriesStore.getState()): string => activeSeries?.id ?? '';

export const useHasOpenSeries = (): boolean =>
  useSeriesStore(({ seriesLoaded, activeSeries }) => seriesLoaded && activeSeries !== null);
