const SPEAKERS = 'human|user|assistant|ai|system|me|you|claude|gemini|chatgpt|model|prompt|response|q|a';

/**
 * How a turn of a chat log or an interview opens. Only known speakers count: with any word before a colon, a character
 * sheet ("Age: 34") would be taken for a conversation.
 */
const TURN_RES: readonly RegExp[] = [
  new RegExp(`^\\s*(?:\\*\\*)?(?:${SPEAKERS})(?: said)?(?:\\*\\*)?:`, 'i'),
  /^\s*speaker \d+:/i,
  /^\s*\[\d{1,2}:\d{2}(?::\d{2})?\] [^:]{1,40}:/,
];

export const isTurnStart = (line: string): boolean => TURN_RES.some((pattern) => pattern.test(line));
