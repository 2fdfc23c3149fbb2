import { asList, asRecord, messageOf } from '../../../../shared/common/unknownValues';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import type { IngestProviderResolution } from '../../../../shared/types/ai/ai';
import { measuredCharsPerToken } from '../../../services/ai/ollama/localLane';
import { callOllamaStructured, OLLAMA_RELEASE_KEEP_ALIVE } from '../../../services/ai/ollama/ollamaClient';
import {
  assertProviderCanRun,
  extractionContextFloor,
  nextStandardWindow,
} from '../../../services/ai/ollama/ollamaContext';
import { toOllamaFormat } from '../../../services/ai/structuredOutput';
import { classifierFor } from '../../../services/lanes/ingestEngines';
import { CLASSIFY_TOOL, systemPrompt } from '../../../services/lanes/triageClassifier';
import { thrownBy } from '../../kit/failures';
import { establishGateModelTiers, withNeutralProviderEnv } from '../../kit/gateEnvNeutral';
import { pairs } from '../../kit/selfCheck';
import type { Script } from '../../kit/standIn';
import { LOCAL_ENGINES } from '../factories';
import { BOOK, VERDICT_JSON } from '../fixtures';
import { chatRequests, floorOf, readChat, releases } from '../wire';
import { cancelledAtChat, classify, GATE_HOST, GATE_MODEL, inTurn, type LocalRun, reset, VERDICT } from './localRun';

/** The triage lane with the sequential runner under it, the factories, and the door of a provider that needs a key. */

const TRIAGE_BUDGET = 256;

export async function checkTriageRequests(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  const { kept, chats } = await classify(run, 3);
  const ctxs = chats.map(({ numCtx }) => numCtx);
  // Recomputes the window the lane should choose: the floor for a full-size chunk plus
  // `TRIAGE_BUDGET`, raised to a standard size. If no standard size is large enough the 0 matches
  // no request, and the check fails.
  const lane = nextStandardWindow(floorOf(CLASSIFY_TOOL, systemPrompt(BOOK), FULL_CHUNK_CHARS, TRIAGE_BUDGET)) ?? 0;
  const extractionFloor = extractionContextFloor(BOOK);
  ok(
    '1. ★★ every request carries an explicit num_ctx, sized to the TRIAGE lane and not the extraction one',
    kept.length === 3 && chats.length === 3 && ctxs.every((sent) => sent === lane) && lane < extractionFloor,
    pairs({ ctxs, lane, extractionFloor, verdicts: kept.length }),
  );

  const format = chats[0]?.body.format;
  // Looks up two known enum values by hand, because the comparison with `toOllamaFormat` alone
  // would also pass if the translator itself lost the enums. That comparison is on serialised
  // text, so it is sensitive to key order as well.
  const enumOf = (name: string) => asList(asRecord(asRecord(asRecord(format).properties)[name]).enum);
  ok(
    '2. ★★ the wire `format` is the seam schema translated — enums survive, and it matches the translator',
    JSON.stringify(format) === JSON.stringify(toOllamaFormat(CLASSIFY_TOOL.input_schema)) &&
      enumOf('type').includes('book_prose') &&
      enumOf('worth').includes('skip'),
    pairs({ hasFormat: format !== undefined, typeEnum: enumOf('type') }),
  );
  // Relies on the delay that `reset` puts on replies; with instant answers, overlapping requests
  // could go unnoticed.
  ok(
    '3. ★★ requests are issued strictly in sequence — never more than one in flight',
    server.mostInFlight === 1 && chats.length === 3,
    pairs({ maxInFlight: server.mostInFlight, chats: chats.length }),
  );

  // Releases are counted apart from `chats`, so three chunks give three chats and one release.
  const allKeepAlive = chats.every(({ body }) => 'keep_alive' in body);
  const keepAlive = releases(server).map(({ body }) => body.keep_alive);
  ok(
    '8. ★★ keep_alive is explicit on every request, and the run releases the model when it ends',
    allKeepAlive && keepAlive.length === 1 && keepAlive[0] === OLLAMA_RELEASE_KEEP_ALIVE,
    pairs({ allKeepAlive, releases: keepAlive.length, keepAlive }),
  );
}

/**
 * Reports as many input tokens as the request's own window holds, the sign of a prompt that was
 * cut to fit. Reading the number from the body keeps this true whatever window the lane picks.
 */
const secondFillsWindow: Script['answer'] = ({ body }, number) =>
  number === 2 ? { ...VERDICT, tokens: { input: readChat(body).numCtx, output: 20 } } : VERDICT;
/**
 * The content is a valid verdict and `done` is true, so the absent token counts are the one reason
 * left to refuse it.
 */
const WITHOUT_COUNTS = { raw: { message: { role: 'assistant', content: JSON.stringify(VERDICT_JSON) }, done: true } };

/**
 * Replies go by position, so the bad reply's place gives the chunk that must vanish: third reply,
 * `chunk-3`. In the last case the fourth reply serves chunks 4 and 5. A chat count equal to
 * `count` shows that the lane went on after the bad answer and did not ask for it again.
 */
export async function checkDroppedAnswers(run: LocalRun): Promise<void> {
  const cases = [
    {
      label: '4. ★★ a prompt pinned at num_ctx is TRUNCATED — the verdict is dropped even though the body parses',
      count: 3,
      bad: 'chunk-2',
      answer: secondFillsWindow,
    },
    {
      label: '5. ★★ a response with NO counts reads `unknown` and is refused — unknown is not clear',
      count: 3,
      bad: 'chunk-2',
      answer: inTurn(VERDICT, WITHOUT_COUNTS, VERDICT),
    },
    {
      label: '6. ★★ one malformed answer is isolated and named — the other four are banked',
      count: 5,
      bad: 'chunk-3',
      answer: inTurn(VERDICT, VERDICT, { text: 'I think this is prose, actually.' }, VERDICT),
    },
  ];
  for (const { label, count, bad, answer } of cases) {
    const { kept, chats } = await classify(run, count, { answer });
    run.ok(
      label,
      kept.length === count - 1 && !kept.includes(bad) && chats.length === count,
      pairs({ kept, chats: chats.length }),
    );
  }
}

export async function checkTriageStops(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  // Aborting during chat 2 of 6 must leave exactly two chats; a third would mean that the signal
  // is not looked at between chunks.
  const name = await cancelledAtChat(2, (conditions, signal) => classify(run, 6, conditions, signal));
  const cancelled = { name, chats: chatRequests(server).length, releases: releases(server).length };
  ok(
    '7. ★★ cancel stops the run after the in-flight item, raises AbortError by NAME, and still releases',
    name === 'AbortError' && cancelled.chats === 2 && cancelled.releases === 1,
    pairs(cancelled),
  );

  // 128 is less than the 256 tokens of `TRIAGE_BUDGET` alone, so no prompt could fit. Zero chats
  // shows that the refusal comes before the first chunk.
  const threw = (await thrownBy(() => classify(run, 2, { ceiling: 128 }))) !== '';
  const chats = chatRequests(server).length;
  ok(
    '8b. ★ a ceiling below the lane floor REFUSES before any generation — refuse, do not degrade',
    threw && chats === 0,
    pairs({ threw, chats }),
  );
}

export function checkFactories({ ok }: LocalRun): void {
  const wired: string[] = [];
  const refused: string[] = [];
  const leaked: string[] = [];
  // Each lane lands in exactly one of the three lists. Catching inside the loop lets the remaining
  // lanes still be tried, so one failure report names them all.
  for (const { lane, build, className } of LOCAL_ENGINES) {
    try {
      const built = build('ollama').constructor.name;
      if (built === className) wired.push(lane);
      else leaked.push(`${lane}=${built}`);
    } catch (failure) {
      refused.push(`${lane}=${messageOf(failure)}`);
    }
  }
  // The count is fixed at six, so adding a lane to `LOCAL_ENGINES` or taking one away means
  // changing this number too.
  ok(
    '9. ★★ every local lane is wired to an Ollama engine — six of six, and NEVER a Claude fall-through',
    wired.length === 6,
    pairs({ wired, refused, leaked }),
  );

  ok(
    '9b. ★ the keyed providers still resolve to their own engines, unchanged',
    claudeClassifierName().startsWith('Haiku') && classifierFor('google').constructor.name.startsWith('Gemini'),
  );
}

/** This engine reads its model when it is built. */
function claudeClassifierName(): string {
  // The tiers have to be in place before `classifierFor` runs, and the `finally` puts them back
  // even if building throws, so that later checks do not inherit them.
  const restore = establishGateModelTiers('anthropic');
  try {
    return classifierFor('anthropic').constructor.name;
  } finally {
    restore();
  }
}

export async function checkTokenCounts(run: LocalRun): Promise<void> {
  // 1024 input tokens stay well under the `numCtx` of 4096, so this answer does not look like a
  // truncated prompt.
  reset(run, { answer: inTurn({ ...VERDICT, tokens: { input: 1024, output: 20 } }) });
  const { json, promptChars, usage } = await callOllamaStructured({
    model: GATE_MODEL,
    system: 'x'.repeat(400),
    user: 'y'.repeat(400),
    schema: CLASSIFY_TOOL.input_schema,
    numCtx: 4096,
    numPredict: TRIAGE_BUDGET,
    host: GATE_HOST,
  });
  // 400 system and 400 user characters make 800, and 800 / 1024 gives 0.78125 characters per
  // token. With 0 characters there is nothing to measure, and the result must be null rather than
  // 0.
  const cpt = measuredCharsPerToken(promptChars, usage);
  run.ok(
    '11. ★ token counts are read off the response and yield a measured chars-per-token',
    json !== null &&
      promptChars === 800 &&
      usage.inputTokens === 1024 &&
      usage.outputTokens === 20 &&
      cpt === 800 / 1024 &&
      measuredCharsPerToken(0, usage) === null,
    pairs({ promptChars, in: usage.inputTokens, cpt }),
  );
}

/** Chosen and honoured, so that nothing is refused before the key is looked for. */
const CLAUDE_CHOSEN: IngestProviderResolution = {
  provider: 'anthropic',
  storedChoice: 'anthropic',
  forcedByEnv: null,
  chosenForRun: null,
  chosen: true,
  overridden: false,
  reason: null,
  refusedChoice: null,
  fallbackUsable: true,
};

export async function checkKeyedDoor({ ok }: LocalRun): Promise<void> {
  // Here the word "key" must appear, the reverse of what `mentionsKey` guards for local models. If
  // nothing is thrown, the message has no such word and the check fails.
  const message = await withNeutralProviderEnv([], () => thrownBy(() => assertProviderCanRun(CLAUDE_CHOSEN, BOOK)));
  ok(
    '12. ★★ a keyed provider with no key is still refused — the branch this plan did not touch',
    /key/i.test(message),
    pairs({ msg: message.slice(0, 120) }),
  );
}
