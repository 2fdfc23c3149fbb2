import type { KnowledgeDraft } from '../records/records';
import type { ApprovalRequest, ConversationMessage, ToolCallInfo } from '../writing/chat';
import { channel, push } from './channel';

export const WRITERS_ROOM_CHANNELS = {
  /**
   * Answers when the message is over: true where it became part of the conversation, and nothing where it was never
   * sent. All that it brings, a failure too, arrives as pushes.
   */
  'writing:send': channel<(chapterId: string, text: string) => true | undefined>()(),
  'writing:approve': channel<(id: string, approved: boolean, note?: string) => void>()(),
  /** It ends with why the last message failed, until the next is sent. */
  'writing:getHistory': channel<(chapterId: string) => ConversationMessage[]>()(),
};

export const WRITERS_ROOM_PUSHES = {
  'writing:stateChanged': push<[change: { state: 'thinking' | 'error' | 'idle' }]>(),
  'writing:message': push<[message: ConversationMessage]>(),
  'writing:toolCall': push<[toolCall: ToolCallInfo & { sceneId: string }]>(),
  'writing:approval': push<[approval: ApprovalRequest]>(),
  'writing:draftSaved': push<[draft: Pick<KnowledgeDraft, 'filename' | 'episodeNumber' | 'version' | 'stage'>]>(),
};
