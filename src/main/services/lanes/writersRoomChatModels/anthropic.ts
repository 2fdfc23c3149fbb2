import type Anthropic from '@anthropic-ai/sdk';
import { CLAUDE_MAX_TOKENS } from '../../../../shared/ai/constants';
import { asList, asRecord, parseJson } from '../../../../shared/common/unknownValues';
import type { ChatToolCall, TranscriptEntry } from '../../../../shared/types/writing/chat';
import {
  type ClaudeParams,
  claudeRefusal,
  isCutOff,
  isThinking,
  sendClaudeMessage,
} from '../../ai/anthropic/claudeRequest';
import { missingKeyMessage, resolveApiKey } from '../../ai/apiKey';
import { claudeClient } from '../../ai/providerClients';
import { type ChatModel, type ChatRequest, type ChatTurn, CLAUDE_ECHO_MARK, emptyTurn, isEmptyTurn } from './chatModel';

/**
 * Some models hold far more. But one message may make fifty calls, each with all of the conversation, so a larger limit
 * would multiply the worst bill.
 */
const CLAUDE_CONTEXT_TOKENS = 200_000;

type Block = Anthropic.ContentBlockParam;

const callBlock = ({ id, name, args }: ChatToolCall): Block => ({ type: 'tool_use', id, name, input: args });

/** An answer with thinking in it goes back block by block, in its own order. The calls themselves are in the entry. */
function echoOf(content: Anthropic.ContentBlock[]): string | undefined {
  if (!content.some(isThinking)) return undefined;
  const blocks = content.flatMap((block): object[] => {
    if (block.type === 'text') return block.text.trim() ? [{ type: 'text', text: block.text }] : [];
    return [block.type === 'tool_use' ? { type: 'tool_use', id: block.id } : block];
  });
  return CLAUDE_ECHO_MARK + JSON.stringify(blocks);
}

function blocksOf({ text, toolCalls }: ChatTurn): Block[] {
  return [...(text.trim() ? [{ type: 'text' as const, text }] : []), ...toolCalls.map(callBlock)];
}

function echoedBlocks({ toolCalls }: ChatTurn): Block[] | null {
  const { echo = '' } = toolCalls[0] ?? {};
  if (!echo.startsWith(CLAUDE_ECHO_MARK)) return null;
  const blocks = asList(parseJson(echo.slice(CLAUDE_ECHO_MARK.length))) as Block[];
  return blocks.map((block) => {
    const call = block.type === 'tool_use' && toolCalls.find(({ id }) => id === block.id);
    return call ? callBlock(call) : block;
  });
}

function toAnthropicMessages(transcript: readonly TranscriptEntry[]): Anthropic.MessageParam[] {
  // Claude needs its thinking back while it answers one message. Older thinking belongs to another system text.
  const lastAsked = transcript.findLastIndex(({ role }) => role === 'user');
  return transcript.flatMap((entry, index): Anthropic.MessageParam[] => {
    if (entry.role === 'user') return [{ role: 'user', content: entry.text }];
    if (entry.role === 'tool') {
      const content = entry.results.map(({ callId, content, isError }) => ({
        type: 'tool_result' as const,
        tool_use_id: callId,
        content,
        is_error: isError,
      }));
      return content.length > 0 ? [{ role: 'user', content }] : [];
    }
    const content = (index > lastAsked && echoedBlocks(entry)) || blocksOf(entry);
    return content.length > 0 ? [{ role: 'assistant', content }] : [];
  });
}

function fromAnthropicResponse(response: Anthropic.Message): ChatTurn {
  const { content, stop_reason } = response;
  const refusal = claudeRefusal(response);
  if (refusal) throw new Error(refusal);
  const text = content.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join('\n');
  const toolCalls = content.flatMap((block): ChatToolCall[] =>
    block.type === 'tool_use' ? [{ id: block.id, name: block.name, args: asRecord(block.input) }] : [],
  );
  if (isEmptyTurn({ text, toolCalls })) throw emptyTurn('Anthropic', stop_reason);
  const echo = echoOf(content);
  if (toolCalls[0] && echo) toolCalls[0].echo = echo;
  if (!isCutOff(response)) return { text, toolCalls };
  return { text, toolCalls, cutOff: content.at(-1)?.type === 'tool_use' ? 'in a call' : 'in words' };
}

export class AnthropicChatModel implements ChatModel {
  readonly provider = 'anthropic';
  private built?: { key: string; client: Anthropic };

  constructor(
    readonly model: string,
    private readonly create = (params: ClaudeParams) => sendClaudeMessage(this.client(), params),
  ) {}

  /** A key that is saved or removed in Settings counts from the next turn on. */
  private client(): Anthropic {
    const key = resolveApiKey('anthropic');
    if (!key) throw new Error(missingKeyMessage('anthropic'));
    if (this.built?.key !== key) this.built = { key, client: claudeClient() };
    return this.built.client;
  }

  trainedContext = async () => CLAUDE_CONTEXT_TOKENS;

  async turn({ system, transcript, tools }: ChatRequest): Promise<ChatTurn> {
    const response = await this.create({
      model: this.model,
      max_tokens: CLAUDE_MAX_TOKENS,
      system,
      messages: toAnthropicMessages(transcript),
      tools: tools.map(({ name, description, parameters }) => ({ name, description, input_schema: parameters })),
    });
    return fromAnthropicResponse(response);
  }
}
