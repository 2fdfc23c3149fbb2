import { type AiProvider, isAiProvider, type ModelTiers } from '../../../shared/ai/constants';
import { resolveLocalRunDevice } from '../ai/apiKey';
import {
  type AnchorResolver,
  ClaudeAnchorResolver,
  GeminiAnchorResolver,
  type LocalAnchorOptions,
  OllamaAnchorResolver,
} from './anchorResolver';
import {
  type CitationRescanner,
  ClaudeCitationRescanner,
  GeminiCitationRescanner,
  OllamaCitationRescanner,
} from './citationRescanner';
import {
  type EntityResolver,
  GeminiEntityResolver,
  OllamaEntityResolver,
  SonnetBatchResolver,
} from './consolidationResolver';
import { type ChunkExtractor, GeminiBatchExtractor, OllamaBatchExtractor, SonnetBatchExtractor } from './extraction';
import { ClaudeInferenceEngine, GeminiInferenceEngine, type InferenceEngine, OllamaInferenceEngine } from './inference';
import type { LocalEngineOptions } from './localPass';
import {
  ClaudeRelationExtractor,
  GeminiRelationExtractor,
  OllamaRelationExtractor,
  type RelationExtractor,
} from './mapRelationExtractor';
import {
  ClaudePlaceNameAligner,
  GeminiPlaceNameAligner,
  OllamaPlaceNameAligner,
  type PlaceNameAligner,
} from './placeNameAligner';
import { ClaudeProseWriter, GeminiProseWriter, OllamaProseWriter, type ProseWriter } from './proseWriter';
import {
  ClaudeScenePresenceReader,
  GeminiScenePresenceReader,
  OllamaScenePresenceReader,
  type ScenePresenceReader,
} from './scenePresenceReader';
import {
  type ChunkClassifier,
  GeminiBatchClassifier,
  HaikuBatchClassifier,
  OllamaBatchClassifier,
  type SystemFor,
} from './triageClassifier';
import { AnthropicChatModel, type ChatModel, GeminiChatModel, OllamaChatModel } from './writersRoomChatModels';

/**
 * The only place that builds engines, so that no lane falls through to another provider and every local one follows the
 * device setting. Provider and tiers come from `authoriseRun`. Building an engine sends nothing.
 */

export const localRunOpts = (): LocalEngineOptions => ({ cpuOnly: resolveLocalRunDevice() === 'cpu' });

function unreachable(provider: string, lane: string): never {
  throw new Error(`No ${lane} engine is registered for provider "${provider}".`);
}

const engineOf = <Engine>(lane: string, provider: AiProvider, builders: Record<AiProvider, () => Engine>): Engine =>
  isAiProvider(provider) ? builders[provider]() : unreachable(provider, lane);

export const classifierFor = (provider: AiProvider, tiers?: ModelTiers, systemFor?: SystemFor) =>
  engineOf<ChunkClassifier>('triage', provider, {
    anthropic: () => new HaikuBatchClassifier(undefined, tiers, systemFor),
    google: () => new GeminiBatchClassifier(undefined, tiers, systemFor),
    ollama: () => new OllamaBatchClassifier({ ...localRunOpts(), systemFor }, tiers),
  });

export const extractorFor = (provider: AiProvider, tiers?: ModelTiers) =>
  engineOf<ChunkExtractor>('extraction', provider, {
    anthropic: () => new SonnetBatchExtractor(undefined, tiers),
    google: () => new GeminiBatchExtractor(undefined, tiers),
    ollama: () => new OllamaBatchExtractor(localRunOpts(), tiers),
  });

export const resolverFor = (provider: AiProvider) =>
  engineOf<EntityResolver>('consolidation', provider, {
    anthropic: () => new SonnetBatchResolver(),
    google: () => new GeminiEntityResolver(),
    ollama: () => new OllamaEntityResolver(localRunOpts()),
  });

export const inferenceEngineFor = (provider: AiProvider) =>
  engineOf<InferenceEngine>('inference', provider, {
    anthropic: () => new ClaudeInferenceEngine(),
    google: () => new GeminiInferenceEngine(),
    ollama: () => new OllamaInferenceEngine(localRunOpts()),
  });

export const relationExtractorFor = (provider: AiProvider) =>
  engineOf<RelationExtractor>('map relations', provider, {
    anthropic: () => new ClaudeRelationExtractor(),
    google: () => new GeminiRelationExtractor(),
    ollama: () => new OllamaRelationExtractor(localRunOpts()),
  });

export const placeAlignerFor = (provider: AiProvider) =>
  engineOf<PlaceNameAligner>('place alignment', provider, {
    anthropic: () => new ClaudePlaceNameAligner(),
    google: () => new GeminiPlaceNameAligner(),
    ollama: () => new OllamaPlaceNameAligner(localRunOpts()),
  });

export const rescannerFor = (provider: AiProvider) =>
  engineOf<CitationRescanner>('re-scan', provider, {
    anthropic: () => new ClaudeCitationRescanner(),
    google: () => new GeminiCitationRescanner(),
    ollama: () => new OllamaCitationRescanner(localRunOpts()),
  });

export const anchorResolverFor = (provider: AiProvider, opts: LocalAnchorOptions = {}) =>
  engineOf<AnchorResolver>('anchor', provider, {
    anthropic: () => new ClaudeAnchorResolver(),
    google: () => new GeminiAnchorResolver(),
    ollama: () => new OllamaAnchorResolver({ ...opts, cpuOnly: opts.cpuOnly ?? localRunOpts().cpuOnly }),
  });

export const presenceReaderFor = (provider: AiProvider, model: string) =>
  engineOf<ScenePresenceReader>('presence', provider, {
    anthropic: () => new ClaudeScenePresenceReader(model),
    google: () => new GeminiScenePresenceReader(model),
    ollama: () => new OllamaScenePresenceReader(model, localRunOpts()),
  });

/** `forceCpu` is for a second try on the processor. */
export const proseWriterFor = (provider: AiProvider, tiers?: ModelTiers, forceCpu?: boolean) =>
  engineOf<ProseWriter>('prose', provider, {
    anthropic: () => new ClaudeProseWriter(undefined, tiers),
    google: () => new GeminiProseWriter(tiers),
    ollama: () => new OllamaProseWriter({ cpuOnly: localRunOpts().cpuOnly || forceCpu === true }, tiers),
  });

export const chatModelFor = (
  provider: AiProvider,
  tiers: ModelTiers,
  { tier = 'escalation', forceCpu }: { tier?: keyof ModelTiers; forceCpu?: boolean } = {},
) =>
  engineOf<ChatModel>('chat', provider, {
    anthropic: () => new AnthropicChatModel(tiers[tier]),
    google: () => new GeminiChatModel(tiers[tier]),
    ollama: () => new OllamaChatModel(tiers[tier], { cpuOnly: localRunOpts().cpuOnly || forceCpu === true }),
  });
