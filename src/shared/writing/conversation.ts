import { asRecord } from '../common/unknownValues';
import type { ConversationMessage } from '../types/writing/chat';

/** The most model calls that one message may use. */
export const WRITERS_ROOM_MAX_TURNS = 50;

/** The tool by which the ghostwriter asks the author something. */
export const QUESTION_TOOL = 'request_approval';

/** Declines, where the model offers no option of its own that does. */
export const REJECT_OPTION = 'Reject';

/** A model writes the options in its own words, and would take an approval by "No" for a yes. */
export const isRefusal = (option: string): boolean => ['reject', 'no'].includes(option.toLowerCase());

/** Whether the result of a question is a yes and nothing else: a note, or a choice among several, asks for something new. */
export function isPlainYes(result: unknown): boolean {
  const { approved, director_note } = asRecord(result);
  return approved === true && !director_note;
}

/** Begins the ids of the messages from the time when only Claude could answer. */
export const LEGACY_ID_PREFIX = 'legacy-';

export const planningOpener = (chapterNumber: number): string =>
  `I want to create a new chapter. Please analyze the full Knowledge Base and suggest a concept for Chapter ${chapterNumber}.`;

export const newMessage = (
  role: ConversationMessage['role'],
  chapterId: string,
  content: string,
): ConversationMessage => ({
  id: crypto.randomUUID(),
  role,
  content,
  timestamp: new Date().toISOString(),
  sceneId: chapterId,
});

export function senderOf({ id, role, modelId }: ConversationMessage): string {
  if (role === 'user') return 'You';
  // A failure of a local model that was signed "Claude" would say that the text had left the computer.
  return modelId ?? (id.startsWith(LEGACY_ID_PREFIX) ? 'Claude' : 'Taleweft');
}
