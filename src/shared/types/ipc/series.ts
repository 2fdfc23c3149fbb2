/*
 * Types the requests that manage whole series, from creating and switching to export and deletion,
 * and lends other catalogues the `Cancelled` answer.
 */
import type { SeriesRecord } from '../app/series';
import { channel } from './channel';

/**
 * The literal `true` lets a caller test `'cancelled' in answer` to part this from the real result,
 * such as a `SeriesExportSummary`, which has no such field.
 */
export type Cancelled = { cancelled: true };

export interface SeriesExportSummary {
  destPath: string;
  documentCount: number;
  bibleFiles: string[];
  imageCount: number;
}

export const SERIES_CHANNELS = {
  'series:list': channel<() => SeriesRecord[]>()(),
  'series:get': channel<(id: string) => SeriesRecord | null>()({ page: null }),
  'series:getActive': channel<() => SeriesRecord | null>()(),
  'series:create': channel<(series: { name: string; description?: string }) => SeriesRecord>()(),
  'series:switch': channel<(id: string) => SeriesRecord>()(),
  'series:update': channel<(id: string, changes: { name?: string; description?: string }) => SeriesRecord>()(),
  'series:delete': channel<(id: string) => { ok: true; slug: string; removedDir: string }>()(),
  'series:export': channel<(id: string, destination?: string) => SeriesExportSummary | Cancelled>()(),
};
