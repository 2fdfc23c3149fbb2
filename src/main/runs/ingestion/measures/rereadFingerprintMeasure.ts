import { join } from 'node:path';
import { asText, messageOf } from '../../../../shared/common/unknownValues';
import type { RawDatabase } from '../../../db/database';
import { tableExists } from '../../../db/upgrade/probes';
import { fingerprintHolds } from '../../../services/ingestion/storedTexts';
import {
  listLiveSeries,
  liveSeriesRoot,
  makeReportFolder,
  printLines,
  readCopyOfSeries,
  when,
  writeJson,
} from '../../kit/realSeries';

const PLAN = '89-01';

interface Row {
  series: string;
  document: string;
  kind: string;
  holds: boolean;
}

/** Answers whether the database is one that stores texts. */
function addRows(raw: RawDatabase, series: string, rows: Row[]): boolean {
  if (!tableExists(raw, 'documents')) return false;
  const documents = raw.prepare<[], Record<string, unknown>>('SELECT * FROM documents');
  for (const { title, kind, content, content_hash } of documents.iterate()) {
    const holds = fingerprintHolds(asText(content), asText(content_hash));
    rows.push({ series, document: asText(title), kind: asText(kind), holds });
  }
  return true;
}

/** Which stored texts can still be read again: one that has lost its fingerprint would be filed as another book. */
export async function runRereadFingerprintMeasure(): Promise<0 | 1> {
  const folder = makeReportFolder(PLAN, process.env.KELMO_REREAD_MEASURE_OUT);
  let seriesRead = 0;
  const rows: Row[] = [];
  const failed: { series: string; reason: string }[] = [];
  for (const { slug, dbPath } of listLiveSeries()) {
    try {
      if (await readCopyOfSeries(dbPath, (raw) => addRows(raw, slug, rows))) seriesRead += 1;
    } catch (failure) {
      failed.push({ series: slug, reason: messageOf(failure) });
    }
  }

  const ok = rows.filter(({ holds }) => holds).length;
  printLines([
    `REREAD FINGERPRINT (${PLAN}) · ${new Date().toISOString()} · ${liveSeriesRoot()} (read-only)`,
    ...when(seriesRead + failed.length === 0, '  There is no series in that folder.'),
    ...rows.map((row) => `  ${row.holds ? 'holds  ' : 'DIFFERS'} ${row.series} · "${row.document}" (${row.kind})`),
    ...failed.map(({ series, reason }) => `  UNREAD ${series}: ${reason}`),
    `REREAD_FINGERPRINT ${ok}/${rows.length} hold · ${failed.length} series unread`,
  ]);
  writeJson(join(folder, 'fingerprint.json'), { ok, total: rows.length, rows, failed });
  return seriesRead > 0 && ok === rows.length && failed.length === 0 ? 0 : 1;
}
