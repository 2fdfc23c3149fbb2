import type Anthropic from '@anthropic-ai/sdk';
import { CLAUDE_MAX_TOKENS } from '../../../../shared/ai/constants';
import { asList, asRecord, parseJson } from '../../../../shared/common/unknownValues';
import type { ChatToolCall, TranscriptEntry } from '../../../../shared/types/writing/chat';
import { type ClaudeParams, sendClaudeMessage } from '../../ai/anthropic/claudeRequest';
import { missingKeyMessage, resolveApiKey } from '../../ai/apiKey';
import { claudeClient } from '../../ai/providerClients';
import { type ChatModel, type ChatRequest, type ChatTurn, CLAUDE_ECHO_MARK, emptyTurn, isEmptyTurn } from './chatModel';

/** What every model holds. Some hold more, but no request says which. */
const CLAUDE_CONTEXT_TOKENS = 200_000;

const thinkingOf = ([{ echo = '' } = {}]: Partial<ChatToolCall>[]) =>
  echo.startsWith(CLAUDE_ECHO_MARK)
    ? (asList(parseJson(echo.slice(CLAUDE_ECHO_MARK.length))) as Anthropic.ContentBlockParam[])
    : [];

function toAnthropicMessages(transcript: readonly TranscriptEntry[]): Anthropic.MessageParam[] {
  // Claude needs its thinking back while it answers one message. Older thinking belongs to another system text.
  const lastAsked = transcript.findLastIndex(({ role }) => role === 'user');
  return transcript.flatMap((entry, index): Anthropic.MessageParam[] => {
    if (entry.role === 'user') return [{ role: 'user', content: entry.text }];
    const content: Anthropic.ContentBlockParam[] =
      entry.role === 'tool'
        ? entry.results.map(({ callId, content, isError }) => ({
            type: 'tool_result',
            tool_use_id: callId,
            content,
            is_error: isError,
          }))
        : [
            ...(index > lastAsked ? thinkingOf(entry.toolCalls) : []),
            ...(entry.text.trim() ? [{ type: 'text' as const, text: entry.text }] : []),
            ...entry.toolCalls.map(({ id, name, args }) => ({ type: 'tool_use' as const, id, name, input: args })),
          ];
    return content.length > 0 ? [{ role: entry.role === 'tool' ? 'user' : 'assistant', content }] : [];
  });
}

function fromAnthropicResponse({ content, stop_reason }: Anthropic.Message): ChatTurn {
  const text = content.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join('\n');
  const toolCalls = content.flatMap((block): ChatToolCall[] =>
    block.type === 'tool_use' ? [{ id: block.id, name: block.name, args: asRecord(block.input) }] : [],
  );
  if (isEmptyTurn({ text, toolCalls })) throw emptyTurn('Anthropic', stop_reason);
  const thinking = content.filter(({ type }) => type === 'thinking' || type === 'redacted_thinking');
  if (toolCalls[0] && thinking.length > 0) toolCalls[0].echo = CLAUDE_ECHO_MARK + JSON.stringify(thinking);
  return { text, toolCalls };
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
