import { CLAUDE_MAX_TOKENS } from '../../../../shared/ai/constants';
import { asList, asRecord, asText, isRecord, valueAt } from '../../../../shared/common/unknownValues';
import type { ChatToolCall, TranscriptEntry } from '../../../../shared/types/writing/chat';
import { parseResult } from '../../../../shared/writing/transcript';
import { missingKeyMessage, resolveApiKey } from '../../ai/apiKey';
import {
  finishReasonOf,
  type GeminiPart,
  geminiRefusal,
  generateGeminiContent,
  isGeminiCutOff,
  roomForWords,
} from '../../ai/gemini/geminiClient';
import { coerceJsonObject, isFreeFormObject, toGeminiSchema } from '../../ai/structuredOutput';
import {
  type ChatModel,
  type ChatRequest,
  type ChatTurn,
  CLAUDE_ECHO_MARK,
  emptyTurn,
  isEmptyTurn,
  isMintedCallId,
  mintCallId,
} from './chatModel';

const GEMINI_CONTEXT_TOKENS = 1_048_576;

/** Makes objects again of those that `toGeminiSchema` had travel as texts. */
function restoreFreeForm(schema: unknown, value: unknown): unknown {
  if (!isRecord(schema)) return value;
  if (isFreeFormObject(schema)) return coerceJsonObject(value);
  if (Array.isArray(value)) return value.map((element) => restoreFreeForm(schema.items, element));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, restoreFreeForm(valueAt(schema, 'properties', name), member)]),
  );
}

function asStruct(content: string): Record<string, unknown> {
  const result = parseResult(content);
  return isRecord(result) ? result : { result };
}

/** A model that gave its call an id looks for it in the response; one that gave none goes by the order. */
const givenId = (id: string) => (isMintedCallId(id) ? {} : { id });

function partsOf(entry: TranscriptEntry): GeminiPart[] {
  if (entry.role === 'user') return [{ text: entry.text }];
  if (entry.role === 'tool') {
    return entry.results.map(({ callId, name, content }) => ({
      functionResponse: { ...givenId(callId), name, response: asStruct(content) },
    }));
  }
  const calls = entry.toolCalls.map(({ id, name, args, echo }) => ({
    functionCall: { ...givenId(id), name, args },
    ...(echo && !echo.startsWith(CLAUDE_ECHO_MARK) && { thoughtSignature: echo }),
  }));
  return [...(entry.text ? [{ text: entry.text }] : []), ...calls];
}

const toGeminiContents = (transcript: ChatRequest['transcript']) =>
  transcript
    .map((entry) => ({ role: entry.role === 'assistant' ? 'model' : 'user', parts: partsOf(entry) }))
    .filter(({ parts }) => parts.length > 0);

function fromGeminiResponse(response: unknown, tools: ChatRequest['tools']): ChatTurn {
  const refusal = geminiRefusal(response);
  if (refusal) throw new Error(refusal);
  const parts = asList(valueAt(response, 'candidates', 0, 'content', 'parts')).map(asRecord);
  const text = parts.map((part) => (part.thought === true ? '' : asText(part.text))).join('');
  const toolCalls = parts.flatMap(({ functionCall, thoughtSignature }): ChatToolCall[] => {
    const { id, name, args } = asRecord(functionCall);
    if (typeof name !== 'string') return [];
    const schema = tools.find((tool) => tool.name === name)?.parameters;
    return [
      {
        id: asText(id) || mintCallId('gemini'),
        name,
        args: asRecord(restoreFreeForm(schema, coerceJsonObject(args))),
        ...(typeof thoughtSignature === 'string' && { echo: thoughtSignature }),
      },
    ];
  });
  const reason = finishReasonOf(response);
  if (isEmptyTurn({ text, toolCalls })) throw emptyTurn('Gemini', reason && `finishReason: ${reason}`);
  if (!isGeminiCutOff(response)) return { text, toolCalls };
  return { text, toolCalls, cutOff: parts.at(-1)?.functionCall ? 'in a call' : 'in words' };
}

export class GeminiChatModel implements ChatModel {
  readonly provider = 'google';

  constructor(
    readonly model: string,
    private readonly send = generateGeminiContent,
  ) {}

  trainedContext = async () => GEMINI_CONTEXT_TOKENS;

  async turn({ system, transcript, tools }: ChatRequest): Promise<ChatTurn> {
    const apiKey = resolveApiKey('google');
    if (!apiKey) throw new Error(missingKeyMessage('google'));
    const functionDeclarations = tools.map((tool) => ({ ...tool, parameters: toGeminiSchema(tool.parameters) }));
    const response = await this.send(apiKey, this.model, {
      systemInstruction: { parts: [{ text: system }] },
      contents: toGeminiContents(transcript),
      tools: [{ functionDeclarations }],
      generationConfig: roomForWords(this.model, CLAUDE_MAX_TOKENS),
    });
    return fromGeminiResponse(response, tools);
  }
}
