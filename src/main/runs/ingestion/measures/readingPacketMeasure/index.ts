import { asList, asRecord, asText, messageOf } from '../../../../../shared/common/unknownValues';
import type { RawDatabase } from '../../../../db/database';
import { columnsOf, tableExists } from '../../../../db/upgrade/probes';
import { EXTRACT_TOOL, renderSystemBlocks } from '../../../../services/ai/extractionPrompt';
import { askLocalServer, localHost } from '../../../../services/ai/ollama/localServer';
import { probeModelContext } from '../../../../services/ai/ollama/ollamaContext';
import { listLiveSeries, readCopyOfSeries } from '../../../kit/realSeries';
import { type MeasuredDocument, measureDocuments, tokensIn } from './documents';
import { tryRoundTrip } from './roundTrip';

const RUN_COLUMNS = ['chunks_submitted', 'output_tokens', 'models_used'];

interface Findings {
  skipped: { series: string; reason: string }[];
  measured: MeasuredDocument[];
  roundTrip: object | null;
}

/** Answers whether the database is one that stores texts. */
function addSeries(raw: RawDatabase, series: string, findings: Findings): boolean {
  if (!tableExists(raw, 'documents') || !tableExists(raw, 'ingestion_chunks')) return false;
  const columns = columnsOf(raw, 'ingestion_runs');
  const withRuns = RUN_COLUMNS.every((column) => columns.has(column));
  if (columns.size > 0 && !withRuns) {
    findings.skipped.push({ series, reason: 'older run table (not migrated since its last open): history not read' });
  }
  findings.measured.push(...measureDocuments(raw, series, { withRuns }));
  if (tableExists(raw, 'ingestion_candidates')) findings.roundTrip ??= tryRoundTrip(raw, series);
  return true;
}

/** What every packet costs before its first passage. */
function fixedCosts() {
  const blocks = renderSystemBlocks({ title: 'T', logline: 'L' }, []);
  const [instructions = 0, fieldCatalog = 0] = blocks.map(({ text }) => text.length);
  const schema = JSON.stringify(EXTRACT_TOOL.input_schema).length;
  return {
    instructionsTokens: tokensIn(instructions),
    fieldCatalogTokens: tokensIn(fieldCatalog),
    schemaTokens: tokensIn(schema),
    totalTokens: tokensIn(instructions + fieldCatalog + schema),
  };
}

async function listLocalContexts(): Promise<object[]> {
  const records: object[] = [];
  try {
    const response = await askLocalServer(`${localHost()}/api/tags`, AbortSignal.timeout(3000));
    if (!response.ok) throw new Error(`The local server answered ${response.status}.`);
    for (const listed of asList(asRecord(await response.json()).models)) {
      const { model, trainedContext, modelfileNumCtx } = await probeModelContext(asText(asRecord(listed).name));
      records.push({ model, trainedContext, modelfileNumCtx });
    }
  } catch (failure) {
    records.push({ error: messageOf(failure) });
  }
  return records;
}

/** The figures that size a reading packet, taken from the author's series. It fails when it could read none. */
export async function runReadingPacketMeasure(): Promise<0 | 1> {
  const findings: Findings = { skipped: [], measured: [], roundTrip: null };
  let seriesRead = 0;
  for (const { slug, dbPath } of listLiveSeries()) {
    console.log(`  … ${slug} (${Math.round(performance.now())} ms)`);
    try {
      if (await readCopyOfSeries(dbPath, (raw) => addSeries(raw, slug, findings))) seriesRead += 1;
    } catch (failure) {
      findings.skipped.push({ series: slug, reason: messageOf(failure) });
    }
  }

  const ratios = findings.measured.flatMap((one) => one.ratios);
  const sorted = ratios.map(({ ratio }) => ratio).sort((one, other) => one - other);
  const report = {
    skipped: findings.skipped,
    documents: findings.measured.map(({ document }) => document),
    ratios,
    ratioMedian: sorted[Math.floor(sorted.length / 2)] ?? null,
    ratioRange: sorted.length > 0 ? [sorted[0], sorted.at(-1)] : null,
    fixed: fixedCosts(),
    ollama: await listLocalContexts(),
    roundTrip: findings.roundTrip ?? 'no series with candidates found',
  };
  console.log(`READING_PACKET_MEASURE ${JSON.stringify(report)}`);
  return seriesRead > 0 ? 0 : 1;
}
