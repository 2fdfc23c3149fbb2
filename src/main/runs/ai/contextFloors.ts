/*
 * Works out how large a context window a local model needs before it can serve each lane, and lays
 * the answer out as a text table. `buildCensus` takes the prompt, tool schema and output budget
 * from the lanes themselves, so an edited prompt moves the figures. `requiredContext` turns a row
 * into a floor in tokens, and the largest floor decides for the whole set, because one model has
 * to hold each lane in turn. `formatCensus` then rounds that floor up to a standard window and
 * estimates the memory that an 8B model would take at that size.
 */
import { CHARACTER_FIELDS } from '../../../shared/facts/bibleFields';
import { FULL_CHUNK_CHARS } from '../../../shared/ingestion/chunkSize';
import type { ContextDemand } from '../../../shared/types/ai/localModels';
import type { InferenceDossier } from '../../../shared/types/ingestion/inference';
import {
  estimateFootprint,
  estimateKvCacheBytes,
  extractionContextDemand,
  nextStandardWindow,
  promptTokens,
  requiredContext,
  VRAM_8GB_BYTES,
} from '../../services/ai/ollama/ollamaContext';
import * as consolidation from '../../services/lanes/consolidationResolver';
import * as inference from '../../services/lanes/inference';
import * as relations from '../../services/lanes/mapRelationExtractor';
import * as alignment from '../../services/lanes/placeNameAligner';
import * as triage from '../../services/lanes/triageClassifier';

/** What each lane asks of a local model's window. */

export interface CensusRow extends ContextDemand {
  seam: string;
  /** False where the size of the input is a guess. */
  inputRendered: boolean;
}

const BOOK = { title: 'The Empty Quay', logline: 'A detective traces a drowned clerk back to the harbour office.' };

/**
 * Both `inferenceTool` and `renderDossier` take this dossier, so the schema and the input of the
 * inference row describe the same subject. With two known facts, one line of dialog and no
 * passages, the measured input is that of a short dossier.
 */
const DOSSIER: InferenceDossier = {
  subjectRef: 'Ida Marsh',
  known: { occupation: 'detective', residence: 'Rope Walk' },
  dialog: ['Nobody drowns with dry shoes.'],
  passages: [],
  inferableFields: [...CHARACTER_FIELDS],
};

/**
 * By the usual arithmetic a head is 4096 / 32 = 128 wide, and 8 key-value heads make 1024 values.
 * Keys and values over 36 blocks then come to 73,728 values per token, so the cache grows in step
 * with the window.
 */
export const GEOMETRY_8B = { blockCount: 36, headCount: 32, headCountKv: 8, embeddingLength: 4096 };
/**
 * Decimal bytes, whereas `gigabytes` divides by 1024 ** 3, so the report shows this as 4.84 GB and
 * not 5.20.
 */
export const WEIGHTS_8B_BYTES = 5_200_000_000;

/** `lane` has the system text and the output budget. */
const demandOf = (
  instructions: string,
  maxTokens: number,
  tool: { input_schema: object },
  inputChars: number,
): ContextDemand => ({
  schemaChars: JSON.stringify(tool.input_schema).length,
  systemChars: instructions.length,
  inputChars,
  outputTokens: maxTokens,
});

const rendered = (seam: string, demand: ContextDemand): CensusRow => ({ seam, ...demand, inputRendered: true });
const estimated = (seam: string, demand: ContextDemand): CensusRow => ({ seam, ...demand, inputRendered: false });

export function buildCensus(): CensusRow[] {
  // The estimated rows write their input as a number of entries times characters for each: 6 * 700
  // = 4200, 40 * 120 = 4800 and 30 * 120 = 3600.
  return [
    rendered('triage', demandOf(triage.systemPrompt(BOOK), triage.MAX_TOKENS, triage.CLASSIFY_TOOL, FULL_CHUNK_CHARS)),
    rendered('extraction', extractionContextDemand(BOOK)),
    estimated(
      'consolidation',
      demandOf(consolidation.INSTRUCTIONS, consolidation.MAX_TOKENS, consolidation.RESOLVE_TOOL, 6 * 700),
    ),
    rendered(
      'inference',
      demandOf(
        inference.INSTRUCTIONS,
        inference.MAX_TOKENS,
        inference.inferenceTool(DOSSIER),
        inference.renderDossier(DOSSIER).length,
      ),
    ),
    estimated(
      'map-relations',
      demandOf(relations.INSTRUCTIONS, relations.MAX_TOKENS, relations.RELATIONS_TOOL, 40 * 120),
    ),
    estimated(
      'place-align',
      demandOf(alignment.INSTRUCTIONS, alignment.MAX_TOKENS, alignment.ALIGNMENTS_TOOL, 30 * 120),
    ),
  ];
}

/**
 * An empty list gives -Infinity, so pass at least one row.
 */
export const worstFloorOf = (rows: CensusRow[]): number => Math.max(...rows.map(requiredContext));

function formatRow(row: CensusRow): string {
  const floor = requiredContext(row);
  const window = nextStandardWindow(floor);
  // `padStart` doesn't shorten, so a value wider than its column pushes the rest of the row to the
  // right. The heading in `formatCensus` is spaced by hand and has to change along with these
  // widths.
  const right = (value: number | string, width: number): string => String(value).padStart(width);
  const columns = [
    right(promptTokens(row.schemaChars), 6),
    right(promptTokens(row.systemChars), 7),
    right(promptTokens(row.inputChars), 7),
    right(row.outputTokens, 7),
    right(floor, 9),
    right(window ? `${Math.round(window / 1024)}k` : 'none', 6),
  ];
  return `  ${row.seam.padEnd(14)} ${columns.join('  ')}   ${row.inputRendered ? 'rendered' : 'ESTIMATED'}`;
}

const gigabytes = (bytes: number | null): string =>
  bytes === null ? 'unknown' : `${(bytes / 1024 ** 3).toFixed(2)} GB`;

export function formatCensus(rows: CensusRow[]): string {
  const floor = worstFloorOf(rows);
  const window = nextStandardWindow(floor);
  // Where no standard window reaches the floor, the footprint is worked out for the bare floor, so
  // the report still has figures to show.
  const numCtx = window ?? floor;
  const { weightsBytes, kvBytes, totalBytes } = estimateFootprint({
    weightsBytes: WEIGHTS_8B_BYTES,
    kvBytes: estimateKvCacheBytes(GEOMETRY_8B, numCtx),
  });
  // A total that can't be worked out (null) lands on the spilling side, and `gigabytes` prints it
  // as unknown.
  const fit = totalBytes !== null && totalBytes <= VRAM_8GB_BYTES ? 'fits' : 'SPILLS TO CPU';
  return [
    '',
    `  ── CONTEXT FLOOR CENSUS ${'─'.repeat(61)}`,
    '  seam            schema   system    input   output      FLOOR   window   input source',
    ...rows.map(formatRow),
    '  (token columns include the estimate margin; output is ADDED because Ollama shares one budget)',
    '',
    `  ⇒ a model must hold ${floor.toLocaleString('en')} tokens to run every lane (smallest standard window: ${window ?? 'none'})`,
    `  ⇒ ESTIMATE for an 8B/Q4-class model at ${numCtx.toLocaleString('en')} ctx: weights ${gigabytes(weightsBytes)} + KV ${gigabytes(kvBytes)} = ${gigabytes(totalBytes)} vs 8 GB card (${fit})`,
    '     ⚠️ estimate only — excludes compute buffers; spilling means SLOW, not broken. Phase 30 measures.',
    '',
  ].join('\n');
}
