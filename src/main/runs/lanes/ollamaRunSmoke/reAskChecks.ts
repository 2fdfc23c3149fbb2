/*
 * Scripts the replies to the extraction lane and judges from the wire, the returned extractions
 * and the progress lines when a chunk is asked again and when it is not. Each scenario is one call
 * of `extract`, which resets the server first, so `chatNumber`, `releases` and `requestsTo` speak
 * of the latest call and have to be read before the next. Replies are matched by position: with
 * two chunks, chats 1 and 2 are the first pass, a third chat is a second pass, and the last reply
 * repeats when the list runs out. `onOneModel` rules out escalation to another model, which leaves
 * the retry as the reason for a third chat.
 */
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import {
  EXTRACT_TOOL,
  MAX_TOKENS,
  OLLAMA_EXTRACTION_RETRY_OUTPUT_BUDGET,
  ollamaOutputBudget,
  ollamaRetryOutputBudget,
} from '../../../services/ai/extractionPrompt';
import { OLLAMA_RELEASE_KEEP_ALIVE } from '../../../services/ai/ollama/ollamaClient';
import { thrownBy } from '../../kit/failures';
import { tiersOf } from '../../kit/providerState';
import { pairs } from '../../kit/selfCheck';
import type { Reply } from '../../kit/standIn';
import { EXTRACTION_JSON, RICH_KNOWN, RICH_PRIOR, SEVERED } from '../fixtures';
import { chatNumber, chatRequests, floorOf, isRelease, releases, requestsTo } from '../wire';
import {
  type Conditions,
  cancelledAtChat,
  describeExtractions,
  extract,
  extractionSystem,
  GATE_MODEL,
  HIGH,
  inTurn,
  type LocalRun,
  linesWith,
  mentionsKey,
  SMALL_MODEL,
  said,
  UNREADABLE,
} from './localRun';

/** Extraction's two second chances: more room for an answer that was cut off, a stronger model for an unsure one. */

const FIRST_BUDGET = 4096;
/**
 * Both budgets are plain numbers compared with what was sent, so a changed budget in the lane
 * fails check 14 instead of moving along with it. They also feed the window floors of 42b and 42c.
 */
const RETRY_BUDGET = 8192;

const LOW: Reply = { json: EXTRACTION_JSON('low') };
/**
 * The JSON is complete and graded high, so a second request for this chunk can come from the
 * cut-off flag alone.
 */
const CUT_READABLE: Reply = { ...HIGH, cutOff: true };
/**
 * Differs from `UNREADABLE` in carrying the cut-off flag. The pair separates an answer that ran
 * out of room, which is retried, from one that was simply bad, which is not.
 */
const CUT_UNREADABLE: Reply = { text: SEVERED, cutOff: true };

const onOneModel = (...replies: Reply[]): Conditions => ({ tiers: tiersOf(GATE_MODEL), answer: inTurn(...replies) });
/**
 * A missing extraction counts as unanswered, and so does one that succeeded with no items.
 */
const isAnswered = (extraction?: ChunkExtraction): boolean => Boolean(extraction?.items.length) && !extraction?.failed;
/**
 * Measures the window for a chunk of full size, not for the fixture chunk that was really sent.
 */
const floorWith = (system: string, budget: number): number => floorOf(EXTRACT_TOOL, system, FULL_CHUNK_CHARS, budget);

type Reading = Awaited<ReturnType<typeof extract>>;
const describe = ({ chats, out }: Reading, more: object = {}): string =>
  pairs({ chats: chats.length, out: describeExtractions(out), ...more });

export async function checkSecondPasses(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  // Chat 1 is cut off, chat 2 is fine, and chat 3 gets `HIGH` again because `inTurn` stays on its
  // last reply. The default tiers do name a separate escalation model, so `GATE_MODEL` on the
  // third chat shows a retry and not an escalation.
  const cut = await extract(run, 2, { answer: inTurn(CUT_READABLE, HIGH) });
  const third = chatNumber(3, server);
  ok(
    '14. ★★ done_reason:"length" forces LOW and sends exactly that chunk to the RETRY — same model, more room',
    cut.chats.length === 3 &&
      cut.out.filter(isAnswered).length === 2 &&
      third.model === GATE_MODEL &&
      third.user === chatNumber(1, server).user &&
      third.numPredict === RETRY_BUDGET &&
      chatNumber(1, server).numPredict === FIRST_BUDGET,
    describe(cut, { thirdModel: third.model, thirdPredict: third.numPredict }),
  );

  // With the default tiers the escalation model differs from the first, so a probe of it would
  // raise `shows` to 2.
  const whole = await extract(run, 2, { answer: inTurn(HIGH) });
  const shows = requestsTo('/api/show', server).length;
  const conf = whole.out.map(({ confidence }) => confidence).join();
  ok(
    '14b. ★★ nothing truncated ⇒ NO escalation lane, and the escalation model is never even probed',
    whole.chats.length === 2 && shows === 1 && conf === 'high,high',
    pairs({ chats: whole.chats.length, shows, conf }),
  );

  // The single reply repeats, so asking again on the first model is cut off as well. `SMALL_MODEL`
  // has a context of 8192 against the usual 40960, and the refusal must name it.
  const tiers = tiersOf(GATE_MODEL, GATE_MODEL, SMALL_MODEL);
  const message = await thrownBy(() => extract(run, 1, { tiers, answer: inTurn(CUT_READABLE) }));
  const probed = requestsTo('/api/show', server).map(({ body }) => body.model);
  ok(
    '15. ★★ the escalation lane probes ITS OWN model and refuses on ITS OWN ceiling — no fallback to the default',
    probed.includes(GATE_MODEL) &&
      probed.includes(SMALL_MODEL) &&
      message.includes(SMALL_MODEL) &&
      /won't start|cut off/.test(message) &&
      !mentionsKey(message),
    pairs({ probed, msg: message.slice(0, 160) }),
  );
}

export async function checkReleases(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  await extract(run, 1, { answer: inTurn(CUT_READABLE, HIGH) });
  // Releases go to the same address as chats, which is why one list can show their order relative
  // to each other.
  const timeline = requestsTo('/api/chat', server)
    .map((request) => (isRelease(request) ? 'release' : 'chat'))
    .join();
  const keepAlive = releases(server).map(({ body }) => body.keep_alive);
  ok(
    '16. ★★ each lane releases its own model, and the first release precedes the second lane’s first chat',
    timeline === 'chat,release,chat,release' && keepAlive.every((sent) => sent === OLLAMA_RELEASE_KEEP_ALIVE),
    pairs({ timeline, releases: keepAlive }),
  );

  // The abort comes while the first of four chunks is being answered: a second chat would mean the
  // loop went on, and no release would mean the model stayed loaded.
  const name = await cancelledAtChat(1, (conditions, signal) => extract(run, 4, conditions, signal));
  const cancelled = { name, releases: releases(server).length, chats: chatRequests(server).length };
  ok(
    '16b. ★★ cancel mid-extraction raises AbortError by NAME and still releases the card',
    name === 'AbortError' && cancelled.releases === 1 && cancelled.chats === 1,
    pairs(cancelled),
  );
}

export async function checkNoEscalation(run: LocalRun): Promise<void> {
  // Escalation to a stronger model is available here, so two chats show that the failed chunk was
  // held back from it.
  const lost = await extract(run, 2, { answer: inTurn(UNREADABLE, HIGH) });
  run.ok(
    '35. ★★ a chunk that never got an answer is marked failed and does NOT reach the escalation lane',
    lost.chats.length === 2 && lost.first?.failed === true && isAnswered(lost.out[1]),
    describe(lost),
  );

  // `LOW` would normally call for the stronger model, but the tiers name the same one. The lane
  // must then send no third chat and name the model in a progress line.
  const unsure = await extract(run, 2, onOneModel(LOW, HIGH));
  run.ok(
    '36. ★★ a same-model escalation tier is SKIPPED, and the skip is reported rather than silent',
    unsure.chats.length === 2 && said(unsure.lines, 'escalation skipped', GATE_MODEL),
    describe(unsure, { said: linesWith(unsure.lines, 'escalat') }),
  );
}

export async function checkRecovery(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  const mended = await extract(run, 2, { answer: inTurn(CUT_UNREADABLE, HIGH) });
  ok(
    '41. ★★★ a chunk DROPPED by a mid-JSON truncation is RECOVERED — the shape all nine real cases have',
    mended.chats.length === 3 && mended.out.length === 2 && isAnswered(mended.first),
    describe(mended),
  );
  // Comparing the joined ids catches a duplicate, a lost chunk and a changed order at once.
  ok(
    '41b. ★★★ the recovered extraction REPLACES the empty failed placeholder — one entry per chunk, never two',
    mended.out.map(({ id }) => id).join() === 'chunk-1,chunk-2' && mended.out.every(({ failed }) => !failed),
    describe(mended),
  );

  const alone = await extract(run, 2, onOneModel(CUT_UNREADABLE, HIGH));
  const retry = chatNumber(3, server);
  ok(
    '42. ★★★ THE RETRY FIRES WITH ALL THREE TIERS SET TO ONE MODEL — the configuration every operator script ships',
    alone.chats.length === 3 &&
      isAnswered(alone.first) &&
      retry.model === GATE_MODEL &&
      retry.numPredict === RETRY_BUDGET,
    describe(alone, { retryModel: retry.model, retryPredict: retry.numPredict }),
  );
  const firstCtx = chatNumber(1, server).numCtx;
  // The floor is worked out from the prompt found in the retry request itself, so it follows
  // whatever the lane really sent.
  const retryFloorOnWire = floorWith(retry.system, RETRY_BUDGET);
  ok(
    '42b. ★★ the retry window COVERS the bigger budget and never shrinks — the window follows the budget, not the reverse',
    retry.numCtx >= retryFloorOnWire && retry.numCtx >= firstCtx && retry.system !== '',
    pairs({ firstCtx, retryCtx: retry.numCtx, retryFloorOnWire }),
  );
}

export async function checkNoReAsk(run: LocalRun): Promise<void> {
  const { ok } = run;
  // Must be built from the same `RICH_KNOWN` and `RICH_PRIOR` that `extract` passes, or the floors
  // below would belong to another prompt.
  const system = extractionSystem(RICH_KNOWN, RICH_PRIOR);
  const firstFloor = floorWith(system, FIRST_BUDGET);
  const retryFloor = floorWith(system, RETRY_BUDGET);
  // One token short of what the retry needs, yet still enough for the first pass; the check
  // asserts the second half through `ceiling >= firstFloor`, since otherwise the lane could refuse
  // before any chunk was asked.
  const ceiling = retryFloor - 1;
  const cramped = await extract(run, 2, { ...onOneModel(CUT_UNREADABLE, HIGH), ceiling });
  ok(
    '42c. ★★★ a ceiling that cannot reach the retry floor SKIPS the retry and says so — the budget is never trimmed to fit',
    ceiling >= firstFloor &&
      cramped.chats.length === 2 &&
      cramped.first?.failed === true &&
      said(cramped.lines, 'not retried'),
    describe(cramped, { firstFloor, retryFloor, ceiling, said: linesWith(cramped.lines, 'retr') }),
  );

  const lost = await extract(run, 2, onOneModel(UNREADABLE, HIGH));
  ok(
    '43. ★★★ a chunk that failed WITHOUT being truncated is NOT retried — a dropped connection wants a resume, not room',
    lost.chats.length === 2 && lost.first?.failed === true,
    describe(lost),
  );

  // The third reply is spelled out because chat 3 would otherwise get `HIGH` and recover the
  // chunk. A fourth chat would be cut off too, so the count of 3 is what shows that the lane gave
  // up.
  const twice = await extract(run, 2, onOneModel(CUT_UNREADABLE, HIGH, CUT_UNREADABLE));
  ok(
    '44. ★★★ a retry that is truncated AGAIN is reported and NOT re-asked a third time — one pathological chunk cannot consume a run',
    twice.chats.length === 3 && twice.first?.failed === true && said(twice.lines, '1 truncated again'),
    describe(twice, { said: linesWith(twice.lines, 're-ask') }),
  );

  const unsure = await extract(run, 2, onOneModel(LOW, HIGH));
  ok(
    '45. ★★★ a model-graded LOW chunk that was never truncated does NOT enter the retry — two failures, two lanes',
    unsure.chats.length === 2 && unsure.first?.confidence === 'low',
    describe(unsure),
  );
}

export async function checkReAskReports(run: LocalRun): Promise<void> {
  const { ok } = run;
  // Chat 3, the retry, receives `LOW` as well. The line must still say 1 for each figure, so the
  // retry's own grade may not be added to that of the first pass.
  const { lines } = await extract(run, 2, onOneModel(CUT_UNREADABLE, LOW));
  // The empty default lets a missing line fail the check with its details instead of throwing.
  const [line = ''] = linesWith(lines, 'output/chunk');
  ok(
    '46. ★★★ truncation and model-graded LOW are reported as TWO figures, never summed',
    /1 answer\(s\) hit the .* budget/.test(line) &&
      line.includes("1 graded 'low' by the model itself") &&
      !line.includes('2 answer'),
    pairs({ line }),
  );
  const [recovLine] = linesWith(lines, 're-ask', 'recovered');
  const retryBudget = ollamaRetryOutputBudget(MAX_TOKENS);
  const firstPass = ollamaOutputBudget(MAX_TOKENS);
  ok(
    '46b. ★★ the retry reports its own recovery, and the provisional budget is a derived constant rather than a literal',
    recovLine !== undefined && retryBudget === OLLAMA_EXTRACTION_RETRY_OUTPUT_BUDGET && retryBudget > firstPass,
    pairs({ recovLine, retryBudget, firstPass }),
  );

  // `lines` holds the progress of the whole run, so a failure announced after the first pass and
  // mended later would still be found here.
  const mended = await extract(run, 2, onOneModel(CUT_UNREADABLE, HIGH));
  ok(
    '47. ★★★ a chunk the re-ask RECOVERED is not reported as a failure — the drop report waits for the retry',
    mended.out.every(({ failed }) => !failed) &&
      !said(mended.lines, 'came back with NO answer') &&
      said(mended.lines, 're-ask: 1/1 recovered'),
    describe(mended, { said: mended.lines }),
  );

  const lost = await extract(run, 2, onOneModel(CUT_UNREADABLE, HIGH, CUT_UNREADABLE));
  ok(
    '47b. ★★★ a chunk the re-ask could NOT recover is STILL reported — the deferral hides nothing',
    lost.first?.failed === true && said(lost.lines, '1 of 2 chunk(s) came back with NO answer'),
    describe(lost, { said: lost.lines }),
  );
}
