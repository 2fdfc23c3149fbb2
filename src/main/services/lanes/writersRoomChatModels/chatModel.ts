import type { AiProvider } from '../../../../shared/ai/constants';
import type { ChatToolCall, TranscriptEntry } from '../../../../shared/types/writing/chat';
import { ASK_OTHERWISE } from '../../ai/declined';
import type { LaneTool } from '../../ai/structuredOutput';

export interface ChatToolSpec {
  name: string;
  description: string;
  parameters: LaneTool['input_schema'];
}

export interface ChatRequest {
  system: string;
  transcript: readonly TranscriptEntry[];
  tools: readonly ChatToolSpec[];
}

/** It has text or a call: an answer with neither is a failure. */
export interface ChatTurn {
  text: string;
  toolCalls: ChatToolCall[];
  /** Where the answer stopped at its budget. A call that it stopped in is the last, and holds half of what was meant. */
  cutOff?: 'in words' | 'in a call';
}

export interface ChatModel {
  readonly provider: AiProvider;
  readonly model: string;
  /** How many tokens a call may have; null when the model doesn't say. */
  trainedContext(): Promise<number | null>;
  turn(request: ChatRequest): Promise<ChatTurn>;
}

let mintedCallIds = 0;

/** For a call that came without an id. */
export function mintCallId(prefix: 'gemini' | 'ollama'): string {
  mintedCallIds += 1;
  return `${prefix}-${Date.now().toString(36)}-${mintedCallIds}`;
}

export const isMintedCallId = (id: string): boolean => /^(?:gemini|ollama)-\w+-\d+$/.test(id);

/** Tells Claude's echo from Gemini's, which is stored as it came. */
export const CLAUDE_ECHO_MARK = 'anthropic:';

export const isEmptyTurn = ({ text, toolCalls }: ChatTurn): boolean => text.trim() === '' && toolCalls.length === 0;

export const emptyTurn = (provider: string, reason?: string | null): Error =>
  new Error(`${provider} returned an empty answer${reason ? ` (${reason})` : ''}. ${ASK_OTHERWISE}`);
