import { asList, asRecord, asText, isRecord, parseJson } from '../common/unknownValues';
import type { ChatTranscript, ConversationMessage, ToolCallInfo, TranscriptEntry } from '../types/writing/chat';
import { LEGACY_ID_PREFIX } from './conversation';

const FORMAT = 'writers-room-chat/1';

export const transcriptEnvelope = (entries: readonly TranscriptEntry[]): ChatTranscript => ({
  format: FORMAT,
  entries,
});

/** The value of a result's JSON text; the text itself when it is none. */
export function parseResult(content: string): unknown {
  const value = parseJson(content);
  return value === undefined ? content : value;
}

/** Reads the form of the first conversations: a list of Anthropic's messages. */
function fromLegacyAnthropic(rows: unknown[]): TranscriptEntry[] {
  const toolNames = new Map<string, string>();
  return rows.map(asRecord).flatMap(({ role, content }, index): TranscriptEntry[] => {
    const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : asList(content);
    const blocksOf = (type: string) => blocks.map(asRecord).filter((block) => block.type === type);
    const texts = blocksOf('text').flatMap((block) => (typeof block.text === 'string' ? [block.text] : []));
    const message = { id: LEGACY_ID_PREFIX + index, text: texts.join('\n'), at: null };
    if (role === 'assistant') {
      const toolCalls = blocksOf('tool_use').map(({ id, name, input }) => ({
        id: String(id),
        name: String(name),
        args: asRecord(input),
      }));
      for (const { id, name } of toolCalls) toolNames.set(id, name);
      return [{ role, ...message, toolCalls, model: null }];
    }
    if (role !== 'user') return [];
    const results = blocksOf('tool_result').map((block) => ({
      callId: String(block.tool_use_id),
      name: toolNames.get(String(block.tool_use_id)) ?? '',
      content: typeof block.content === 'string' ? block.content : JSON.stringify(block.content ?? null),
      isError: block.is_error === true,
    }));
    return [
      ...(results.length > 0 ? [{ role: 'tool' as const, results, at: null }] : []),
      ...(message.text ? [{ role: 'user' as const, ...message }] : []),
    ];
  });
}

const hasTexts = (value: unknown, ...fields: string[]): boolean =>
  isRecord(value) && fields.every((field) => typeof value[field] === 'string');

const allHaveTexts = (list: unknown, ...fields: string[]): boolean =>
  Array.isArray(list) && list.every((value) => hasTexts(value, ...fields));

function isEntry(value: unknown): value is TranscriptEntry {
  const { role, toolCalls, results } = asRecord(value);
  if (role === 'tool') return allHaveTexts(results, 'callId', 'name', 'content');
  if (!hasTexts(value, 'id', 'text')) return false;
  return role === 'user' || (role === 'assistant' && allHaveTexts(toolCalls, 'id', 'name'));
}

/** Null for a text that holds something, but no conversation that this version can read. */
export function parseTranscript(text: string): TranscriptEntry[] | null {
  const value = text.trim() === '' ? [] : parseJson(text);
  if (Array.isArray(value)) {
    const converted = fromLegacyAnthropic(value);
    return converted.length === 0 && value.length > 0 ? null : converted;
  }
  const { format, entries } = asRecord(value);
  return format === FORMAT && Array.isArray(entries) && entries.every(isEntry) ? entries : null;
}

const readStoredTranscript = (text: string): TranscriptEntry[] => parseTranscript(text) ?? [];

/**
 * Answers the calls that were left open when the application ended in the middle of a message. No provider goes on with
 * a conversation that has one.
 */
export function withEveryCallAnswered(entries: readonly TranscriptEntry[]): TranscriptEntry[] {
  const content = JSON.stringify({ error: 'The application was closed before this call was answered.' });
  const hasCalls = (entry?: TranscriptEntry) => entry?.role === 'assistant' && entry.toolCalls.length > 0;
  return entries.flatMap((entry, index): TranscriptEntry[] => {
    if (entry.role === 'tool' && hasCalls(entries[index - 1])) return [];
    if (entry.role !== 'assistant' || !hasCalls(entry)) return [entry];
    const next = entries[index + 1];
    const answers = next?.role === 'tool' ? next : { role: 'tool' as const, results: [], at: null };
    const missing = entry.toolCalls
      .filter(({ id }) => !answers.results.some(({ callId }) => callId === id))
      .map(({ id, name }) => ({ callId: id, name, content, isError: true }));
    return [entry, { ...answers, results: [...answers.results, ...missing] }];
  });
}

/** What a card shows once its call has ended. */
export function outcomeOf(content: string, isError: boolean): Pick<ToolCallInfo, 'status' | 'result' | 'error'> {
  const result = parseResult(content);
  if (!isError) return { status: 'completed', result };
  return { status: 'failed', result, error: asText(asRecord(result).error) || content };
}

function toConversationMessages(
  entries: readonly TranscriptEntry[],
  chapterId: string,
  fallbackAt: string,
): ConversationMessage[] {
  const cards = new Map<string, ToolCallInfo>();
  return entries.flatMap((entry): ConversationMessage[] => {
    if (entry.role === 'tool') {
      for (const { callId, content, isError } of entry.results) {
        const card = cards.get(callId);
        if (card) Object.assign(card, outcomeOf(content, isError));
      }
      return [];
    }
    const { id, role, text, at } = entry;
    const message = { id, role, content: text, timestamp: at ?? fallbackAt, sceneId: chapterId };
    if (entry.role === 'user') return [message];
    const toolCalls = entry.toolCalls.map(
      ({ id, name, args }): ToolCallInfo => ({ id, name, input: args, status: 'pending' }),
    );
    for (const card of toolCalls) cards.set(card.id, card);
    return [{ ...message, ...(toolCalls.length > 0 && { toolCalls }), ...(entry.model && { modelId: entry.model }) }];
  });
}

export const historyForRenderer = (
  text: string,
  chapterId = '',
  fallbackAt = new Date(0).toISOString(),
): ConversationMessage[] => toConversationMessages(readStoredTranscript(text), chapterId, fallbackAt);
