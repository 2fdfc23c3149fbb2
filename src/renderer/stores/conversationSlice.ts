import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import type { ApprovalRequest, ConversationMessage, ToolCallInfo } from '../../shared/types/writing/chat';
import { newMessage } from '../../shared/writing/conversation';
import { noteSeries } from './seriesScope';

export interface ConversationState {
  /** The chapter that the writers' room is about. */
  selectedChapterId: string | null;
  /** The conversation of that chapter, and of no other. */
  writingMessages: readonly ConversationMessage[];
  historyLoading: boolean;
  historyFailure: string | null;
  /** The open questions of the ghostwriter, whichever chapter they were asked in. */
  writingApprovals: readonly ApprovalRequest[];
  /** A message is under way. */
  isWriting: boolean;
  /** The ghostwriter is at work on it: before that, the author may still be asked about the cost. */
  isThinking: boolean;
}

export interface ConversationActions {
  /** Selects a chapter whose conversation is empty, or none. */
  setSelectedChapterId(id: string | null): void;
  /** Selects a chapter and reads its conversation. The caller sees no failure. */
  loadHistory(chapterId: string): Promise<void>;
  /**
   * Settles when the ghostwriter has finished, which may be after an answer of the author's. False when the message was
   * never sent: she declined the cost, or no AI may run.
   */
  sendMessage(chapterId: string, text: string): Promise<boolean>;
  approveRequest(id: string, approved: boolean, note?: string): Promise<void>;
  addMessage(message: ConversationMessage): void;
  addApproval(approval: ApprovalRequest): void;
  updateToolCall(msgId: string, toolCall: ToolCallInfo): void;
  setWriting(isWriting: boolean): void;
}

const NO_MESSAGES = { writingMessages: [], historyLoading: false, historyFailure: null };

export const emptyConversation = (): ConversationState => ({
  ...NO_MESSAGES,
  selectedChapterId: null,
  writingApprovals: [],
  isWriting: false,
  isThinking: false,
});

const without = <Item extends { id: string }>(list: readonly Item[], id: string): Item[] =>
  list.filter((item) => item.id !== id);

/** Puts an item in the place of the one with its id, or at the end. */
const withItem = <Item extends { id: string }>(list: readonly Item[], item: Item): Item[] =>
  list.some(({ id }) => id === item.id) ? list.map((held) => (held.id === item.id ? item : held)) : [...list, item];

export function conversationActions(
  set: (changes: Partial<ConversationState>) => void,
  get: () => ConversationState & ConversationActions,
): ConversationActions {
  let selections = 0;

  return {
    setSelectedChapterId(selectedChapterId) {
      selections += 1;
      set({ ...NO_MESSAGES, selectedChapterId });
    },

    async loadHistory(chapterId) {
      get().setSelectedChapterId(chapterId);
      set({ historyLoading: true });
      const [selection, sameSeries] = [selections, noteSeries()];
      const [history, historyFailure] = await taleweft.writing.getHistory(chapterId).then(
        (messages) => [messages, null] as const,
        (failure: unknown) => [[], unwrapIpcMessage(failure)] as const,
      );
      if (selection !== selections || !sameSeries()) return;
      // What was pushed meanwhile is in the history already, but for the notes that are never stored.
      const unstored = get().writingMessages.filter((live) => !history.some(({ id }) => id === live.id));
      set({ writingMessages: [...history, ...unstored], historyFailure, historyLoading: false });
    },

    async sendMessage(chapterId, text) {
      const sameSeries = noteSeries();
      const message = newMessage('user', chapterId, text);
      get().addMessage(message);
      set({ isWriting: true });
      let isSent = false;
      try {
        isSent = (await taleweft.writing.send(chapterId, text)) === true;
        return isSent;
      } finally {
        if (sameSeries()) get().setWriting(false);
        if (!isSent) set({ writingMessages: without(get().writingMessages, message.id) });
      }
    },

    async approveRequest(id, approved, note) {
      await taleweft.writing.approve(id, approved, note);
      set({ writingApprovals: without(get().writingApprovals, id) });
    },

    addMessage(message) {
      const { selectedChapterId, writingMessages } = get();
      if (message.sceneId === selectedChapterId) set({ writingMessages: withItem(writingMessages, message) });
    },

    addApproval: (approval) => set({ writingApprovals: withItem(get().writingApprovals, approval) }),

    updateToolCall: (msgId, toolCall) =>
      set({
        writingMessages: get().writingMessages.map((message) =>
          message.id === msgId ? { ...message, toolCalls: withItem(message.toolCalls ?? [], toolCall) } : message,
        ),
      }),

    setWriting: (isWriting) => set({ isWriting, isThinking: isWriting }),
  };
}
