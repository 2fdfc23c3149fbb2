import { asText } from '../../../../../shared/common/unknownValues';
import { getRawDatabase, readSeriesFile } from '../../../../db/database';
import { rowCount, tableExists } from '../../../../db/upgrade/probes';
import { sha256 } from '../../../../files/sha256';
import { readHistoryFor, type SeriesToSearch } from '../../../../services/ingestion/readHistory';
import { startClock } from '../../../kit/realSeries';

/** Whether each document could be read again from what the series keeps of it. */

export type CopiedSeries = SeriesToSearch & { slug: string };

function readersOf(contentHash: string, { name }: CopiedSeries, everySeries: CopiedSeries[]): string[] {
  const { lines, unread } = readHistoryFor(contentHash, everySeries, []);
  const readers = lines.map(({ model, series }) => (series === name ? model : `${model} (in ${series})`));
  // A series whose history can't be read must not pass for one in which nobody has read the text.
  return [...new Set(readers), ...unread.map(({ series, reason }) => `history failed: ${reason} (in ${series})`)];
}

const documentsOf = (series: CopiedSeries, everySeries: CopiedSeries[]) =>
  readSeriesFile(series.dbPath, () => {
    const raw = getRawDatabase();
    if (!tableExists(raw, 'documents')) return [];
    const collection = tableExists(raw, 'collection_info') && rowCount(raw, 'collection_info') > 0;
    return raw
      .prepare<[], Record<string, unknown>>('SELECT * FROM documents')
      .all()
      .map((document) => {
        const [content, hash] = [asText(document.content), asText(document.content_hash)];
        return {
          series: series.slug,
          name: series.name,
          document: document.title,
          kind: document.kind,
          bytes: Buffer.byteLength(content),
          contentPresent: content !== '',
          hashMatches: sha256(content) === hash,
          collection,
          readBy: readersOf(hash, series, everySeries),
        };
      });
  });

type DocumentRow = ReturnType<typeof documentsOf>[number];

const lineOf = (row: DocumentRow): string =>
  [
    `  ${row.series} · "${row.document}" (${row.kind}) · ${(row.bytes / 1024).toFixed(0)} KB`,
    `content ${row.contentPresent ? 'yes' : 'NO'}`,
    `hash ${row.hashMatches ? 'matches' : 'DIFFERS'}`,
    row.collection ? 'COLLECTION' : 'own',
    `read by: ${row.readBy.join(', ') || '—'}`,
  ].join(' · ');

const slugsOf = (rows: DocumentRow[]): string[] => [...new Set(rows.map(({ series }) => series))];

export function measureStoredTexts(everySeries: CopiedSeries[]): DocumentRow[] {
  const elapsedMs = startClock();
  const rows = everySeries.flatMap((series) => documentsOf(series, everySeries));
  for (const row of rows) console.log(lineOf(row));
  const shareOf = (key: 'contentPresent' | 'hashMatches') => `${rows.filter((row) => row[key]).length}/${rows.length}`;
  const collections = slugsOf(rows.filter(({ collection }) => collection));
  const totals = [
    `  TOTAL: ${rows.length} documents in ${slugsOf(rows).length} series`,
    `content present ${shareOf('contentPresent')}`,
    `sha256(content) = content_hash ${shareOf('hashMatches')}`,
    `series installed from a collection: ${collections.length} (${collections.join(', ') || '—'})`,
    `${elapsedMs()} ms`,
  ];
  console.log(totals.join(' · '));
  return rows;
}
