/*
 * Drives the channels for provider keys, model choices, local runs and story credentials, with
 * standIn playing the providers. Its script decides what they answer or how they fail, and its
 * seen list shows which requests went out. Each test gets a fresh handler context and a random
 * master key, which a test can swap to play a keychain that is missing or locked. Where secrecy
 * matters, the tests search the files in the user data folder for the clear text.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type SecretStore, secretStoreOf } from '../../../desktop';
import { readRows } from '../../../src/main/db/queries/ai/modelsSeen';
import { providerKeyEnvNames } from '../../../src/main/runs/kit/gateEnvNeutral';
import { tiersOf } from '../../../src/main/runs/kit/providerState';
import { type Fault, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { claudeClient } from '../../../src/main/services/ai/providerClients';
import { setInstallation } from '../../../src/main/services/app/installation';
import type { AiProvider } from '../../../src/shared/ai/constants';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';
import { standInForEachTest } from './providerContext';

const standIn = standInForEachTest();
let main: Awaited<ReturnType<typeof openHandlerContext>>;

/**
 * Null gives a store that can't seal. The folder is read from main at the time of the call, so the
 * context must be open first; a call in the middle of a test swaps the store and keeps the files.
 */
const useMasterKey = (key: Buffer | null): void =>
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets: secretStoreOf(key) });

/**
 * Latin-1 turns each byte into one character, so a plain ASCII key can be found inside binary
 * files too, where decoding as UTF-8 could garble the bytes around it.
 */
const everythingOnDisk = (): string =>
  readdirSync(main.folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((file) => readFileSync(join(file.parentPath, file.name), 'latin1'))
    .join();

beforeEach(async () => {
  main = await openHandlerContext();
  useMasterKey(randomBytes(32));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await main.close();
});

test('a new author saves a key, tests it, takes the suggested models and chooses the provider', async () => {
  const key = STAND_IN_KEYS.anthropic;
  // Anthropic's client library can take a bearer token from this variable. The null expected below
  // shows that it was not sent along with the author's key.
  vi.stubEnv('ANTHROPIC_AUTH_TOKEN', 'of-another-account');
  // Blanks and line breaks around a key are dropped, while a break inside one is refused, as the
  // next test shows.
  await ask('apiKey:save', 'anthropic', ` ${key}\n`);
  expect(await ask('apiKey:test', 'anthropic')).toMatchObject({
    ok: true,
    models: standIn.script.claudeModels.toSorted(),
  });
  // One entry for both steps: saving sends nothing, and the test of the key sends a single
  // request.
  expect(standIn.seen.map(({ headers }) => headers.get('authorization'))).toEqual([null]);
  await expect(ask('ingestProvider:set', 'anthropic')).rejects.toThrow('has no models chosen yet.');

  const tiers = tiersOf('claude-haiku-4-5-20251001', 'claude-sonnet-4-6', 'claude-opus-4-8');
  expect(await ask('models:check', 'anthropic')).toEqual({ readable: true, check: null, suggestion: tiers });
  // A blank name counts as a missing one, so the whole choice is refused; blanks around a real
  // name are just trimmed.
  await expect(ask('models:set', 'anthropic', { ...tiers, escalation: ' ' })).rejects.toThrow('all three jobs');
  expect(await ask('models:set', 'anthropic', { ...tiers, triage: ` ${tiers.triage} ` })).toEqual(tiers);
  await ask('ingestProvider:set', 'anthropic');
  expect(await ask('ingestProvider:get')).toMatchObject({ chosen: true, refusal: null, usable: ['anthropic'] });

  // The middle model disappears from the provider's list after it was chosen. Models that are no
  // longer listed keep their rows and are marked with retiredSince.
  standIn.script.claudeModels = [tiers.triage, tiers.escalation];
  expect((await ask('models:check', 'anthropic')).check?.message).toContain('no longer offers claude-sonnet-4-6');
  expect(readRows().filter((row) => row.retiredSince)).toHaveLength(2);
  expect(JSON.stringify(await ask('apiKey:status')) + everythingOnDisk()).not.toContain(key);
  expect(standIn.questions).toEqual([]);
});

test('a key that can’t be sealed, or can’t be sent, is not saved', async () => {
  await expect(ask('apiKey:save', 'google', 'first-half\nsecond-half')).rejects.toThrow('line break');
  useMasterKey(null);
  await expect(ask('apiKey:save', 'google', STAND_IN_KEYS.google)).rejects.toThrow('the key was NOT saved');
  expect(everythingOnDisk()).not.toContain(STAND_IN_KEYS.google);
  // The answer is the one for a missing key, so neither refused save left half a record behind.
  expect(await ask('apiKey:test', 'google')).toEqual({ ok: false, detail: 'No key is set for this provider yet.' });
});

test('a locked keychain is asked once a key is needed, and its no is not taken for a missing key', async () => {
  // Unsets the variable, so that the provider saved below decides and not the machine that runs
  // the test.
  vi.stubEnv('KELMO_INGEST_PROVIDER', undefined);
  const key = randomBytes(32);
  useMasterKey(key);
  await ask('apiKey:save', 'anthropic', STAND_IN_KEYS.anthropic);
  await ask('models:set', 'anthropic', tiersOf('claude-haiku-4-5-20251001', 'claude-sonnet-4-6', 'claude-opus-4-8'));
  await ask('ingestProvider:set', 'anthropic');

  const [open, closed] = [secretStoreOf(key), secretStoreOf(null)];
  let store = closed;
  // The first unlock is answered with the closed store and the second with the open one; after
  // that the store stays as it is.
  const answers = [closed, open];
  const unlock = vi.fn(async () => {
    store = answers.shift() ?? store;
  });
  const secrets: SecretStore = {
    unlock,
    // These methods look up the store at each call, so an unlock changes what the installation's
    // secrets do without installing them again.
    isAvailable: () => store.isAvailable(),
    isLocked: () => store === closed,
    backend: () => 'a keychain',
    seal: (text) => store.seal(text),
    open: (sealed) => store.open(sealed),
  };
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets });

  expect(await ask('ingestProvider:get')).toMatchObject({ refusal: null, usable: ['anthropic'] });
  expect(await ask('firstRun:status')).toMatchObject({ keys: { anthropic: true, google: false } });
  // No key was saved for Google, so there is nothing to unseal and no reason to unlock.
  await ask('apiKey:test', 'google');
  expect(unlock).not.toHaveBeenCalled();
  // The first test meets the refusal and has to say "locked", not that no key is set. The second
  // asks again and can open the saved key, because both stores come from the same master key.
  expect(await ask('apiKey:test', 'anthropic')).toMatchObject({ ok: false, detail: expect.stringContaining('locked') });
  expect(await ask('apiKey:test', 'anthropic')).toMatchObject({ ok: true });
});

const WRONG_KEY = 'a-wrong-key-of-some-length';
/**
 * Each fault is a function because a response body can be read once and the test below asks twice.
 * An empty fault leaves the judgement of the wrong key to standIn. The barred case expects the key
 * cut to its first seven and last four characters, "a-wrong…ngth".
 */
const BAD_MOMENTS: [provider: AiProvider, fault: () => Fault, says: string][] = [
  ...(['anthropic', 'google'] as const).flatMap((provider): typeof BAD_MOMENTS => [
    [provider, () => ({}), 'did not accept this key'],
    [provider, () => ({ status: 429 }), 'too busy'],
    [provider, () => ({ status: 403 }), 'refused the check (403: Forbidden).'],
    [provider, () => ({ connection: 'dropped' }), 'could not be reached'],
    [provider, () => ({ connection: 'hangs' }), 'did not answer within 10 seconds'],
    [provider, () => ({ response: new Response(`${WRONG_KEY} is barred`, { status: 403 }) }), 'a-wrong…ngth is barred'],
    [provider, () => ({ response: new Response('<p>Sign in</p>') }), 'gave no list of its models'],
    [provider, () => ({ response: new Response(null, { status: 307 }) }), 'wanted to lead Taleweft to another address'],
  ]),
  ['ollama', () => ({ connection: 'dropped' }), 'is not running at http://127.0.0.1:9.'],
  ['ollama', () => ({ connection: 'hangs' }), 'within 4 seconds'],
  ['ollama', () => ({ status: 500 }), 'returned 500 Internal Server Error — Internal Server Error. Restart'],
  ['ollama', () => ({ response: Response.json({ models: [] }) }), 'no models have been downloaded yet'],
];

test.each(BAD_MOMENTS)(
  'a test of %s that fails (%$) is told in a sentence, without the key',
  async (provider, fault, says) => {
    // Keeps the real function before the spy replaces it; otherwise the replacement would call
    // itself without end. A hanging provider is given up after 20 ms, while the sentence still
    // names the usual 10 or 4 seconds.
    const timeout = AbortSignal.timeout.bind(AbortSignal);
    if (fault().connection === 'hangs') vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(20));
    for (const name of providerKeyEnvNames()) vi.stubEnv(name, WRONG_KEY);
    standIn.script.fault = fault;
    expect(await ask('models:list', provider)).toEqual({
      ok: false,
      detail: expect.stringContaining(says),
      models: [],
    });
    // A list that can't be read leads to no verdict on the chosen models, so a failed request
    // doesn't report them as withdrawn.
    expect(await ask('models:check', provider)).toEqual({ readable: false, check: null, suggestion: null });
  },
);

test('a key from the environment that no request can carry is refused without being quoted', async () => {
  for (const name of providerKeyEnvNames()) vi.stubEnv(name, 'first-half\nsecond-half');
  const refusal = /^The .+ key in this computer’s environment holds a line break/;
  for (const provider of ['anthropic', 'google'] as const)
    expect((await ask('apiKey:test', provider)).detail).toMatch(refusal);
  // The client throws while it is being built, hence the wrapping function. With no key at all, as
  // in the next test, it can be built and the request rejects instead.
  expect(() => claudeClient()).toThrow(refusal);
});

test('without her key, Claude is not asked from an account that another program has signed in to', async () => {
  for (const name of ['FEDERATION_RULE_ID', 'ORGANIZATION_ID', 'IDENTITY_TOKEN'])
    vi.stubEnv(`ANTHROPIC_${name}`, 'of-another-account');
  await expect(claudeClient().models.list()).rejects.toThrow('No Claude (Anthropic) API key is set.');
  // The refusal comes before any request leaves, so the other account is not even tried.
  expect(standIn.seen).toEqual([]);
});

test.each<[Fault, string | RegExp]>([
  [{}, 'did not accept this key'],
  [{ connection: 'dropped' }, 'could not be reached'],
  [{ status: 429 }, 'Gemini 429'],
  [{ status: 503 }, 'Gemini 503 Service Unavailable — Google’s service is overloaded'],
  [{ response: new Response('<html>Bad Gateway', { status: 502 }) }, /Wait a little and try again, or .*Settings.$/],
])('a batch probe that meets %o does not blame the account', async (fault, says) => {
  // Saving doesn't try the key with the provider, so a wrong one gets as far as the probe.
  await ask('apiKey:save', 'google', WRONG_KEY);
  await ask('models:set', 'google', tiersOf('gemini-2.5-flash'));
  standIn.script.fault = () => fault;
  await expect(ask('models:probeBatch', 'google')).rejects.toThrow(says);
});

test('Gemini offers only the models that read in batches, and its probe says what it lacks', async () => {
  // A missing key is reported before missing models, so the author hears of the first step first.
  await expect(ask('models:probeBatch', 'google')).rejects.toThrow('No Gemini (Google) API key is set.');
  await ask('apiKey:save', 'google', STAND_IN_KEYS.google);
  await expect(ask('models:probeBatch', 'google')).rejects.toThrow('Choose models for this provider first.');
  await ask('models:set', 'google', tiersOf('gemini-2.5-flash'));
  expect(await ask('models:probeBatch', 'google')).toMatchObject({ verdict: 'ok' });

  const listed = (name: string, ...methods: string[]) => ({ name, supportedGenerationMethods: methods });
  const models = [
    listed('models/chat', 'generateContent'),
    listed('models/all', 'generateContent', 'batchGenerateContent'),
  ];
  // "chat" lacks the batch method: it appears in listed but is not offered in models. The
  // "models/" prefix is cut from both names.
  standIn.script.fault = () => ({ response: Response.json({ models }) });
  expect(await ask('apiKey:test', 'google')).toMatchObject({
    models: ['all'],
    listed: [{ id: 'chat' }, { id: 'all' }],
  });
});

test('a model is downloaded once at a time, with few reports, and can be cancelled', async () => {
  standIn.script.fault = () => ({ connection: 'hangs' });
  const stuck = ask('ollama:pull', 'llama3.2:1b');
  // Waits until the first download has reached standIn, so that the second is sure to meet one in
  // progress. The blanks around the name show that it is trimmed before downloads are compared or
  // cancelled.
  await expect.poll(() => standIn.seen).toHaveLength(1);
  await expect(ask('ollama:pull', ' llama3.2:1b')).rejects.toThrow('llama3.2:1b is already downloading.');
  await ask('ollama:pullCancel', 'llama3.2:1b ');
  // A cancelled download resolves with a result and does not reject.
  expect(await stuck).toMatchObject({ ok: false, cancelled: true });

  // A hundred steps must give fewer than twenty reports, yet the last one, 100 of 100, has to be
  // among them, or the progress would seem to stop short.
  const layer = Array.from({ length: 100 }, (_, at) => ({ status: 'pulling', completed: at + 1, total: 100 }));
  standIn.reset({ download: () => [...layer, { status: 'success' }] });
  expect(await ask('ollama:pull', ' llama3.2:1b ')).toEqual({ ok: true });
  const reports = main.pushes.filter(([event]) => event === 'ollama:pullProgress').map(([, report]) => report);
  expect(reports).toContainEqual({ model: 'llama3.2:1b', stage: 'pulling', completed: 100, total: 100 });
  expect(reports.length).toBeLessThan(20);
});

test('a local model is measured with no story open, and the catalogue knows what is installed', async () => {
  standIn.script.localModels = { 'qwen2.5:3b': { context: 2048 } };
  expect(await ask('models:context', 'ollama', 'qwen2.5:3b')).toMatchObject({ verdict: 'too-small', ceiling: 2048 });
  await expect(ask('models:context', 'google', 'any')).rejects.toThrow('Only a local provider');
  const { suggestions } = await ask('ollama:catalog');
  // The expected list is drawn from the catalogue itself, so the check holds whether or not this
  // model is among the suggestions; if it is not, both sides are empty.
  expect(suggestions.filter(({ installed }) => installed).map(({ model }) => model)).toEqual(
    suggestions.map(({ model }) => model).filter((model) => model === 'qwen2.5:3b'),
  );
});

test('the local-run settings take only their own values, and say when the environment decides', async () => {
  // The text 'true' is not the boolean and leaves the setting off; the cast gets it past the type
  // checker.
  expect(await ask('coTenancy:set', 'true' as never)).toEqual({ allowed: false, forcedByEnv: false });
  expect(await ask('coTenancy:set', true)).toEqual({ allowed: true, forcedByEnv: false });
  await expect(ask('localRun:set', 'gpu' as never)).rejects.toThrow('Unknown local run device: gpu');
  // A blank before the 1 keeps it from counting as a yes, while capitals in TRUE do no harm. Once
  // the variable counts, choosing auto still gives cpu.
  vi.stubEnv('KELMO_OLLAMA_CPU_ONLY', ' 1');
  expect(await ask('localRun:get')).toEqual({ device: 'auto', forcedByEnv: false });
  vi.stubEnv('KELMO_OLLAMA_CPU_ONLY', 'TRUE');
  expect(await ask('localRun:set', 'auto')).toEqual({ device: 'cpu', forcedByEnv: true });
});

test('every channel that takes a provider refuses an unknown one', async () => {
  const verbs = ['list', 'get', 'set', 'clear', 'probeBatch', 'context', 'check'].map((verb) => `models:${verb}`);
  // Some of these channels take more than a provider, but get nothing else here, so the provider
  // must be checked before the other arguments. The channel is passed as the message to show which
  // one failed.
  for (const channel of ['apiKey:save', 'apiKey:delete', 'apiKey:test', 'ingestProvider:set', ...verbs]) {
    await expect(ask(channel as 'models:get', 'other' as never), channel).rejects.toThrow('Unknown AI provider: other');
  }
});

test('a story keeps its credentials sealed, one for each service', async () => {
  await ask('series:create', { name: 'The Salt Road' });
  // The second service shows that saving and deleting touch just the one that is named. Saving
  // shelf twice replaces its token, and after the deletion it loads as null.
  await ask('credentials:save', 'bystander', { token: 'stays' });
  await ask('credentials:save', 'shelf', { token: 'first' });
  await ask('credentials:save', 'shelf', { token: 'never-in-the-clear' });
  expect(await ask('credentials:load', 'shelf')).toEqual({ token: 'never-in-the-clear' });
  expect(everythingOnDisk()).not.toContain('never-in-the-clear');
  await ask('credentials:delete', 'shelf');
  expect(await ask('credentials:load', 'shelf')).toBeNull();
  expect(await ask('credentials:load', 'bystander')).toEqual({ token: 'stays' });
});
