/** The shape of a model, as far as it decides how much memory a context window takes. */
export interface ModelGeometry {
  blockCount: number | null;
  headCount: number | null;
  headCountKv: number | null;
  embeddingLength: number | null;
  /** The size of one head, where the model states it. */
  keyLength?: number | null;
}

/** What the local server says of one model. With an `error`, nothing else was learned. */
export interface ModelContextProbe {
  model: string;
  host: string;
  trainedContext: number | null;
  /** A default of the model's Modelfile: never its limit. */
  modelfileNumCtx: number | null;
  contextKey: string | null;
  capabilities: string[];
  geometry: ModelGeometry;
  error: string | null;
}

/** A model that the local server has loaded right now. */
export interface ResidentModel {
  model: string;
  vramBytes: number;
}

/** Whether the model read the whole prompt of one call. */
export interface TruncationVerdict {
  verdict: 'truncated' | 'clear' | 'unknown';
  promptEvalCount: number | null;
  evalCount: number | null;
  numCtx: number;
}

/** What a lane puts into one request. */
export interface ContextDemand {
  schemaChars: number;
  systemChars: number;
  inputChars: number;
  outputTokens: number;
}

/** Whether a model can hold a job of `floor` tokens. */
export interface ContextFitVerdict {
  verdict: 'ok' | 'too-small' | 'unknown';
  model: string;
  ceiling: number | null;
  floor: number;
  shortfall: number | null;
  message: string;
}

export interface GpuAdapter {
  index: number;
  name: string;
  totalMemoryMb?: number;
  driverVersion?: string;
  cudaCapability?: string;
}

export interface GpuProbeResult {
  available: boolean;
  vendor: 'nvidia' | 'apple' | 'other' | 'none';
  gpus: GpuAdapter[];
  source: 'nvidia-smi' | 'windows-cim' | 'system_profiler' | 'lspci' | 'none';
  error?: string;
}

export interface CatalogEntry {
  /** A name and a size, like qwen2.5:7b. */
  model: string;
  bytes: number;
  capabilities?: string[];
}

export interface ModelCatalog {
  /** "shipped", or the site that the list was refreshed from. */
  source: string;
  refreshedAt: string | null;
  entries: CatalogEntry[];
}

/** The largest download that fits this computer, and the sentence that says why. */
export interface MemoryBudget {
  bytes: number;
  rule: string;
}

export interface ModelSuggestion {
  model: string;
  bytes: number;
  installed: boolean;
}

/** `stage` is in the server's own words; the counts are the bytes of one layer. */
export interface PullProgress {
  stage: string;
  completed?: number;
  total?: number;
}
