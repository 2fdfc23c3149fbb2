/*
 * Puts one question to the chosen local model through the real chat loop, prompt and tool list,
 * and answers its tool calls from canned data. `runWritersRoomLocalProof` finds the models,
 * describes the server, and in 'plan' mode stops there; otherwise it holds the conversation and
 * turns the outcome into an exit code. A proof needs a tool call, an end before the turn limit,
 * and a last answer with words in it.
 */
import type { ModelTiers } from '../../../shared/ai/constants';
import { messageOf } from '../../../shared/common/unknownValues';
import type { TranscriptEntry } from '../../../shared/types/writing/chat';
import { modelTiers } from '../../services/ai/apiKey';
import { probeModelContext, readResidentModels } from '../../services/ai/ollama/ollamaContext';
import { chatModelFor } from '../../services/lanes/ingestEngines';
import { runChatLoop } from '../../services/writing/room/chatLoop';
import { buildWritersRoomPrompt, type WritersRoomPromptData } from '../../services/writing/room/writersRoomPrompt';
import { writersRoomTools } from '../../services/writing/room/writersRoomTools';

/** Whether the chosen local model can call a tool, read its answer and finish in words. It touches no series. */

const MAX_TURNS = 6;
const TICK_MS = 15_000;
/**
 * The prompt data below has an empty list of drafts, so the model can't read the answer off its
 * context. The canned reply of `list_drafts` does hold one for chapter 3.
 */
const QUESTION = 'Which drafts exist for chapter 3? Use your tools to check before you answer.';

const TRAVELLER = {
  coreMotivation: 'to be home on the eightieth day',
  greatestFear: 'a missed connection',
  fatalFlaw: 'pride',
  vocabularyLevel: 'plain',
  humorStyle: 'dry',
  speechPatterns: ['short sentences'],
  sampleLines: ['We leave at nine.'],
  arcStartState: 'settled',
  arcGrowthDirection: 'loosening',
  arcEndState: 'devoted',
  currentStatus: 'travelling',
};

/**
 * Each row's `other` and `type` are lifted out into a single relationship, and the rest is laid
 * over the traits both people share. Ashby thus ends up with `relationships: [{ other: 'Remy',
 * type: 'employer' }]`.
 */
const CONTEXT: WritersRoomPromptData = {
  bible: {
    title: 'The Long Wager',
    logline: 'A wager sends a punctual man around the world.',
    genre: 'adventure',
    tone: 'brisk',
    dialogStyle: 'dry',
    humorApproach: 'understated',
    centralTheme: 'time',
    secondaryThemes: ['loyalty'],
    worldRules: 'the timetable is law',
    technologyLevel: 'steam',
    visualStyle: 'engravings',
  },
  characters: [
    { name: 'Ashby', role: 'lead', age: '40', occupation: 'gentleman', other: 'Remy', type: 'employer' },
    { name: 'Remy', role: 'companion', age: '30', occupation: 'valet', other: 'Ashby', type: 'employee' },
  ].map(({ other, type, ...person }) => ({ ...TRAVELLER, ...person, relationships: [{ other, type }] })),
  locations: [],
  arcs: [],
  previousState: null,
  drafts: [],
  chapterNumber: 3,
  writingStatus: 'drafting',
};

/**
 * Keyed by tool name, whatever the arguments. The file that `list_drafts` names is the one
 * `read_draft` gives back, so a model that follows the first call with the second gets a
 * consistent story.
 */
const CANNED_ANSWERS = new Map<string, unknown>([
  ['list_drafts', [{ filename: 'ch03-draft.md', episodeNumber: 3, stage: 'draft', updatedAt: '2026-09-20' }]],
  ['read_draft', { filename: 'ch03-draft.md', content: 'The steamer left the harbour four minutes late.' }],
  ['query_world', []],
]);

function chosenTiers(): ModelTiers {
  try {
    return modelTiers('ollama');
  } catch (failure) {
    throw new Error(`no Ollama models are chosen — ${messageOf(failure)}`);
  }
}

async function describeServer(model: string): Promise<void> {
  const [resident, { trainedContext }] = await Promise.all([readResidentModels(), probeModelContext(model)]);
  console.log(`model: ${model} (the chosen Ollama escalation tier) · trained context: ${trainedContext ?? 'unknown'}`);
  // Keeps two cases apart: an empty list prints 'nothing', while no list at all prints 'unknown'
  // on the next line.
  const loaded = resident?.length ? JSON.stringify(resident) : 'nothing';
  console.log(`resident now: ${resident ? loaded : 'unknown (daemon not answering?)'}`);
}

async function finishesRoundTrip(tiers: ModelTiers): Promise<boolean> {
  const model = chatModelFor('ollama', tiers);
  // The loop is handed this very array, and the final answer is looked up in it afterwards.
  // Passing a copy would leave only the question here, and the proof would fail.
  const transcript: TranscriptEntry[] = [
    { role: 'user', id: 'proof-ask', text: QUESTION, at: new Date().toISOString() },
  ];
  const calls: string[] = [];
  const began = Date.now();
  const seconds = () => (Date.now() - began) / 1000;
  // A local model can be silent for a long time, so a line appears every 15 seconds. The `finally`
  // below stops the timer on failure too; left running, it would keep the process alive.
  const ticker = setInterval(
    () => console.log(`  … still waiting on ${model.model} (${Math.round(seconds())} s)`),
    TICK_MS,
  );
  const { turns, stoppedAtCeiling } = await runChatLoop({
    model,
    transcript,
    system: buildWritersRoomPrompt(CONTEXT),
    tools: writersRoomTools('drafting'),
    // Records the call before looking for an answer, so a call to a tool without canned data
    // counts as a tool call as well.
    executeTool(name, args) {
      calls.push(`${name}(${JSON.stringify(args)})`);
      console.log(`  tool call: ${calls.at(-1)}`);
      // Only a missing entry gets the note. The empty list for `query_world` isn't nullish and
      // goes out as it stands.
      return CANNED_ANSWERS.get(name) ?? { note: 'fixture: no data for this tool' };
    },
    emit: { message() {}, toolCall() {} },
    maxTurns: MAX_TURNS,
    chapterId: 'proof',
  }).finally(() => clearInterval(ticker));

  const finalText = transcript.findLast((entry) => entry.role === 'assistant')?.text ?? '';
  console.log(`turns: ${turns} · wall-clock: ${seconds().toFixed(1)} s · tools called: ${calls.join(', ') || 'NONE'}`);
  console.log(`final text: ${JSON.stringify(finalText.slice(0, 200))}`);
  // Words alone don't pass: a model that answers at once, without a tool, has an empty `calls`.
  // Neither does a run cut off at the turn limit, even if it wrote something on the way.
  return calls.length > 0 && !stoppedAtCeiling && finalText.trim() !== '';
}

/**
 * Failures end as exit code 1 and don't reach the caller. That holds for 'plan' as well, which
 * still needs chosen models because it describes one of them.
 */
export async function runWritersRoomLocalProof(mode: string): Promise<0 | 1> {
  try {
    const tiers = chosenTiers();
    await describeServer(tiers.escalation);
    if (mode === 'plan') {
      console.log('WRITERS_ROOM_LOCAL_PROOF_PLAN — nothing loaded, nothing sent.');
      return 0;
    }
    const passed = await finishesRoundTrip(tiers);
    console.log(`WRITERS_ROOM_LOCAL_PROOF_${passed ? 'OK' : 'FAIL: no tool round trip that finished in words'}`);
    return passed ? 0 : 1;
  } catch (failure) {
    console.error(`WRITERS_ROOM_LOCAL_PROOF_FAIL: ${messageOf(failure)}`);
    return 1;
  }
}
