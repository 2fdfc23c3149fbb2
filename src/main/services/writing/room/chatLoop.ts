import { randomUUID } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type {
  ChatToolCall,
  ChatToolResult,
  ConversationMessage,
  ToolCallInfo,
  TranscriptEntry,
} from '../../../../shared/types/writing/chat';
import { isPlainYes, QUESTION_TOOL } from '../../../../shared/writing/conversation';
import { outcomeOf, parseResult } from '../../../../shared/writing/transcript';
import { failureMessage } from '../../app/failureMessage';
import { answerLostByClosing } from '../../app/workUnderWay';
import type { ChatModel, ChatRequest, ChatTurn } from '../../lanes/writersRoomChatModels';

export interface ChatLoopInput extends ChatRequest {
  model: ChatModel;
  /** The loop appends to this very list, so that a failure loses none of it. */
  transcript: TranscriptEntry[];
  executeTool(name: string, args: Record<string, unknown>): unknown;
  emit: { message(message: ConversationMessage): void; toolCall(card: ToolCallInfo): void };
  maxTurns: number;
  chapterId: string;
  /** Given the conversation after every step, before the page hears of that step. */
  store?(entries: readonly TranscriptEntry[]): void;
  /** What of the conversation a model call is given; without it, all. */
  partToSend?(): Promise<readonly TranscriptEntry[]>;
  /** Asked before every model call. A sentence ends the message with that note. */
  reasonToStop?(): string | null;
  now?(): string;
  newId?(): string;
}

const ceilingSentence = (maxTurns: number): string =>
  `I stopped after ${maxTurns} model calls, the most one message may use. Nothing was lost — send another message to carry on from here.`;

/** Results stay in the conversation for good: one turn of a model must not make it too long ever to be sent again. */
const MAX_RESULT_CHARS_OF_A_TURN = 200_000;

/** A model that won't write less is stopped after so many answers in a row that ended inside a call. */
const MOST_CUT_CALLS_IN_A_ROW = 3;

const CUT_IN_WORDS =
  'This answer was cut off: it had become as long as one answer may be. Ask for the rest, or for a shorter piece.';
const STOPPED_AFTER_CUT_CALLS = `I stopped: ${MOST_CUT_CALLS_IN_A_ROW} answers in a row were longer than one answer may be, so what they were to save arrived incomplete and was not saved. Ask for a shorter piece, such as a single scene.`;

function refuseAsIncomplete(): never {
  throw new Error(
    'Not carried out: this call arrived incomplete, because your answer was longer than one answer may be. Save a long text in shorter parts, one in each answer and each under a file name of its own.',
  );
}

function refuseAsOvertaken(): never {
  throw new Error(
    'Not carried out: you sent this before the author had answered your question. Go by the answer, and call again only what still agrees with it.',
  );
}

function refuseAsTooMuch(): never {
  throw new Error('Not carried out: the calls before it have brought as much as one turn may. Ask for less at a time.');
}

/** A tool that fails ends nothing: the model reads why, and decides what to do. */
async function resultOf(
  executeTool: ChatLoopInput['executeTool'],
  { id, name, args }: ChatToolCall,
): Promise<ChatToolResult> {
  try {
    return { callId: id, name, content: JSON.stringify((await executeTool(name, args)) ?? null), isError: false };
  } catch (failure) {
    return { callId: id, name, content: JSON.stringify({ error: failureMessage(failure) }), isError: true };
  }
}

/** Answers one message: calls the model and carries out its tools, until it answers in words alone. */
export async function runChatLoop(input: ChatLoopInput): Promise<{ turns: number; stoppedAtCeiling: boolean }> {
  const { model, system, tools, transcript, emit, maxTurns, chapterId, store, reasonToStop } = input;
  const { now = () => new Date().toISOString(), newId = randomUUID } = input;

  function say({ text, toolCalls }: ChatTurn, modelId: string | null): void {
    const [id, at] = [newId(), now()];
    transcript.push({ role: 'assistant', id, text, toolCalls, model: modelId, at });
    const message = { id, role: 'assistant' as const, content: text, timestamp: at, sceneId: chapterId };
    const show = () => emit.message(modelId ? { ...message, modelId } : message);
    try {
      store?.(transcript);
    } catch (cause) {
      // The disk may have filled up meanwhile. The answer is paid for, and a draft may stand in its calls.
      show();
      const error = failureMessage(cause);
      for (const call of toolCalls) {
        emit.toolCall({ id: call.id, name: call.name, input: call.args, status: 'failed', error });
      }
      throw new Error(`This answer could not be stored, so copy what you need of it now. ${error}`, { cause });
    }
    show();
  }

  async function carryOut({ toolCalls: calls, cutOff }: ChatTurn): Promise<void> {
    const results: ChatToolResult[] = [];
    let resultChars = 0;
    // What the model has sent behind a question knows of no answer but yes.
    let isAgreed = true;
    function executorOf(call: ChatToolCall): ChatLoopInput['executeTool'] {
      if (cutOff === 'in a call' && call === calls.at(-1)) return refuseAsIncomplete;
      if (!isAgreed && call.name !== QUESTION_TOOL) return refuseAsOvertaken;
      return resultChars < MAX_RESULT_CHARS_OF_A_TURN ? input.executeTool : refuseAsTooMuch;
    }
    for (const call of calls) {
      // Most tools never wait, and a turn may hold hundreds of calls.
      await nextTurn();
      const card = { id: call.id, name: call.name, input: call.args };
      emit.toolCall({ ...card, status: 'executing' });
      const began = Date.now();
      const result = await resultOf(executorOf(call), call);
      if (call.name === QUESTION_TOOL) isAgreed &&= isPlainYes(parseResult(result.content));
      resultChars += result.content.length;
      const durationMs = Date.now() - began;
      results.push(result);
      store?.([...transcript, { role: 'tool', results, at: now() }]);
      emit.toolCall({ ...card, ...outcomeOf(result.content, result.isError), durationMs });
    }
    transcript.push({ role: 'tool', results, at: now() });
  }

  const note = (text: string): void => say({ text, toolCalls: [] }, null);

  let cutCalls = 0;
  for (let turns = 0; ; turns += 1) {
    const stoppedAtCeiling = turns >= maxTurns;
    const tooManyCut = cutCalls >= MOST_CUT_CALLS_IN_A_ROW && STOPPED_AFTER_CUT_CALLS;
    const reason = stoppedAtCeiling ? ceilingSentence(maxTurns) : tooManyCut || reasonToStop?.();
    if (reason) {
      note(reason);
      return { turns, stoppedAtCeiling };
    }
    const part = (await input.partToSend?.()) ?? transcript;
    const turn = await answerLostByClosing('Your ghostwriter is writing an answer.', model.provider, () =>
      model.turn({ system, transcript: part, tools }),
    );
    say(turn, model.model);
    if (turn.toolCalls.length === 0) {
      if (turn.cutOff) note(CUT_IN_WORDS);
      return { turns: turns + 1, stoppedAtCeiling: false };
    }
    cutCalls = turn.cutOff === 'in a call' ? cutCalls + 1 : 0;
    await carryOut(turn);
  }
}
