/** One reading of the manuscript, or another pass of a model over the series, under the id of its task. */
export interface IngestionRun {
  id: string;
  documentId: string | null;
  kind: string;
  /** What the material is for, what it is, and what becomes of its facts; empty when nobody said. */
  hand: string;
  materialKind: string;
  disposition: string;
  provider: string;
  /** Every model that really ran, in order of first use. */
  modelsUsed: string[];
  state: string;
  startedAt: string;
  finishedAt: string | null;
  error: string | null;
  logPath: string;
  chunks: number;
  candidatesCreated: number;
  /** Null was never measured, which is not zero. */
  chunksSubmitted: number | null;
  chunksFailed: number | null;
  inputTokens: number;
  outputTokens: number;
  cacheReadTokens: number;
  cacheWriteTokens: number;
}

/** A run as the page is told of it: one that the application was closed on has its end. */
export interface ListedRun extends IngestionRun {
  /** Its answers are yet to be fetched. */
  isAwaited?: boolean;
  /** The title of the text that was read. */
  textTitle?: string;
  /** Of the latest reading, where its answers are pasted: how many passages of the text have none yet. */
  passagesLeft?: number;
}

/** Which readings a fact came from. */
export interface FactIngestProvenance {
  factId: string;
  resolution: 'run' | 'multiple' | 'unknown';
  /** Newest first. */
  runs: IngestionRun[];
  /** The runs are those that read the fact's documents: none is known to have made it. */
  documentLevelFallback: boolean;
  /** How many of the fact's passages lead to no run. */
  unresolvedEvidence: number;
  totalEvidence: number;
}
