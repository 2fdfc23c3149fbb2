import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { deleteSeries } from '../../db/queries/series/series';
import { isInside } from '../../files/isInside';

/** Deletes a series for good: its folder first, so that a failure leaves it listed and it can be tried again. */
export function purgeSeries(series: SeriesRecord, userDataDir: string): { ok: true; slug: string; removedDir: string } {
  const removedDir = dirname(series.dbPath);
  if (!isInside(join(userDataDir, 'series'), removedDir)) {
    throw new Error(`Refusing to delete a path outside the series directory: ${removedDir}`);
  }
  rmSync(removedDir, { recursive: true, force: true, maxRetries: 5 });
  deleteSeries(series.id);
  return { ok: true, slug: series.slug, removedDir };
}
