import type Anthropic from '@anthropic-ai/sdk';
import { isRecord, textOrNull } from '../../../shared/common/unknownValues';
import type { AnchorArm } from '../../../shared/types/disclosure/anchoring';
import type { LaneTool } from '../ai/structuredOutput';
import { claudePath, extractionModel, geminiPath, LaneEngine, localPath, type StructuredLane } from './laneRequest';
import type { LocalEngineOptions } from './localPass';

export interface AnchorAsk {
  revelationName: string;
  /** What the author wrote about the secret's first hint or its revelation. */
  authorSentence: string;
  eventKind: 'exposed' | 'recognized';
  passage: string;
  reader?: 'attentive' | 'casual';
  arm?: AnchorArm;
}

export interface AnchorAnswer {
  found: boolean;
  quote: string;
}

/** Says whether a passage shows a moment of a secret's disclosure, and with which words. */
export interface AnchorResolver {
  readonly model?: string;
  readonly temperature?: number;
  resolve(ask: AnchorAsk): Promise<AnchorAnswer>;
}

export const MAX_TOKENS = 1024;

export const ANCHOR_TOOL: LaneTool = {
  name: 'record_anchor_quote',
  description: 'Record the words from the passage that show the described moment, or that the moment is absent.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['found', 'quote'],
    properties: {
      found: { type: 'boolean', description: 'True only when the passage itself contains the described moment.' },
      quote: {
        type: 'string',
        description: 'The words from the passage, copied exactly. The empty string when found is false.',
      },
    },
  },
};

const instructionsWith = (introduction: string, moment: string): string =>
  `You find the exact words in a passage of a book that show a described moment.

${introduction}

Call \`record_anchor_quote\` exactly once.
- When the passage contains ${moment}, set \`found\` to true and \`quote\` to the words from the passage that show it, copied exactly as they appear, between about ten and forty words long.
- When it does not, set \`found\` to false and \`quote\` to the empty string. This is the ordinary and right answer: the passage is one part of a long book, and most parts of a book do not contain any given moment.

Rules:
- Copy the words. Do not describe what happens.
- Never write a chapter number, a page number, a position or a count anywhere in your answer.
- Never write words that are not in the passage.
- When you are unsure whether the passage really shows the moment, answer false.`;

export const ANCHOR_INSTRUCTIONS_CONTROL = instructionsWith(
  'You are given the name of a secret, one sentence the author wrote about when that secret was hinted at or revealed, and a passage.',
  'the moment the author describes',
);

export const ANCHOR_INSTRUCTIONS = instructionsWith(
  'You are given the name of a secret, a description of the moment to find, and a passage. The\npassage is the only text in front of you.',
  'the moment described',
);

export const instructionsFor = (arm: AnchorArm = 'control'): string =>
  arm === 'control' ? ANCHOR_INSTRUCTIONS_CONTROL : ANCHOR_INSTRUCTIONS;

const readerSentence = (reader: AnchorAsk['reader']): string =>
  reader === 'casual'
    ? 'This reader only notices what the passage states outright.'
    : 'This reader notices the earliest words in the passage that genuinely support the moment.';

export const renderAsk = ({
  revelationName,
  authorSentence,
  eventKind,
  passage,
  reader,
  arm = 'control',
}: AnchorAsk): string =>
  [
    `SECRET: ${revelationName}`,
    `${arm === 'control' ? 'THE AUTHOR WROTE' : 'MOMENT TO FIND'}: ${authorSentence}`,
    '',
    ...(eventKind === 'recognized' ? [readerSentence(reader), ''] : []),
    'PASSAGE:',
    passage,
  ].join('\n');

export function toAnswer(raw: unknown): AnchorAnswer {
  if (!isRecord(raw)) return { found: false, quote: '' };
  const quote = textOrNull(raw.quote)?.trim() ?? '';
  return { found: raw.found === true && quote !== '', quote };
}

const laneFor = (arm: AnchorAsk['arm']): StructuredLane<AnchorAsk> => ({
  tool: ANCHOR_TOOL,
  instructions: instructionsFor(arm),
  render: renderAsk,
  outputTokens: () => MAX_TOKENS,
  idOf: () => 'anchor-quote',
  stage: 'anchor-quote-local',
  label: 'anchor quote',
  cutWarning: (provider) =>
    provider === 'ollama'
      ? '[anchor-local] the answer hit the output budget — quote DISCARDED, not banked partial'
      : '[anchor] the answer hit the output budget — quote DISCARDED rather than banked partial',
});

class AnchorEngine extends LaneEngine implements AnchorResolver {
  async resolve(ask: AnchorAsk): Promise<AnchorAnswer> {
    const [answer] = await this.ask(laneFor(ask.arm), [ask]);
    return toAnswer(answer);
  }
}

export class ClaudeAnchorResolver extends AnchorEngine {
  constructor(client?: Anthropic) {
    super(claudePath(client));
  }
}

export class GeminiAnchorResolver extends AnchorEngine {
  constructor(apiKey?: string) {
    super(geminiPath(apiKey));
  }
}

export interface LocalAnchorOptions extends LocalEngineOptions {
  model?: string;
  temperature?: number;
}

export class OllamaAnchorResolver extends AnchorEngine {
  /** Unset, the server samples at its own default. */
  readonly temperature?: number;

  constructor(opts: LocalAnchorOptions = {}) {
    super(localPath(opts), opts.model ?? extractionModel('ollama'));
    this.temperature = opts.temperature;
  }
}

/** Answers from a script and keeps what it was asked, for the self-checks of the anchoring pass. */
export class StubAnchorResolver implements AnchorResolver {
  readonly asks: AnchorAsk[] = [];

  constructor(private readonly script: AnchorAnswer | ((ask: AnchorAsk) => AnchorAnswer)) {}

  async resolve(ask: AnchorAsk): Promise<AnchorAnswer> {
    this.asks.push(ask);
    return typeof this.script === 'function' ? this.script(ask) : this.script;
  }
}
