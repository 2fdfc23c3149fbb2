import {
  AI_PROVIDER_ENV_VARS,
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  type AiProvider,
  isAiProvider,
  providerNeedsApiKey,
} from '../../../shared/ai/constants';
import { setSealedKey } from '../../db/queries/ai/credentials';
import { getRegistry } from '../../db/registry';
import {
  deleteApiKey,
  getAllKeyStatuses,
  getKeyStatus,
  maskKey,
  resolveApiKey,
  saveApiKey,
} from '../../services/ai/apiKey';
import { testApiKey } from '../../services/ai/connectionTest';
import { refusalOf, thrownBy } from '../kit/failures';
import { providerKeyEnvNames, withNeutralProviderEnv } from '../kit/gateEnvNeutral';
import { addressesAsked, withoutNetwork } from '../kit/providerState';
import { withOwnSecretStore } from '../kit/secrets';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';
import { listAllSourceFiles, listSourceFiles, readSource } from '../kit/sourceText';

/** Made up, and put together from pieces so that no scanner takes them for real ones. */
const MAIN_KEY = ['sk', 'ant', 'api03', 'Gate+Fixture/Key=With_Awkward0123'].join('-');
const OTHER_KEY = ['sk', 'ant', 'api03', 'GateFixtureFromTheEnvironment456'].join('-');
const GOOGLE_KEY = ['AI', 'za', 'SyGate+Fixture/Google=Key_With0Awkward67890'].join('');

const KEYED = AI_PROVIDERS.filter(providerNeedsApiKey);
const LOCAL = AI_PROVIDERS.filter((provider) => !providerNeedsApiKey(provider));
const MAY_NAME_KEY_VARIABLES = /^shared\/ai\/constants\.ts$|^main\/services\/ai\/apiKey\/|\/gateEnvNeutral\.ts$/;

const storedRows = () =>
  getRegistry().prepare('SELECT service, encrypted_data AS data FROM app_credentials').all() as {
    service: string;
    data: string;
  }[];

/** Leaves the provider with these keys, and the others with none. */
async function arrange(provider: AiProvider, { env, saved }: { env?: string; saved?: string } = {}): Promise<void> {
  for (const name of providerKeyEnvNames()) delete process.env[name];
  for (const each of KEYED) deleteApiKey(each);
  const [variable] = AI_PROVIDER_ENV_VARS[provider];
  if (env && variable) process.env[variable] = env;
  if (saved) await saveApiKey(provider, saved);
}

/** The key that a call would spend, beside what Settings says of it. */
const look = (provider: AiProvider = 'anthropic') => ({ ...getKeyStatus(provider), key: resolveApiKey(provider) });

async function checkPrecedence({ ok }: Recorder): Promise<void> {
  await arrange('anthropic', { env: MAIN_KEY });
  const fromEnv = look();
  ok(
    '1. env set + nothing stored → the env value, source "environment"',
    fromEnv.key === MAIN_KEY && fromEnv.source === 'environment' && !fromEnv.hasStoredKey,
    fromEnv,
  );
  await arrange('anthropic', { saved: MAIN_KEY });
  const saved = look();
  ok(
    '2. env unset + key stored → the stored value, source "stored"',
    saved.key === MAIN_KEY && saved.source === 'stored' && saved.hasStoredKey,
    saved,
  );
  await arrange('anthropic', { env: OTHER_KEY, saved: MAIN_KEY });
  const both = look();
  ok(
    '3. BOTH set → the SAVED value wins, and the environment key is reported as present-but-overridden',
    both.key === MAIN_KEY && both.source === 'stored' && both.hasStoredKey && both.hasEnvKey,
    both,
  );

  const combinations = [
    { source: 'none' },
    { source: 'environment', env: 'from-the-environment' },
    { source: 'stored', saved: 'from-the-store' },
    { source: 'stored', env: 'from-the-environment', saved: 'from-the-store' },
  ];
  const mismatches: unknown[] = [];
  for (const provider of KEYED) {
    for (const { source, ...keys } of combinations) {
      await arrange(provider, keys);
      const found = look(provider);
      if (found.source !== source || found.key !== (keys.saved ?? keys.env ?? null)) mismatches.push({ keys, found });
    }
  }
  ok(
    '3b. the source Settings displays and the key the paid paths spend agree in all 4 combinations',
    mismatches.length === 0,
    mismatches,
  );

  const refusals = await Promise.all(LOCAL.map((provider) => thrownBy(() => saveApiKey(provider, OTHER_KEY))));
  const locals = LOCAL.map(look);
  ok(
    '3c. a local provider has NO key route — no env names, nothing resolvable, and save is REFUSED',
    locals.length > 0 &&
      refusals.every(Boolean) &&
      locals.every(({ envVars, key, source }) => envVars.length === 0 && key === null && source === 'none'),
    { refusals, locals },
  );
  await arrange('anthropic');
  const neither = look();
  ok(
    '4. neither → null, source "none", no stored key, no masked key',
    neither.key === null && neither.source === 'none' && !neither.hasStoredKey && neither.maskedKey === null,
    neither,
  );
}

async function checkSaving({ ok }: Recorder): Promise<void> {
  await arrange('anthropic', { saved: MAIN_KEY });
  ok('5. save → load round-trips a key with +, /, = and _ exactly', look().key === MAIN_KEY, look());
  const data = storedRows()[0]?.data ?? '';
  ok(
    '6. the stored column contains neither the plaintext nor a base64 encoding of it',
    data !== '' && !data.includes(MAIN_KEY) && !Buffer.from(data, 'base64').includes(MAIN_KEY),
    `rawLen=${data.length}`,
  );
  const [masked, short] = [maskKey(MAIN_KEY), maskKey('abc')];
  ok(
    '7. the mask shows the last 4 and no more; a short value reveals nothing and does not throw',
    masked.endsWith(`…${MAIN_KEY.slice(-4)}`) && masked.length < MAIN_KEY.length && !short.includes('abc'),
    `masked=${masked} short=${short}`,
  );
  const refusals = await Promise.all(['', '   '].map((key) => thrownBy(() => saveApiKey('anthropic', key))));
  ok(
    '8. saving an empty or whitespace-only key is REJECTED, and the existing key survives',
    refusals.every(Boolean) && look().key === MAIN_KEY,
    refusals,
  );
  process.env.ANTHROPIC_API_KEY = OTHER_KEY;
  deleteApiKey('anthropic');
  const after = look();
  ok(
    '9. delete removes the stored row and resolution falls back to the environment',
    !after.hasStoredKey && after.source === 'environment' && after.key === OTHER_KEY,
    after,
  );
}

function checkSources({ ok }: Recorder): void {
  const noSource = refusalOf(listAllSourceFiles);
  if (noSource) {
    ok('10. source scan', false, noSource);
    return;
  }
  const sources = listAllSourceFiles().map((file) => ({ file, code: readSource(file) }));
  const names = `(${providerKeyEnvNames().join('|')})`;
  const literalRead = new RegExp(`process\\.env(\\.${names}\\b|\\[['"\`]${names}['"\`]\\])(?!\\s*=(?!=))`);
  const readers = sources.filter(({ code }) => literalRead.test(code)).map(({ file }) => file);
  ok(
    '10. NO literal process.env.<PROVIDER_KEY> read exists anywhere — the resolver reads dynamically',
    readers.length === 0,
    readers.join(', '),
  );
  const users = listSourceFiles().filter((file) => readSource(file).includes('AI_PROVIDER_ENV_VARS'));
  const strangers = users.filter((file) => !MAY_NAME_KEY_VARIABLES.test(file));
  ok(
    '10b. AI_PROVIDER_ENV_VARS — the DYNAMIC route to a key — is reachable from the resolver only',
    users.length > 0 && strangers.length === 0,
    strangers.join(', '),
  );
}

async function checkConnectionTests({ ok }: Recorder): Promise<void> {
  await arrange('anthropic');
  await withoutNetwork(async (standIn) => {
    const keyed = await Promise.all(KEYED.map(testApiKey));
    ok(
      '11. testing a KEYED provider with no key returns ok:false and makes ZERO network calls',
      standIn.seen.length === 0 && keyed.every((result) => !result.ok && /no key/i.test(result.detail)),
      { asked: addressesAsked(standIn), keyed },
    );
    const local = await Promise.all(LOCAL.map(testApiKey));
    const asked = addressesAsked(standIn);
    ok(
      '11b. a LOCAL provider probes its own daemon, never generativelanguage, and never says "key"',
      asked.length > 0 &&
        asked.length === LOCAL.length &&
        asked.every((address) => address.endsWith('/api/tags') && !address.includes('generativelanguage')) &&
        local.every(({ detail }) => !/\bkeys?\b/i.test(detail)),
      { asked, local },
    );
  });
}

async function checkProvidersApart({ ok }: Recorder): Promise<void> {
  process.env.GOOGLE_API_KEY = 'by-the-second-variable';
  const viaGoogle = look('google').key === 'by-the-second-variable';
  process.env.GEMINI_API_KEY = 'by-the-first-variable';
  const geminiWins = look('google').key === 'by-the-first-variable';
  ok(
    '12. google resolves GOOGLE_API_KEY, and GEMINI_API_KEY takes precedence when both are set',
    viaGoogle && geminiWins,
    { viaGoogle, geminiWins },
  );

  const holds = (google: string | null) => look().key === MAIN_KEY && look('google').key === google;
  await arrange('anthropic', { saved: MAIN_KEY });
  await saveApiKey('google', GOOGLE_KEY);
  const both = holds(GOOGLE_KEY);
  await saveApiKey('google', `${GOOGLE_KEY}-CHANGED`);
  const unaffected = holds(`${GOOGLE_KEY}-CHANGED`);
  deleteApiKey('google');
  const rows = storedRows().map(({ service }) => service);
  ok(
    '13. the two providers are independent rows — save, change and delete one, the other is untouched',
    both && unaffected && holds(null) && rows.join() === 'anthropic',
    { both, unaffected, rows },
  );

  const broken: AiProvider[] = [];
  for (const provider of KEYED) {
    await arrange(provider, { saved: `round-trip-${provider}` });
    const { key, label, envVars } = look(provider);
    deleteApiKey(provider);
    const works = key === `round-trip-${provider}` && label && envVars.length > 0 && look(provider).key === null;
    if (!works) broken.push(provider);
  }
  ok(
    '14. every provider in AI_PROVIDERS has a working save/resolve/status/delete path',
    broken.length === 0 &&
      AI_PROVIDERS.every((provider) => AI_PROVIDER_LABELS[provider]) &&
      getAllKeyStatuses().length === AI_PROVIDERS.length,
    broken,
  );
  const refusal = await thrownBy(() => saveApiKey('openai' as AiProvider, 'key-for-a-stranger'));
  ok(
    '15. an unknown provider is rejected and writes no row',
    refusal !== '' && storedRows().length === 0 && !isAiProvider('openai'),
    refusal,
  );
  setSealedKey('anthropic', Buffer.from('this is no ciphertext'));
  const foreign = look();
  ok(
    '16. an undecryptable stored key resolves to null and does NOT throw (copied userData / other PC)',
    foreign.key === null && !foreign.hasStoredKey && foreign.source === 'none',
    foreign,
  );
}

export function runApiKeySmoke(): Promise<number> {
  const banner = `API_KEY smoke — the provider access surface, ${AI_PROVIDERS.length} providers (${KEYED.length} keyed, ${LOCAL.length} local) — 28-02, widened 29-01`;
  return selfCheck({ name: 'API_KEY', banner }, (recorder) =>
    withTemporaryRegistry(async () => {
      console.log(`  registry (temp, NOT the real one): ${getRegistry().name}`);
      for (const group of [checkPrecedence, checkSaving, checkSources, checkConnectionTests, checkProvidersApart]) {
        await withOwnSecretStore(() => withNeutralProviderEnv([], () => group(recorder)));
      }
    }),
  );
}
