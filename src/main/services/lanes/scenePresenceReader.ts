import type Anthropic from '@anthropic-ai/sdk';
import type { AiProvider } from '../../../shared/ai/constants';
import { isRecord, messageOf } from '../../../shared/common/unknownValues';
import type { PresenceAnswer, PresenceScene } from '../../../shared/types/timeline/scenePresence';
import { claudeParams, claudeRefusal, isCutOff, sendClaudeMessage, toolInputOf } from '../ai/anthropic/claudeRequest';
import { resolveApiKey } from '../ai/apiKey';
import { geminiBody, geminiRefusal, generateGeminiContent, isCompleteAnswer } from '../ai/gemini/geminiClient';
import { claudeClient } from '../ai/providerClients';
import { readStructuredJson, type StructuredAsk } from '../ai/structuredOutput';
import { type TokenUsage, usageFromClaudeMessage, usageFromGeminiResponse, ZERO_USAGE } from '../ai/tokenUsage';
import { requireGeminiKey } from './laneRequest';
import { type LocalEngineOptions, runLocalPass } from './localPass';
import {
  PRESENCE_INSTRUCTIONS,
  PRESENCE_MAX_TOKENS,
  PRESENCE_TEMPERATURE,
  PRESENCE_TOOL,
  renderScene,
  toAnswers,
} from './scenePresence';

export interface PresenceOutcome {
  /** Null without a usable answer. */
  answers: PresenceAnswer[] | null;
  error: string | null;
  usage: TokenUsage;
}

type OnScene = (scene: PresenceScene, outcome: PresenceOutcome) => void;

export interface ScenePresenceReader {
  readonly provider: AiProvider | 'stub';
  readonly model: string;
  /** One scene after the other. A scene that fails is reported like any other; what concerns them all is thrown. */
  readAll(scenes: readonly PresenceScene[], onScene: OnScene): Promise<void>;
}

const NOT_AN_OBJECT = 'the answer was not an object';

const askAbout = (scene: PresenceScene): StructuredAsk => ({
  system: [{ text: PRESENCE_INSTRUCTIONS, cache: true }],
  user: renderScene(scene),
  tool: PRESENCE_TOOL,
  maxTokens: PRESENCE_MAX_TOKENS,
});

const unanswered = (error: string, usage: TokenUsage = ZERO_USAGE): PresenceOutcome => ({
  answers: null,
  error,
  usage,
});

interface Reply {
  answer: unknown;
  cut: boolean;
  usage: TokenUsage;
  refusal?: string | null;
}

function outcomeOf({ answer, cut, usage, refusal }: Reply, whyNone: string): PresenceOutcome {
  if (refusal) return unanswered(refusal, usage);
  if (cut) return unanswered('the answer hit the output budget', usage);
  if (!isRecord(answer)) return unanswered(whyNone, usage);
  const answers = toAnswers(answer);
  // Everybody in the list is asked about, so nonsense would pass for a scene in which nothing changes.
  return answers.length > 0 ? { answers, error: null, usage } : unanswered('the answer judges nobody', usage);
}

async function readEach(
  scenes: readonly PresenceScene[],
  onScene: OnScene,
  send: (ask: StructuredAsk) => Promise<PresenceOutcome>,
): Promise<void> {
  for (const scene of scenes) {
    onScene(scene, await send(askAbout(scene)).catch((failure) => unanswered(messageOf(failure))));
  }
}

export class ClaudeScenePresenceReader implements ScenePresenceReader {
  readonly provider = 'anthropic';

  constructor(
    readonly model: string,
    private readonly client: Anthropic = claudeClient(),
  ) {}

  readAll(scenes: readonly PresenceScene[], onScene: OnScene): Promise<void> {
    return readEach(scenes, onScene, async (ask) => {
      const params = { ...claudeParams(this.model, ask), temperature: PRESENCE_TEMPERATURE };
      const message = await sendClaudeMessage(this.client, params);
      const usage = usageFromClaudeMessage(message);
      const refusal = claudeRefusal(message);
      return outcomeOf({ answer: toolInputOf(message), cut: isCutOff(message), usage, refusal }, 'no tool answer');
    });
  }
}

export class GeminiScenePresenceReader implements ScenePresenceReader {
  readonly provider = 'google';

  constructor(
    readonly model: string,
    private readonly apiKey = resolveApiKey('google'),
  ) {}

  async readAll(scenes: readonly PresenceScene[], onScene: OnScene): Promise<void> {
    const apiKey = requireGeminiKey(this.apiKey);
    await readEach(scenes, onScene, async (ask) => {
      const body = geminiBody(ask);
      if (body.generationConfig) body.generationConfig.temperature = PRESENCE_TEMPERATURE;
      const response = await generateGeminiContent(apiKey, this.model, body);
      const usage = usageFromGeminiResponse(response);
      const refusal = geminiRefusal(response);
      const answer = readStructuredJson(response);
      return outcomeOf({ answer, cut: !isCompleteAnswer(response), usage, refusal }, NOT_AN_OBJECT);
    });
  }
}

export class OllamaScenePresenceReader implements ScenePresenceReader {
  readonly provider = 'ollama';

  constructor(
    readonly model: string,
    private readonly options: LocalEngineOptions = {},
  ) {}

  async readAll(scenes: readonly PresenceScene[], onScene: OnScene): Promise<void> {
    if (scenes.length === 0) return;
    const unreportedScenes = new Map(scenes.map((scene) => [scene.name, scene]));
    const report: OnScene = (scene, outcome) => {
      unreportedScenes.delete(scene.name);
      onScene(scene, outcome);
    };
    let lastOutcome = unanswered(NOT_AN_OBJECT);
    const { failures } = await runLocalPass({
      ...this.options,
      model: this.model,
      temperature: PRESENCE_TEMPERATURE,
      stage: 'presence-local',
      label: 'presence read',
      asks: scenes.map((scene) => ({ ...askAbout(scene), key: scene.name, scene })),
      onCall({ json, outputTruncated, usage, error }, { scene }) {
        lastOutcome = outcomeOf({ answer: json, cut: outputTruncated, usage }, error ?? NOT_AN_OBJECT);
        if (!lastOutcome.answers) report(scene, lastOutcome);
      },
      read: (_answer, { scene }) => (lastOutcome.answers ? scene : null),
      // An answer is handed on only here, where a failure to store it ends the pass.
      onResult: (scene) => report(scene, lastOutcome),
    });
    for (const { id, reason } of failures) {
      const neverAsked = unreportedScenes.get(id);
      if (neverAsked) report(neverAsked, unanswered(reason));
    }
  }
}

/** Answers from a script, by the name of the scene. */
export class StubScenePresenceReader implements ScenePresenceReader {
  readonly provider = 'stub';
  readonly model = 'stub';

  constructor(private readonly script: ReadonlyMap<string, PresenceAnswer[]>) {}

  async readAll(scenes: readonly PresenceScene[], onScene: OnScene): Promise<void> {
    for (const scene of scenes)
      onScene(scene, { answers: this.script.get(scene.name) ?? [], error: null, usage: ZERO_USAGE });
  }
}
