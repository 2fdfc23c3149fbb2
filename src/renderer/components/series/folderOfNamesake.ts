import type { SeriesRecord } from '../../../shared/types/app/series';

/** Where a series lies, if another one has its name: nothing else tells them apart when one is to be deleted. */
export function folderOfNamesake({ id, name, slug }: SeriesRecord, allSeries: readonly SeriesRecord[]): string | null {
  return allSeries.some((other) => other.id !== id && other.name === name) ? slug : null;
}
