import type {
  AiProvider,
  BatchAccessProbe,
  CoTenancySetting,
  IngestChoice,
  IngestProviderSettings,
  KeyStatus,
  KeyTestResult,
  LocalRunDevice,
  LocalRunSetting,
  ModelsCheck,
  ModelTiers,
} from '../ai/ai';
import type { ContextFitVerdict, ModelCatalog, ModelSuggestion, PullProgress } from '../ai/localModels';
import type { ModelReport } from '../ai/modelReport';
import { channel } from './channel';

export interface ModelList {
  ok: boolean;
  detail: string;
  models: string[];
}

/** Whether a local model can hold a chapter of the open book. */
export interface ModelContextAnswer extends Pick<ContextFitVerdict, 'verdict' | 'ceiling' | 'floor' | 'message'> {
  capabilities: string[];
}

export type PullOutcome = { ok: true } | { ok: false; cancelled: boolean; message: string };
export type ModelPullProgress = PullProgress & { model: string };

/** The local models worth downloading on this computer. */
export interface CatalogAnswer extends Pick<ModelCatalog, 'source' | 'refreshedAt'> {
  /** Why a refresh fell back to the list that was there. */
  notice: string | null;
  /** How the memory that a model may take was worked out. */
  rule: string;
  suggestions: ModelSuggestion[];
  /** How many families of models have no size that fits. */
  tooBig: number;
}

export const AI_CHANNELS = {
  'apiKey:status': channel<() => KeyStatus[]>()(),
  'apiKey:save': channel<(provider: AiProvider, key: string) => void>()(),
  'apiKey:delete': channel<(provider: AiProvider) => void>()(),
  /** Spends nothing. A failed test is an answer. */
  'apiKey:test': channel<(provider: AiProvider) => KeyTestResult>()(),

  'credentials:save': channel<(service: string, credential: Record<string, unknown>) => void>()({ write: 'series' }),
  'credentials:load': channel<(service: string) => Record<string, unknown> | null>()(),
  'credentials:delete': channel<(service: string) => void>()(),

  'ingestProvider:get': channel<() => IngestProviderSettings>()(),
  'ingestProvider:set': channel<(provider: AiProvider) => IngestChoice>()(),

  'models:list': channel<(provider: AiProvider) => ModelList>()(),
  'models:get': channel<(provider: AiProvider) => { tiers: ModelTiers | null; suggestions: ModelTiers | null }>()(),
  /** Both answer the tiers in force afterwards, which the environment may be setting. */
  'models:set': channel<(provider: AiProvider, tiers: ModelTiers) => ModelTiers | null>()(),
  'models:clear': channel<(provider: AiProvider) => ModelTiers | null>()(),
  'models:check': channel<(provider: AiProvider) => ModelsCheck>()(),
  'models:probeBatch': channel<(provider: AiProvider) => BatchAccessProbe>()(),
  'models:context': channel<(provider: AiProvider, model: string) => ModelContextAnswer>()(),
  /** Without `since`, new is what came after the last `models:reportSeen`. */
  'models:report': channel<(since?: string | null) => ModelReport>()(),
  'models:reportSeen': channel<(at?: string) => void>()(),

  /** Answers when the download has ended; meanwhile `ollama:pullProgress` is pushed. */
  'ollama:pull': channel<(model: string) => PullOutcome>()(),
  'ollama:pullCancel': channel<(model: string) => void>()({ page: 'ollama.cancelPull' }),
  'ollama:catalog': channel<(refresh?: boolean) => CatalogAnswer>()(),

  'localRun:get': channel<() => LocalRunSetting>()(),
  'localRun:set': channel<(device: LocalRunDevice) => LocalRunSetting>()(),
  'coTenancy:get': channel<() => CoTenancySetting>()(),
  'coTenancy:set': channel<(allowed: boolean) => CoTenancySetting>()(),
};
