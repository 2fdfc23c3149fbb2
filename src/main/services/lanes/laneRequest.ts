import type Anthropic from '@anthropic-ai/sdk';
import type { AiProvider } from '../../../shared/ai/constants';
import { isRecord } from '../../../shared/common/unknownValues';
import type { TaskStage } from '../../../shared/tasks/taskNarration';
import { claudeParams, claudeRefusal, isCutOff, sendClaudeMessage, toolInputOf } from '../ai/anthropic/claudeRequest';
import { missingKeyMessage, modelTiers, resolveApiKey } from '../ai/apiKey';
import { geminiBody, geminiRefusal, generateGeminiContent, isCompleteAnswer } from '../ai/gemini/geminiClient';
import { claudeClient } from '../ai/providerClients';
import { type LaneTool, readStructuredJson, type StructuredAsk } from '../ai/structuredOutput';
import { type LocalEngineOptions, runLocalPass } from './localPass';

/** A lane that asks for a short structured answer and waits for it. One item is one request. */
export interface StructuredLane<Item> {
  tool: LaneTool;
  instructions: string;
  render(item: Item): string;
  outputTokens(item: Item): number;
  /** The log line for an answer that was cut off, and so is discarded whole. */
  cutWarning(provider: AiProvider, item: Item): string;
  /** These three name the work on the local server. */
  idOf(item: Item): string;
  stage: TaskStage;
  label: string;
}

export type Answer = Record<string, unknown>;

/** The way to one provider. */
export interface LanePath {
  provider: AiProvider;
  /** Asks about one item after the other, and hands back the answers that came whole. `onAnswer` gets each as it comes. */
  ask<Item>(
    model: string,
    lane: StructuredLane<Item>,
    items: readonly Item[],
    onAnswer?: (answer: Answer) => void,
  ): Promise<Answer[]>;
}

export const extractionModel = (provider: AiProvider): string => modelTiers(provider).extraction;

/** For an engine that took its key when it was built, and may have found none. */
export function requireGeminiKey(apiKey: string | null): string {
  if (!apiKey) throw new Error(missingKeyMessage('google'));
  return apiKey;
}

const askAbout = <Item>(lane: StructuredLane<Item>, item: Item): StructuredAsk => ({
  system: [{ text: lane.instructions, cache: true }],
  user: lane.render(item),
  tool: lane.tool,
  maxTokens: lane.outputTokens(item),
});

/**
 * A request that fails ends the lane with its error. One that the service declined costs only its own item, unless
 * nothing else was answered either: that would pass for "nothing found".
 */
const cloudPath = (
  provider: AiProvider,
  send: (model: string, ask: StructuredAsk) => Promise<{ answer: unknown; cut: boolean; refusal: string | null }>,
): LanePath => ({
  provider,
  async ask(model, lane, items, onAnswer) {
    const answers: Answer[] = [];
    let lastRefusal: string | null = null;
    for (const item of items) {
      const { answer, cut, refusal } = await send(model, askAbout(lane, item));
      if (refusal !== null) {
        lastRefusal = refusal;
        console.warn(`[${lane.label}] ${lastRefusal}`);
        continue;
      }
      if (cut) console.warn(lane.cutWarning(provider, item));
      if (cut || !isRecord(answer)) continue;
      answers.push(answer);
      onAnswer?.(answer);
    }
    if (lastRefusal && answers.length === 0) throw new Error(lastRefusal);
    return answers;
  },
});

export const claudePath = (client: Anthropic = claudeClient()): LanePath =>
  cloudPath('anthropic', async (model, ask) => {
    const message = await sendClaudeMessage(client, claudeParams(model, ask));
    return { answer: toolInputOf(message), cut: isCutOff(message), refusal: claudeRefusal(message) };
  });

export const geminiPath = (apiKey = resolveApiKey('google')): LanePath =>
  cloudPath('google', async (model, ask) => {
    const response = await generateGeminiContent(requireGeminiKey(apiKey), model, geminiBody(ask));
    return {
      answer: readStructuredJson(response),
      cut: !isCompleteAnswer(response),
      refusal: geminiRefusal(response),
    };
  });

/** A request that fails costs only its own item, as long as another one gets through. */
export const localPath = (opts: LocalEngineOptions & { temperature?: number } = {}): LanePath => ({
  provider: 'ollama',
  async ask(model, lane, items, onAnswer) {
    if (items.length === 0) return [];
    const { results } = await runLocalPass({
      ...opts,
      model,
      stage: lane.stage,
      label: lane.label,
      asks: items.map((item) => ({ ...askAbout(lane, item), key: lane.idOf(item), item })),
      read(answer, { item }, cut) {
        if (cut) console.warn(lane.cutWarning('ollama', item));
        return cut ? [] : [answer];
      },
      onResult(answers) {
        for (const answer of answers) onAnswer?.(answer);
      },
    });
    return results.flat();
  },
});

/** What the three engines of a lane have in common. Without a `model`, the extraction tier is read at each call. */
export class LaneEngine {
  constructor(
    private readonly path: LanePath,
    readonly model = path.provider === 'anthropic' ? extractionModel('anthropic') : undefined,
  ) {}

  protected ask<Item>(
    lane: StructuredLane<Item>,
    items: readonly Item[],
    onAnswer?: (answer: Answer) => void,
  ): Promise<Answer[]> {
    return this.path.ask(this.model ?? extractionModel(this.path.provider), lane, items, onAnswer);
  }
}
