import { join } from 'node:path';
import { BUNDLE_EXTENSION } from '../../../shared/exchange/bundleFormat';
import type { SeriesRecord } from '../../../shared/types/app/series';
import type { SeriesExportSummary } from '../../../shared/types/ipc/series';
import { exportSeries } from '../series/seriesExport';
import { bundleOptionsOf, writeBundle } from './bundle/writeBundle';

/** The copy for people, and beside it the bundle: only that makes the series again, should she want it back. */
export async function exportBeforeDeletion(series: SeriesRecord, destDir: string): Promise<SeriesExportSummary> {
  const summary = await exportSeries(series, destDir);
  await writeBundle(bundleOptionsOf(series, join(summary.destPath, series.slug + BUNDLE_EXTENSION)));
  return summary;
}
