// A conversation with the ghostwriter: as it is stored and sent to any provider, and as the page shows it.

export interface ChatToolCall {
  id: string;
  name: string;
  args: Record<string, unknown>;
  /** What the provider wants handed back with this call. It means nothing to the others. */
  echo?: string;
}

export interface ChatToolResult {
  callId: string;
  name: string;
  /** The JSON text of the tool's answer, or of `{ error }`. */
  content: string;
  isError: boolean;
}

/** A tool entry directly follows the assistant entry whose calls it answers. `model` is null for the room's own notes. */
export type TranscriptEntry =
  | { role: 'user'; id: string; text: string; at: string | null }
  | { role: 'assistant'; id: string; text: string; toolCalls: ChatToolCall[]; model: string | null; at: string | null }
  | { role: 'tool'; results: ChatToolResult[]; at: string | null };

export interface ChatTranscript {
  format: 'writers-room-chat/1';
  entries: readonly TranscriptEntry[];
}

export interface ToolCallInfo {
  id: string;
  name: string;
  input: unknown;
  /** A stored call is pending while no result was recorded for it. */
  status: 'pending' | 'executing' | 'completed' | 'failed';
  result?: unknown;
  error?: string;
  /** Known only while the call is watched. */
  durationMs?: number;
}

export interface ConversationMessage {
  id: string;
  role: 'user' | 'assistant';
  content: string;
  timestamp: string;
  /** The chapter's id. */
  sceneId: string;
  modelId?: string;
  toolCalls?: ToolCallInfo[];
}

export interface ApprovalRequest {
  id: string;
  question: string;
  context: string;
  options: string[];
  sceneId: string;
}
