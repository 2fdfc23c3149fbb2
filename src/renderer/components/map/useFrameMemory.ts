import { useSeriesStore } from '../../stores/seriesStore';

/** Which local map the author was last at, also after a restart. */
export function useFrameMemory() {
  const seriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id);
  // By series: the map of a country has the same id in all of them.
  const key = `taleweft.openFrame.${seriesId}`;
  return {
    /** Without such a one it is the first. */
    lastAmong<Frame extends { id: string }>(frames: readonly Frame[]): Frame | undefined {
      const remembered = localStorage.getItem(key);
      return frames.find(({ id }) => id === remembered) ?? frames[0];
    },
    remember: (id: string): void => localStorage.setItem(key, id),
    forget: (): void => localStorage.removeItem(key),
  };
}
