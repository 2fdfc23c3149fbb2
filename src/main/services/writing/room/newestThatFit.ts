import { CLAUDE_MAX_TOKENS } from '../../../../shared/ai/constants';
import type { TranscriptEntry } from '../../../../shared/types/writing/chat';
import { requiredContext, thinkingRoom } from '../../ai/ollama/ollamaContext';
import { type ChatModel, type ChatRequest, OLLAMA_CHAT_OUTPUT_TOKENS } from '../../lanes/writersRoomChatModels';

export const leftOutNotice = (model: string): string =>
  `This conversation is too long to send all of it to ${model}, which is given only the newest messages. The earlier ones are all kept here; repeat what it should remember of them.`;

/**
 * The end of a conversation that the model can hold. It begins with a message of the author's, so that no call is parted
 * from its result, and it holds her newest one however long that is.
 */
export async function newestThatFit(
  model: ChatModel,
  { system, tools, transcript }: ChatRequest,
): Promise<readonly TranscriptEntry[]> {
  const window = await model.trainedContext();
  if (!window) return transcript;
  const demand = {
    schemaChars: JSON.stringify(tools).length,
    systemChars: system.length,
    inputChars: 0,
    outputTokens:
      model.provider === 'ollama' ? OLLAMA_CHAT_OUTPUT_TOKENS + thinkingRoom(model.model) : CLAUDE_MAX_TOKENS,
  };
  let start = transcript.findLastIndex(({ role }) => role === 'user');
  for (const [index, entry] of [...transcript.entries()].reverse()) {
    demand.inputChars += JSON.stringify(entry).length;
    if (requiredContext(demand) > window) return transcript.slice(Math.max(start, 0));
    if (entry.role === 'user') start = index;
  }
  return transcript;
}
