import type Anthropic from '@anthropic-ai/sdk';
import type { AiProvider } from '../../../shared/ai/constants';
import { inGroupsOf } from '../../../shared/common/inGroupsOf';
import { asList, isRecord, textOrNull } from '../../../shared/common/unknownValues';
import type { LaneTool } from '../ai/structuredOutput';
import { claudePath, extractionModel, geminiPath, type LanePath, localPath, type StructuredLane } from './laneRequest';
import type { LocalEngineOptions } from './localPass';

export interface RescanQuestion {
  rowId: string;
  subjectKind: string;
  subjectRef: string;
  field: string;
  /** What an earlier reading claimed the book says. */
  claim: string;
  passage: string;
}

/** Words only. A model cannot count characters, so the run finds them in the book itself. */
export interface RescanAnswer {
  rowId: string;
  quote: string | null;
}

/** Asks a second model for the exact words of a passage that describe a field. */
export interface CitationRescanner {
  readonly provider: AiProvider;
  readonly model: string;
  /** `provider` is the one that the run was authorised for. `onAnswers` gets those of each request as it ends. */
  rescan(
    questions: readonly RescanQuestion[],
    provider: AiProvider,
    onAnswers?: (answers: RescanAnswer[]) => void,
  ): Promise<RescanAnswer[]>;
}

const TOKENS_PER_ANSWER = 320;
const MIN_OUTPUT_TOKENS = 1024;
const MAX_OUTPUT_TOKENS = 8192;
const PAID_GROUP_SIZE = 25;

export const outputBudget = (questionCount: number): number =>
  Math.min(MAX_OUTPUT_TOKENS, Math.max(MIN_OUTPUT_TOKENS, questionCount * TOKENS_PER_ANSWER));

export const RESCAN_TOOL: LaneTool = {
  name: 'record_passage_readings',
  description: 'Record, for each numbered passage, the exact words in it that describe the named field, or nothing.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['answers'],
    properties: {
      answers: {
        type: 'array',
        description: 'One entry for every passage given. Include every id, even when nothing was found.',
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['row_id', 'quote'],
          properties: {
            row_id: { type: 'string', description: 'The exact id of the passage this entry answers.' },
            quote: {
              type: ['string', 'null'],
              description:
                'The exact words, copied from the passage, that describe the field, or null when the passage says ' +
                'nothing about it. Never paraphrase. Never quote from memory.',
            },
          },
        },
      },
    },
  },
};

const INSTRUCTIONS = `You read passages from a book and report what they ACTUALLY say.

Each numbered passage comes with:
- a field, such as "occupation" or "psychology", describing a character or a place;
- the passage itself, which is the real text of the book;
- what an earlier tool claimed the book says. It is shown only so that you know which detail is meant, and its wording may not be in the book at all.

Call \`record_passage_readings\` exactly once, with one entry in \`answers\` for every id you were given: the id as \`row_id\`, and a \`quote\`.

Rules:
- \`quote\` holds words COPIED EXACTLY from that id's passage, character for character, in one unbroken run. Never paraphrase, never tidy punctuation, never quote from memory or from the earlier claim.
- When the passage says nothing about the field, \`quote\` is null. That is a correct and useful answer; a guess is far worse than a null.
- Do not judge whether the earlier claim was right. You are reading the page, not correcting the claim.
- Quote the shortest span that carries the detail, never a whole paragraph.
- Never report a location, an offset or a position. Only the words.`;

const renderQuestion = ({ rowId, subjectKind, subjectRef, field, claim, passage }: RescanQuestion): string =>
  `--- id: ${rowId}
subject: ${subjectKind} "${subjectRef}"
field: ${field}
an earlier tool claimed: ${JSON.stringify(claim)}
PASSAGE:
${passage}`;

const renderQuestions = (questions: readonly RescanQuestion[]): string => questions.map(renderQuestion).join('\n\n');

/** The first answer for each row. One for a row that nobody asked about stays: the run counts those. */
export function sanitizeAnswers(raw: unknown): RescanAnswer[] {
  const answers = new Map<string, RescanAnswer>();
  for (const entry of asList(raw).filter(isRecord)) {
    const rowId = textOrNull(entry.row_id);
    if (rowId && !answers.has(rowId)) answers.set(rowId, { rowId, quote: textOrNull(entry.quote) });
  }
  return [...answers.values()];
}

function assertProviderMatches(ownProvider: AiProvider, runProvider: AiProvider): void {
  if (ownProvider === runProvider) return;
  throw new Error(
    `Re-scan transport mismatch: this rescanner speaks for "${ownProvider}" but the run door authorised "${runProvider}". Nothing was asked. This is a wiring fault in rescannerFor(), not a setting.`,
  );
}

const LANE: StructuredLane<readonly RescanQuestion[]> = {
  tool: RESCAN_TOOL,
  instructions: INSTRUCTIONS,
  render: renderQuestions,
  outputTokens: (group) => outputBudget(group.length),
  idOf: (group) => group.map(({ rowId }) => rowId).join(', '),
  stage: 'citation-rescan-local',
  label: 're-scan',
  cutWarning: (provider, group) =>
    provider === 'ollama'
      ? '[rescan-local] one reading hit the output budget — DISCARDED rather than partial'
      : `[rescan-${provider === 'google' ? 'gemini' : 'claude'}] a group of ${group.length} hit the output budget — DISCARDED rather than banked partial. Those rows keep no attempt row and will be asked again on the next drain.`,
};

class RescanEngine implements CitationRescanner {
  readonly provider: AiProvider;
  readonly model: string;

  constructor(private readonly path: LanePath) {
    this.provider = path.provider;
    this.model = extractionModel(path.provider);
  }

  async rescan(
    questions: readonly RescanQuestion[],
    provider: AiProvider,
    onAnswers?: (answers: RescanAnswer[]) => void,
  ): Promise<RescanAnswer[]> {
    assertProviderMatches(this.provider, provider);
    if (questions.length === 0) return [];
    // Groups make few billed requests; single questions keep a local model's window small.
    const groups = inGroupsOf(questions, provider === 'ollama' ? 1 : PAID_GROUP_SIZE);
    const replies = await this.path.ask(this.model, LANE, groups, ({ answers }) =>
      onAnswers?.(sanitizeAnswers(answers)),
    );
    return sanitizeAnswers(replies.flatMap(({ answers }) => asList(answers)));
  }
}

export class ClaudeCitationRescanner extends RescanEngine {
  constructor(client?: Anthropic) {
    super(claudePath(client));
  }
}

export class GeminiCitationRescanner extends RescanEngine {
  constructor(apiKey?: string) {
    super(geminiPath(apiKey));
  }
}

export class OllamaCitationRescanner extends RescanEngine {
  constructor(opts?: LocalEngineOptions) {
    super(localPath(opts));
  }
}
