/*
 * Checks what happens when a chosen model has vanished from its provider's list: the comparison
 * rule, the refusal before a run, the health row, the source text and the wording of failed calls.
 * runModelLinksSmoke sets up a neutral environment with one known key, and checkModels runs the
 * pure rule checks first, then puts tiers with one gone model in place for the rest. The model
 * lister and the Claude fetch are hooks shared between checks, so a check sets the one it needs
 * before it calls the code under test. A finally block resets both hooks and restores the tiers.
 */
import { isDeepStrictEqual } from 'node:util';
import Anthropic, { NotFoundError } from '@anthropic-ai/sdk';
import { AI_PROVIDER_FIRST_RUN_SUGGESTIONS, AI_PROVIDER_LABELS, AI_PROVIDERS } from '../../../shared/ai/constants';
import { messageOf } from '../../../shared/common/unknownValues';
import type { ListedModel } from '../../../shared/types/ai/ai';
import { resolveIngestProviderDetailed, resolveModelTiers } from '../../services/ai/apiKey';
import { generateGeminiContent } from '../../services/ai/gemini/geminiClient';
import { explainGoogleError, modelNotFoundOnPath } from '../../services/ai/gemini/googleErrors';
import { checkModelLinks, newerInFamily, proposeSuccessor, setModelListerForGates } from '../../services/ai/modelLinks';
import { assertProviderCanRun, missingModelsMessage } from '../../services/ai/ollama/ollamaContext';
import { ollamaFailureDetail } from '../../services/ai/ollama/ollamaErrors';
import { claudeClient, claudeClientOptions, setClaudeFetchForGates } from '../../services/ai/providerClients';
import { runHealthCheck } from '../../services/support/healthCheck';
import type { Closing } from '../kit/closings';
import { thrownBy } from '../kit/failures';
import { establishGateModelTiers, withNeutralProviderEnv, withVariables } from '../kit/gateEnvNeutral';
import { NOTHING_FORCED, tiersOf } from '../kit/providerState';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';
import { withStandIn } from '../kit/standIn';
import { settingsPageCode } from './settingsPageCode';

/**
 * Several checks search messages for this text; finding it would mean a key had leaked into
 * something the user reads.
 */
const PLANTED_KEY = 'planted-gate-key-never-shown';

/**
 * The opus and fable entries are newer than both sonnets, so a rule that simply took the newest
 * model would give a wrong successor. Haiku appears only under its dated name, which check 1b
 * relies on.
 */
const CLAUDE_LIST: ListedModel[] = [
  { id: 'claude-haiku-4-5-20251001', created: '2025-10-01T00:00:00Z' },
  { id: 'claude-sonnet-4-7', created: '2026-02-01T00:00:00Z' },
  { id: 'claude-sonnet-5', created: '2026-05-01T00:00:00Z' },
  { id: 'claude-opus-5-5', created: '2026-08-01T00:00:00Z' },
  { id: 'claude-fable-5-1', created: '2026-09-01T00:00:00Z' },
];
/**
 * Around the stable flash models stand the near misses a successor rule must pass over: a
 * higher-numbered preview, a lite, an image model and a pro. The last entry lacks
 * batchGenerateContent, which makes it the listed model that cannot do batches. Unlike the Claude
 * entries, these carry no creation date.
 */
const GEMINI_LIST: ListedModel[] = [
  ...['3.5-flash', '3.6-flash', '3.7-flash-preview', '3.6-flash-lite', '3.6-flash-image', '3.6-pro'].map((name) => ({
    id: `gemini-${name}`,
    methods: ['generateContent', 'batchGenerateContent'],
  })),
  { id: 'gemini-3.1-chat-only', methods: ['generateContent'] },
];
const ALL_LISTED = tiersOf('claude-haiku-4-5-20251001', 'claude-sonnet-5', 'claude-opus-5-5');
/**
 * Only extraction, the second tier, is missing from CLAUDE_LIST, which is why the checks look at
 * index 1.
 */
const ONE_GONE = { ...ALL_LISTED, extraction: 'claude-sonnet-4-6' };

/**
 * True only if all pieces occur. A null text fails for any piece, so a negated call passes on
 * null, and a negated call with several pieces passes as soon as one is absent.
 */
const says = (text: string | null, ...pieces: string[]): boolean => pieces.every((piece) => text?.includes(piece));

function checkClaudeRules({ ok }: Recorder): void {
  const listed = checkModelLinks('anthropic', ALL_LISTED, CLAUDE_LIST);
  ok(
    '1. three listed tiers: every status "listed", no sentence',
    listed.tiers.every(({ status }) => status === 'listed') && listed.message === null,
    listed,
  );
  // Both names are prefixes of the dated haiku id. After claude-haiku-4-5 only the date remains,
  // so it counts as listed; after claude-haiku-4 a further "-5" remains, which makes it another
  // model.
  const [alias, stem] = checkModelLinks(
    'anthropic',
    tiersOf('claude-haiku-4-5', 'claude-haiku-4', 'claude-opus-5-5'),
    CLAUDE_LIST,
  ).tiers;
  ok(
    '1b. a name that is listed only with its date is "listed", and is not its own newer model; a shorter one is gone',
    alias?.status === 'listed' && alias.newer === null && stem?.status === 'gone',
    [alias, stem],
  );
  const { tiers, message } = checkModelLinks('anthropic', ONE_GONE, CLAUDE_LIST);
  ok(
    '2. ★ a gone model: the sentence names the provider, the model, its job, the replacement, where, and "nothing spent"',
    tiers[1]?.status === 'gone' &&
      says(message, AI_PROVIDER_LABELS.anthropic, 'claude-sonnet-4-6', '“Main reading”', 'claude-sonnet-5') &&
      says(message, 'Which one reads your notes', 'Nothing has been read and nothing has been spent') &&
      !says(message, PLANTED_KEY),
    message,
  );
  // Two sonnets are on the list, 4-7 and 5, so the answer also shows that the newer of the family
  // is taken, not the first one found.
  const successor = proposeSuccessor('anthropic', 'claude-sonnet-4-6', CLAUDE_LIST, 'R1');
  ok(
    '3. ★ R1: sonnet → the newest stable sonnet (claude-sonnet-5), never opus-5-5 or fable, though both are newer',
    successor === 'claude-sonnet-5',
    successor,
  );
  // With the sonnets filtered out, only other families remain, and the successor has to be null
  // instead of the nearest newer model.
  const noSonnets = CLAUDE_LIST.filter(({ id }) => !id.includes('sonnet'));
  const orphan = checkModelLinks('anthropic', ONE_GONE, noSonnets);
  ok(
    '3b. ★ no sonnet left on the list ⇒ NO proposal ("pick another"), never a jump to opus',
    orphan.tiers[1]?.successor === null && says(orphan.message, 'pick another model'),
    orphan,
  );
}

function checkOtherRules({ ok }: Recorder): void {
  // The old model is not on the list itself, so its family must come from its name. That leaves
  // 3.5-flash and 3.6-flash as stable candidates, and the higher version wins.
  const stable = proposeSuccessor('google', 'gemini-2.5-flash', GEMINI_LIST, 'R1');
  ok(
    '3c. R1 on Gemini: flash → gemini-3.6-flash; never the preview, the lite, the image model or pro',
    stable === 'gemini-3.6-flash',
    stable,
  );
  // The same input as 3c with the other rule: R2 accepts 3.7-flash-preview, which pins down where
  // the two rules part.
  ok(
    "3d. (R2 exists only as the census's comparison arm: it WOULD take the preview)",
    proposeSuccessor('google', 'gemini-2.5-flash', GEMINI_LIST, 'R2') === 'gemini-3.7-flash-preview',
  );
  // Only the first tier varies. The other two are listed and can do batches, so a sentence in the
  // result can come only from the model under test.
  const withTriage = (model: string) =>
    checkModelLinks('google', tiersOf(model, 'gemini-3.6-flash', 'gemini-3.6-pro'), GEMINI_LIST);
  const chatOnly = withTriage('gemini-3.1-chat-only');
  ok(
    '4. Gemini, listed but not batch-capable: status "not-batch", worded as "still lists … not for the batch"',
    chatOnly.tiers[0]?.status === 'not-batch' &&
      says(chatOnly.message, 'still lists gemini-3.1-chat-only') &&
      !says(chatOnly.message, 'no longer offers'),
    chatOnly.message,
  );
  // A newer model is a hint, not a problem: it fills the newer field but leaves status and
  // sentence alone, so it cannot stop a run.
  const older = withTriage('gemini-3.5-flash');
  ok(
    '5. ★ a newer stable model in the family (3.5-flash → 3.6-flash) is offered; its tier stays "listed" and the door sentence is null',
    older.tiers[0]?.status === 'listed' &&
      older.tiers[0].newer === 'gemini-3.6-flash' &&
      older.tiers[1]?.newer === null &&
      older.message === null &&
      newerInFamily('anthropic', 'claude-sonnet-5', CLAUDE_LIST) === null,
    older.tiers,
  );
  const installed = ['qwen2.5:latest', 'qwen3.5:latest'];
  const localTiers = tiersOf('qwen2.5:latest', 'gone-model:7b', 'qwen3.5:latest');
  const localList = installed.map((id) => ({ id }));
  // The sentence must equal the one missingModelsMessage builds, so that both routes speak with
  // one wording. The separate null test is needed because two nulls would also be equal.
  const local = checkModelLinks('ollama', localTiers, localList);
  ok(
    '6. Ollama: gone tier found, NO successor proposed, and the sentence IS missingModelsMessage',
    local.tiers[1]?.status === 'gone' &&
      local.tiers[1].successor === null &&
      local.message !== null &&
      local.message === missingModelsMessage(installed, localTiers),
    local.message,
  );
  // This has to run before checkModels calls establishGateModelTiers; afterwards anthropic would
  // resolve to ONE_GONE and the check would fail.
  const resolved = AI_PROVIDERS.map(resolveModelTiers);
  ok(
    '7. ★ nothing stored, nothing exported ⇒ every provider resolves NO tiers (defaults removed); the Claude suggestion survives for the first-run pre-fill',
    resolved.every((tiers) => tiers === null) &&
      AI_PROVIDER_FIRST_RUN_SUGGESTIONS.anthropic !== null &&
      !['ai/constants', 'ai/apiKey'].some((module) => says(codeOf(module), 'AI_PROVIDER_DEFAULT_MODELS')),
    resolved,
  );
}

/**
 * Drives assertProviderCanRun with three different lists against one resolution, which is taken
 * while the ONE_GONE tiers are in place. An empty string from thrownBy stands for "did not
 * refuse".
 */
async function checkDoor({ ok }: Recorder): Promise<void> {
  const resolution = resolveIngestProviderDetailed();
  function refusalWith(list: ListedModel[] | null): Promise<string> {
    // The lister must be planted before the assertion runs, since that is where the list is asked
    // for. A null list plays the part of one that could not be read.
    setModelListerForGates(() => list);
    return thrownBy(() => assertProviderCanRun(resolution));
  }
  const refused = await refusalWith(CLAUDE_LIST);
  const unreadable = await refusalWith(null);
  // Adding claude-sonnet-4-6 back makes every tier listed while claude-sonnet-5 is still newer, so
  // this case shows that a newer model alone does not refuse.
  const allThere = await refusalWith([...CLAUDE_LIST, { id: 'claude-sonnet-4-6', created: '2026-01-01T00:00:00Z' }]);
  ok(
    '8. ★ the door: a gone tier REFUSES with the sentence before anything is sent; an unreadable list does NOT refuse; a newer model does NOT refuse',
    resolution.provider === 'anthropic' &&
      says(refused, 'no longer offers claude-sonnet-4-6', 'claude-sonnet-5') &&
      unreadable === '' &&
      allThere === '',
    { refused, unreadable, allThere },
  );
  // Comes after the three attempts above, so a tier rewritten by any of them would show up here.
  ok(
    '8b. the door never writes: the env tiers it was handed are the tiers after it refused',
    isDeepStrictEqual(resolveModelTiers('anthropic'), ONE_GONE),
  );
}

/**
 * Runs the models row of the health check in the three states it must tell apart. Only a model
 * known to be gone asks for attention; an unreadable list and an empty setup are plain
 * information.
 */
async function checkDoctorRow({ ok }: Recorder): Promise<void> {
  function rowWith(list: ListedModel[] | null) {
    setModelListerForGates(() => list);
    return runHealthCheck('models');
  }
  const gone = await rowWith(CLAUDE_LIST);
  const unread = await rowWith(null);
  // The same list as in the first case, but NOTHING_FORCED is applied around this one call, so the
  // difference comes from the missing setup and not from the list.
  const none = await withVariables(NOTHING_FORCED, () => rowWith(CLAUDE_LIST));
  ok(
    '9. ★ Doctor "Your chosen models": gone ⇒ needs attention with the door\'s sentence and a fix; unreadable ⇒ information; nothing set up ⇒ information',
    gone.label === 'Your chosen models' &&
      gone.status === 'attention' &&
      says(gone.found, 'no longer offers claude-sonnet-4-6') &&
      says(gone.fix.say, 'Use …') &&
      unread.status === 'info' &&
      says(unread.found, 'could not be read') &&
      none.status === 'info' &&
      !says(JSON.stringify([gone, unread, none]), PLANTED_KEY),
    [gone, unread, none],
  );
}

/**
 * checkOtherRules uses this constant further up. That works because the checks run only after the
 * whole module has loaded.
 */
const codeOf = (module: string): string => findModule(module).text;

/**
 * These checks read source text, not behaviour, so renaming a function or rewording a call they
 * look for makes them fail even when the program still works. The models:check pattern also needs
 * the channel name and checkChosenModels on the same line, since a dot in a regular expression
 * does not match a line break.
 */
function checkSources({ ok }: Recorder): void {
  ok(
    '10. the keyed door, the Doctor and models:check all call checkModelLinks (no second rule)',
    ['ollamaContext', 'healthCheck', 'modelChecks'].every((module) =>
      says(codeOf(module), 'checkModelLinks(', 'listModelsForCheck('),
    ) && /'models:check'.*checkChosenModels\(/.test(codeOf('ipc-handlers')),
  );
  const page = settingsPageCode();
  ok(
    '11. ★ Settings: the stored choice is never filtered by the live list; a gone one is marked and a Use button offers the replacement',
    !/chosen\.filter\(\(?\w+\)? => models\.includes\(/.test(page) &&
      says(page, 'no longer offered by', 'models.check(') &&
      />\s*Use \{\w/.test(page),
  );
  const sources = listSourceFiles().map((file) => ({ file, code: readSource(file) }));
  const filesWith = (pattern: RegExp) => sources.filter(({ code }) => pattern.test(code)).map(({ file }) => file);
  // Keeps paths under main/ but leaves out main/runs/, so the checks themselves, such as the bare
  // Anthropic client built in checkClaudeCalls, do not count as product code.
  const productFilesWith = (pattern: RegExp) => filesWith(pattern).filter((file) => /^main\/(?!runs\/)/.test(file));
  const stale = filesWith(/\bCLAUDE_(CREATIVE|EXECUTION)_MODEL\b/);
  ok(
    '12. CLAUDE_CREATIVE_MODEL / CLAUDE_EXECUTION_MODEL are declared and used nowhere',
    !stale.length,
    stale.join(', '),
  );
  // The found files must equal the files of providerClients exactly, so a second place that builds
  // a client fails the check, and so does finding none.
  const builders = productFilesWith(/new Anthropic\(/);
  ok(
    '13. ★ `new Anthropic(` is written in ONE product file, providerClients (was 13)',
    isDeepStrictEqual(builders, findModule('providerClients').files),
    builders.join(', '),
  );
  // Addresses are built apart from their calls, so in the layers that speak to models any bare call counts.
  const namesProvider =
    /generativelanguage|ollama\.(com|ai)|\/api\/(chat|generate|embed|tags|ps|show|pull|push|copy|delete|create)/;
  // The lookbehind skips method calls such as client.fetch( and longer names that end in fetch. A
  // remaining file counts if it lies under services/ai or services/lanes, or if its own text names
  // a provider address.
  const callers = productFilesWith(/(?<![\w$.])fetch\(/).filter(
    (file) => /^main\/services\/(ai|lanes)\//.test(file) || filesWith(namesProvider).includes(file),
  );
  ok(
    '13b. ★ no product file calls a bare `fetch(` to a model provider; every one goes through providerFetch (was 15 sites in 9 files)',
    isDeepStrictEqual(callers, findModule('providerFetch').files),
    callers.join(', '),
  );
}

/**
 * Builds a real Response, so the client code parses status, headers and body as it would from the
 * network. Any status other than 404 is labelled Unauthorized.
 */
function refusal(status: number, body: object): Response {
  const statusText = status === 404 ? 'Not Found' : 'Unauthorized';
  return Response.json(body, { status, statusText, headers: { 'request-id': 'req_gate' } });
}

/**
 * Returns a function that makes a new Response on each call, because a response body can be read
 * only once and one fetch may serve several requests.
 */
function refusing(status: number, type: string, message: string): () => Promise<Response> {
  return async () => refusal(status, { type: 'error', error: { type, message } });
}

/**
 * Turns the rejection into a plain value, so callers can inspect the error without a try block. A
 * call that succeeded would hand back the message, which the instanceof test in check 14 would
 * reject.
 */
const failureOf = (client: Anthropic, model: string): Promise<unknown> =>
  client.messages.create({ model, max_tokens: 1, messages: [{ role: 'user', content: 'x' }] }).catch((error) => error);

async function checkClaudeCalls({ ok }: Recorder): Promise<void> {
  // The canned fetch is planted before claudeClient builds the client, and the reply names the
  // same model that is then asked for.
  function callGone(model: string): Promise<unknown> {
    setClaudeFetchForGates(refusing(404, 'not_found_error', `model: ${model}`));
    return failureOf(claudeClient(), model);
  }
  // This model is the extraction tier of ONE_GONE, so the sentence can also name the job it was
  // chosen for.
  const failure = await callGone('claude-sonnet-4-6');
  const chosen = messageOf(failure);
  ok(
    "14. ★ a Claude model-404 at call time reads as the sentence (model, job, where), Anthropic's words after it; still NotFoundError 404",
    failure instanceof NotFoundError &&
      chosen.startsWith(
        '404 Claude (Anthropic) does not recognise claude-sonnet-4-6, the model chosen for “Main reading”',
      ) &&
      says(chosen, 'Which one reads your notes', 'Anthropic said: model: claude-sonnet-4-6'),
    chosen,
  );
  const stranger = messageOf(await callGone('claude-nobody-picked-1'));
  ok(
    '15. a model that is no stored tier: the sentence names no job',
    stranger.startsWith('404 Claude (Anthropic) does not recognise claude-nobody-picked-1.') &&
      !says(stranger, 'chosen for'),
    stranger,
  );
  // Each reply goes once through claudeClient and once through a bare Anthropic client, and the
  // two messages must be identical. The batch 404 has the same status and error type as a model
  // 404, so it must be told apart by its message. Without retries each side makes one request.
  const differing: string[] = [];
  for (const [name, fetch] of [
    ['a 404 about a batch', refusing(404, 'not_found_error', 'batch msgbatch_gate not found')],
    ['a 401', refusing(401, 'authentication_error', 'invalid x-api-key')],
  ] as const) {
    setClaudeFetchForGates(fetch);
    const ours = messageOf(await failureOf(claudeClient({ maxRetries: 0 }), 'claude-sonnet-5'));
    const bare = messageOf(
      await failureOf(new Anthropic({ apiKey: PLANTED_KEY, fetch, maxRetries: 0 }), 'claude-sonnet-5'),
    );
    if (ours !== bare) differing.push(`${name}: ${ours} ≠ ${bare}`);
  }
  ok('16. ★ a 404 not about a model, and a 401, pass through unchanged', !differing.length, differing.join(' | '));
  // The pieces are tested one at a time, because a single call to says would report a hit only if
  // both were present.
  ok(
    '17. the call-time sentence never carries the key and never says "Nothing has been read"',
    ![PLANTED_KEY, 'Nothing has been read'].some((piece) => says(chosen + stranger, piece)),
  );
}

async function checkOtherCalls({ ok }: Recorder): Promise<void> {
  // The same body is used on a model path and on a batch path. The first gives the new sentence,
  // the second gives null from modelNotFoundOnPath, so the path decides and not the error code.
  const body = { error: { code: 404, status: 'NOT_FOUND', message: 'models/gemini-2.5-flash is not found' } };
  const call = () => generateGeminiContent(PLANTED_KEY, 'gemini-2.5-flash', { contents: [] });
  const gemini = await withStandIn({ fault: () => ({ response: refusal(404, body) }) }, () => thrownBy(call));
  ok(
    '18. ★ Gemini NOT_FOUND on a model path ⇒ the sentence + "Google said:"; on a batch path ⇒ explainGoogleError, unchanged',
    gemini.startsWith('Gemini (Google) does not recognise gemini-2.5-flash.') &&
      says(gemini, 'Google said: models/gemini-2.5-flash is not found') &&
      !says(gemini, PLANTED_KEY) &&
      modelNotFoundOnPath('/v1beta/batches/gate-1', JSON.stringify(body)) === null &&
      says(
        explainGoogleError(404, 'Not Found', JSON.stringify(body)),
        'Google does not recognise the model this run asked for',
      ),
    gemini,
  );
  const host = NOTHING_FORCED.OLLAMA_HOST;
  // Calls the wording function directly with a made-up status and body, so no daemon takes part.
  const detail = (status: number, statusText: string, said: string) =>
    ollamaFailureDetail(host, { status, statusText }, said, 'gone-model:7b');
  const gone = ["model 'gone-model:7b' not found", 'model "gone-model:7b" not found, try pulling it first'].map(
    (error) => detail(404, 'Not Found', JSON.stringify({ error })),
  );
  // The expected text goes on after "boom. ", which shows that advice follows the server's own
  // words.
  const broken = detail(500, 'Internal Server Error', 'boom');
  ok(
    '19. ★ Ollama 404 "model not found" (both daemon wordings) ⇒ the sentence with `ollama pull`; a 500 ⇒ the server\'s own words, and what to do',
    gone.every((text) => text.startsWith('Ollama does not have gone-model:7b')) &&
      gone.every((text) => says(text, 'ollama pull gone-model:7b', 'Ollama said:')) &&
      broken.startsWith(`${host} returned 500 Internal Server Error — boom. `),
    [...gone, broken],
  );
  // The check below asks whether the property exists at all, which is stricter than comparing it
  // with undefined: an apiKey set to undefined or to an empty string would fail.
  const keyless = claudeClientOptions(null);
  const bounded = claudeClientOptions(PLANTED_KEY, { timeout: 10_000, maxRetries: 0 });
  ok(
    '20. the factory passes apiKey only when a key resolves (never ""), keeps the list call\'s bound, and always carries the fetch',
    !('apiKey' in keyless) &&
      typeof keyless.fetch === 'function' &&
      isDeepStrictEqual([bounded.apiKey, bounded.timeout, bounded.maxRetries], [PLANTED_KEY, 10_000, 0]),
    [Object.keys(keyless), Object.keys(bounded)],
  );
}

async function checkModels(recorder: Recorder): Promise<void> {
  checkClaudeRules(recorder);
  checkOtherRules(recorder);
  // The tiers are passed as one comma-joined string, so their order matters. Overriding extraction
  // after the spread keeps it in its original second place, between triage and escalation.
  const restore = establishGateModelTiers('anthropic', Object.values(ONE_GONE).join());
  try {
    await checkDoor(recorder);
    await checkDoctorRow(recorder);
    checkSources(recorder);
    await checkClaudeCalls(recorder);
    await checkOtherCalls(recorder);
  } finally {
    // Runs even when a check throws, so that neither the tiers nor the two hooks carry over into
    // whatever runs next in the same process.
    restore();
    setModelListerForGates(null);
    setClaudeFetchForGates(null);
  }
}

/**
 * The key is put in place first and NOTHING_FORCED is applied inside it, so checkModels starts
 * with a Claude key but without chosen models. The closing object replaces only the passed and
 * failed lines.
 */
export function runModelLinksSmoke(): Promise<number> {
  const banner = 'MODEL LINKS gate — is every chosen model still on its provider’s list? (79-01, Q-3)';
  const closing: Partial<Closing> = {
    passed: ({ name }) => `\n${name}: all green`,
    failed: ({ name, failed }) => `\n${name}: ${failed} FAILED`,
  };
  return selfCheck({ name: 'MODEL LINKS', banner, closing }, (recorder) =>
    withNeutralProviderEnv([{ provider: 'anthropic', key: PLANTED_KEY }], () =>
      withVariables(NOTHING_FORCED, () => checkModels(recorder)),
    ),
  );
}
