/*
 * Runs self-checks on how the ingest provider is chosen and reported, above all for a provider
 * that needs no API key. Groups call the provider functions against a temporary registry, or read
 * the source text of the settings page, the dialog and the IPC handlers, and hand a label, a
 * verdict and the evidence to the recorder's `ok`. They run one after another on the same
 * registry, so their order matters: the `gate:tiny` models stored by the first group are still
 * expected when the environment group runs. The environment and network wrappers are applied
 * afresh for each group.
 */
import { isDeepStrictEqual } from 'node:util';
import {
  AI_PROVIDER_ACCESS,
  AI_PROVIDER_ENV_VARS,
  AI_PROVIDER_FIRST_RUN_SUGGESTIONS,
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  DEFAULT_INGEST_PROVIDER,
  INGEST_PROVIDER_ENV_VAR,
  INGEST_PROVIDER_META_KEY,
  MODEL_TIERS_ENV_VAR,
  providerNeedsApiKey,
  showsLocalRunControls,
} from '../../../shared/ai/constants';
import { type IngestChoiceControl, ingestChoiceControl } from '../../../shared/ai/ingestChoiceControl';
import { deleteSetting, getSetting, setSetting } from '../../db/queries/app/settings';
import { isRunProviderKnown } from '../../db/queries/ingestion/ingestionRuns';
import { getRegistry } from '../../db/registry';
import {
  clearModelTiers,
  describeIngestChoice,
  describeIngestProviders,
  getAllKeyStatuses,
  missingKeyMessage,
  resolveApiKey,
  resolveIngestProviderDetailed,
  resolveModelTiers,
  setIngestProvider,
  setModelTiers,
  usableIngestProviders,
} from '../../services/ai/apiKey';
import { testApiKey } from '../../services/ai/connectionTest';
import { assertProviderCanRun } from '../../services/ai/ollama/ollamaContext';
import { thrownBy } from '../kit/failures';
import { providerKeyEnvNames, withNeutralProviderEnv, withVariables } from '../kit/gateEnvNeutral';
import { addressesAsked, NOTHING_FORCED, tiersOf, withoutNetwork } from '../kit/providerState';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';
import { findModule } from '../kit/sourceText';
import { codeBefore, settingsPageCode } from './settingsPageCode';

/**
 * Both lists come from the same predicate, so a provider added to `AI_PROVIDERS` lands in exactly
 * one of them and is picked up by the checks that loop over them.
 */
const KEYED = AI_PROVIDERS.filter(providerNeedsApiKey);
const LOCAL = AI_PROVIDERS.filter((provider) => !providerNeedsApiKey(provider));
/**
 * Matches the whole word, in either number and any case. "API key" matches, while "keyless" does
 * not, so a message may use that word without counting as talk of keys.
 */
const SAYS_KEY = /\bkeys?\b/i;

/**
 * Lays the wanted fields over a copy of the found object and compares the two, so fields not
 * listed in `wanted` are ignored. A wanted field that is absent from `found` fails even when its
 * wanted value is undefined, because the strict comparison tells a missing property from an
 * undefined one.
 */
const matches = <T extends object>(found: T, wanted: Partial<T>): boolean =>
  isDeepStrictEqual(found, { ...found, ...wanted });

/**
 * Has to run on a fresh registry, since it expects no provider to be usable at first. It leaves
 * models stored for every provider, which later groups build on.
 */
function checkDeclaration({ ok }: Recorder): void {
  const faulty = LOCAL.filter((provider) => {
    const { kind, defaultHost } = AI_PROVIDER_ACCESS[provider];
    const declared = kind === 'local-daemon' && defaultHost && AI_PROVIDER_LABELS[provider];
    // A local provider is faulty if its kind, default host or label is missing, or if it has any
    // key variable or a first-run suggestion. The list is passed as evidence, so a failure shows
    // which provider broke the rule.
    return !declared || AI_PROVIDER_ENV_VARS[provider].length > 0 || AI_PROVIDER_FIRST_RUN_SUGGESTIONS[provider];
  });
  ok(
    '1. ollama is declared as a local-daemon provider with NO env key names and NO shipped models',
    LOCAL.includes('ollama') && faulty.length === 0,
    faulty,
  );
  // Usability is read on both sides of storing the models. With no keys around, the models alone
  // must turn the empty list into exactly the local providers, in the order of `AI_PROVIDERS`; the
  // keyed ones have models too and must stay out.
  const before = usableIngestProviders();
  for (const provider of AI_PROVIDERS) setModelTiers(provider, tiersOf('gate:tiny'));
  const after = usableIngestProviders();
  ok(
    '2. usability asks each provider its OWN question — a keyless provider with models chosen IS usable',
    AI_PROVIDERS.every((provider) => !resolveApiKey(provider)) &&
      before.length === 0 &&
      isDeepStrictEqual(after, LOCAL),
    { before, after },
  );
  const statuses = getAllKeyStatuses();
  ok(
    '3. every provider has a status row; a local one carries a host and no credential of any kind',
    statuses.length === AI_PROVIDERS.length &&
      statuses.every((row) =>
        providerNeedsApiKey(row.provider)
          ? row.host === null
          : row.host && matches(row, { maskedKey: null, hasStoredKey: false, hasEnvKey: false, source: 'none' }),
      ),
    statuses,
  );
}

/**
 * Walks one registry through four states: no choice, a choice that can run, the same choice
 * without its models, and an unknown slug. Each result is captured before the next change, because
 * the resolver reads the current state.
 */
function checkStoredChoice({ ok }: Recorder): void {
  const nothing = resolveIngestProviderDetailed();
  // Works because the first group has already stored models for this provider; the setter refuses
  // one that cannot run.
  setIngestProvider('ollama');
  const honoured = resolveIngestProviderDetailed();
  clearModelTiers('ollama');
  const refused = resolveIngestProviderDetailed();
  // Written as a raw setting to get an unknown slug into the registry. The result has to keep two
  // facts apart: `storedChoice` is null because the slug names no provider, yet `chosen` is true
  // because something was stored.
  setSetting(INGEST_PROVIDER_META_KEY, 'claud');
  const unknown = resolveIngestProviderDetailed();
  // Removes the unknown slug so that the following groups do not start with a choice already made.
  deleteSetting(INGEST_PROVIDER_META_KEY);
  const fallback = { provider: DEFAULT_INGEST_PROVIDER, forcedByEnv: null };
  ok(
    '4. a stored choice is honoured when it can be, REPORTED as overridden when it cannot, and a slug this version does not know is still a CHOICE — never an absence',
    matches(nothing, { ...fallback, storedChoice: null, overridden: false, reason: null, chosen: false }) &&
      matches(honoured, { provider: 'ollama', overridden: false, reason: null, chosen: true }) &&
      matches(refused, { ...fallback, storedChoice: 'ollama', overridden: true }) &&
      refused.reason === 'Ollama (on this computer) has no models chosen yet.' &&
      matches(unknown, { ...fallback, storedChoice: null, overridden: true, chosen: true }) &&
      Boolean(unknown.reason?.includes('claud')),
    { nothing, honoured, refused, unknown },
  );
}

async function checkNoTalkOfKeys({ ok }: Recorder): Promise<void> {
  await withoutNetwork(async (standIn) => {
    const results = await Promise.all(LOCAL.map(testApiKey));
    const asked = addressesAsked(standIn);
    ok(
      '5. a local test probes its OWN daemon only — never generativelanguage, never anthropic, never says "key"',
      isDeepStrictEqual(asked, [`${NOTHING_FORCED.OLLAMA_HOST}/api/tags`]) &&
        results.every(({ detail }) => !SAYS_KEY.test(detail)),
      { asked, results },
    );
  });
  ok(
    '6. the "cannot run" message names a daemon for local providers and a key for keyed ones',
    AI_PROVIDERS.every((provider) => {
      // Compared as an equality, so it fails both ways: a keyed provider whose message omits the
      // key, and a local one whose message mentions it.
      const message = missingKeyMessage(provider);
      return message.includes(AI_PROVIDER_LABELS[provider]) && SAYS_KEY.test(message) === providerNeedsApiKey(provider);
    }),
    AI_PROVIDERS.map(missingKeyMessage),
  );
  // A provider without a host variable adds nothing to the list. The length test below keeps the
  // check from passing on an empty list.
  const hostVariables = LOCAL.flatMap((provider) => AI_PROVIDER_ACCESS[provider].hostEnvVar ?? []);
  ok(
    '7. a local provider’s host env var is NOT among the key env vars',
    hostVariables.length > 0 && !hostVariables.some((name) => providerKeyEnvNames().includes(name)),
    hostVariables,
  );
  // The models of `ollama` were cleared by the stored-choice group, so this also shows that
  // `accessReady` does not wait for models to be chosen.
  const rows = describeIngestProviders();
  ok(
    '8. a keyless provider reports accessReady WITHOUT a key, and a keyed one never does',
    rows.some(({ accessReady }) => accessReady) &&
      rows.every(({ provider, hasKey, accessReady }) => !hasKey && accessReady === !providerNeedsApiKey(provider)),
    rows,
  );
}

/**
 * Builds a stored choice that cannot run beside a default that can, then asks the run guard three
 * times: with the override, with the override accepted, and with a provider named for this run.
 */
async function checkOverride({ ok }: Recorder): Promise<void> {
  // The order matters: models first so that the choice can be written, then the choice, then the
  // models are taken away to leave it stranded.
  setModelTiers('ollama', tiersOf('m-a', 'm-b', 'm-c'));
  setIngestProvider('ollama');
  clearModelTiers('ollama');
  const key = { provider: DEFAULT_INGEST_PROVIDER, key: 'gate-fixture-that-is-no-credential' };
  // The fixture key makes the default provider able to run, so a refusal can come from the
  // override and not from a missing key. All four results are gathered inside the callback because
  // they depend on that key being set.
  const { refusal, consented, honoured, report } = await withNeutralProviderEnv([key], async () => {
    const overridden = resolveIngestProviderDetailed();
    const forRun = resolveIngestProviderDetailed({ provider: DEFAULT_INGEST_PROVIDER });
    return {
      refusal: await thrownBy(() => assertProviderCanRun(overridden)),
      consented: await thrownBy(() => assertProviderCanRun(overridden, undefined, { accepted: true })),
      honoured: await thrownBy(() => assertProviderCanRun(forRun)),
      report: describeIngestChoice(),
    };
  });
  ok(
    '9. ★★ the override refusal is the DEFAULT, her explicit consent lifts it, and an honoured choice never trips it',
    refusal.includes('cannot run right now') && consented === '' && honoured === '',
    { refusal, consented, honoured },
  );
  // The reason itself names the chosen provider, so finding the label in the whole refusal would
  // prove little. With the reason cut out, both labels must still be there; a remainder equal to
  // the refusal means the reason was not quoted word for word, or was null.
  const remainder = refusal.replace(report.reason ?? '', '');
  ok(
    '10. ★★ the refusal names the CHOICE, the REASON and the PAYER — three separately, not one twice',
    remainder !== refusal &&
      remainder.includes(AI_PROVIDER_LABELS.ollama) &&
      remainder.includes(AI_PROVIDER_LABELS[DEFAULT_INGEST_PROVIDER]),
    refusal,
  );
  ok(
    '11. ★★ the ingestProvider payload carries the CHOICE, the override and the sentence — the same bytes the door throws',
    matches(report, { storedChoice: 'ollama', overridden: true, selected: DEFAULT_INGEST_PROVIDER, refusal }),
    report,
  );
}

function checkChannel({ ok }: Recorder): void {
  const handlers = findModule('ipc-handlers').text;
  // Takes the text from this channel's registration up to the next `handle(`. If the channel is
  // not found the result is an empty string, which fails the check. The bracket in
  // `resolveIngestProvider(` keeps `resolveIngestProviderDetailed(` from matching.
  const handler = handlers.split("handle('ingestProvider:get'")[1]?.split('handle(')[0] ?? '';
  ok(
    '13. ★★ the ingestProvider door goes THROUGH describeIngestChoice — never back to the silent resolver',
    handler.includes('describeIngestChoice(') && !handler.includes('resolveIngestProvider('),
    handler,
  );
}

function checkRunWriter({ ok }: Recorder): void {
  const refused = AI_PROVIDERS.filter((provider) => !isRunProviderKnown(provider));
  ok(
    '14. ★★ every provider the app can select is one the run writer can record — no hand-kept second list',
    refused.length === 0,
    { refused, all: AI_PROVIDERS },
  );
}

async function checkEnvironment({ ok }: Recorder): Promise<void> {
  // Stored directly because this provider has models but no key here, and `setIngestProvider`
  // would refuse it.
  setSetting(INGEST_PROVIDER_META_KEY, 'anthropic');
  // Resolves the choice and both providers' models while the two variables are in force, so each
  // case is a snapshot taken under its own environment.
  const under = (provider?: string, tiers?: string) =>
    withVariables({ [INGEST_PROVIDER_ENV_VAR]: provider, [MODEL_TIERS_ENV_VAR]: tiers }, () => ({
      ...resolveIngestProviderDetailed(),
      tiers: { local: resolveModelTiers('ollama'), keyed: resolveModelTiers('anthropic') },
    }));
  // Four cases: a full override, a provider slug that is not known, two model names where three
  // are needed, and models with no provider to belong to. In the first, the three names go to
  // `ollama` in order while `anthropic` keeps its stored `gate:tiny`.
  const forced = await under('ollama', 'e-triage,e-extract,e-escalate');
  const unknown = await under('llamafile');
  const malformed = await under('ollama', 'only,two');
  const orphaned = await under(undefined, 'a,b,c');
  // The reason must name each variable at fault, so the reader knows what to change. A null reason
  // fails as soon as one name is asked for.
  const isRefusedOver = ({ provider, overridden, reason }: typeof forced, ...variables: string[]) =>
    provider === DEFAULT_INGEST_PROVIDER && overridden && variables.every((name) => reason?.includes(name));
  ok(
    '15. ★★ the environment can choose the provider and its models — scoped, and refused when it cannot run',
    matches(forced, {
      provider: 'ollama',
      forcedByEnv: 'ollama',
      storedChoice: 'anthropic',
      overridden: false,
      reason: null,
      tiers: { local: tiersOf('e-triage', 'e-extract', 'e-escalate'), keyed: tiersOf('gate:tiny') },
    }) &&
      unknown.forcedByEnv === null &&
      isRefusedOver(unknown, INGEST_PROVIDER_ENV_VAR) &&
      isRefusedOver(malformed, MODEL_TIERS_ENV_VAR) &&
      isRefusedOver(orphaned, INGEST_PROVIDER_ENV_VAR, MODEL_TIERS_ENV_VAR),
    { forced, unknown, malformed, orphaned },
  );
}

/**
 * Works on source text and renders nothing, so rewording a phrase or renaming a variable it
 * searches for fails these checks even if the screen behaves the same.
 */
function checkReportingSurfaces({ ok }: Recorder): void {
  const page = settingsPageCode();
  const dialog = findModule('IngestPreflightDialog').text;
  ok(
    '12. ★ both reporting surfaces actually RENDER the override — a payload nothing reads is the defect itself',
    page.includes('choice.overridden') &&
      page.includes('{choice.refusal}') &&
      />\s*\{providerOverride\}\s*</.test(dialog) &&
      dialog.includes('{sheet.providerLabel}'),
  );
  // A missing phrase gives -1 and fails the first condition. The lower bound of 0 matters for an
  // early match: at 120 the start would be -180, which `slice` counts from the end of the text.
  const payerAt = dialog.search(/>\s*Read by /);
  ok(
    '12b. ★★ the pre-flight dialog branches on an absent payer instead of rendering it (UAT-002)',
    payerAt > 0 && dialog.slice(Math.max(0, payerAt - 300), payerAt).includes('providerLabel === null'),
    { payerAt },
  );
  const nudge = codeBefore(page, 'is the one selected, so reading', 600);
  ok(
    '17. ★★ the free-provider nudge cannot claim a vendor is selected when nobody has chosen (UAT-001)',
    nudge.includes('choice.chosen &&') && nudge.includes('providerNeedsApiKey(choice.selected)'),
    nudge,
  );
  // The excerpt must not contain `.selected` at all, so even an unrelated use placed close before
  // this phrase fails the check.
  const confirmation = codeBefore(page, 'to read my notes', 900);
  ok(
    '23. ★★★ the Settings confirmation renders the CONTROL’s provider, never the resolved default (UAT-001)',
    confirmation.includes('providerNeedsApiKey(control.provider)') && !confirmation.includes('.selected'),
    confirmation,
  );
}

function checkControls({ ok }: Recorder): void {
  ok(
    '16. ★★ the local-run controls are gated by ONE executable rule, and Settings calls it rather than restating it',
    LOCAL.every(showsLocalRunControls) &&
      !KEYED.some(showsLocalRunControls) &&
      settingsPageCode().includes('showsLocalRunControls(provider) && <LocalRunOptions'),
  );
  type Choice = Parameters<typeof ingestChoiceControl>[0];
  // Each case overrides a few fields of a base where nothing is chosen and `anthropic` is the
  // resolved default. Whole controls are compared, so the kind and the provider must both be
  // right.
  function offers(label: string, ...cases: [Partial<Choice>, IngestChoiceControl][]): void {
    const unchosen: Choice = { usable: [], selected: 'anthropic', chosen: false, overridden: false };
    const controls = cases.map(([choice]) => ingestChoiceControl({ ...unchosen, ...choice }));
    const wanted = cases.map(([, control]) => control);
    ok(label, isDeepStrictEqual(controls, wanted), controls);
  }
  offers('18. ★★★ one usable provider + nobody chosen ⇒ confirm THAT provider, never the resolved default', [
    { usable: ['ollama'] },
    { kind: 'confirm', provider: 'ollama' },
  ]);
  offers('19. ★★★ a stored choice that CANNOT be honoured still offers a control, never a settled sentence', [
    { usable: ['ollama'], chosen: true, overridden: true },
    { kind: 'confirm', provider: 'ollama' },
  ]);
  // Here the usable provider is also the selected one, so only `overridden` stands between this
  // and a settled control. The first case of check 21 has the same shape without it, and settles.
  offers('19b. ★★★ a REFUSED choice is not settled even when the fallback is the only usable provider', [
    { usable: ['anthropic'], chosen: true, overridden: true },
    { kind: 'confirm', provider: 'anthropic' },
  ]);
  offers('20. ★★ zero usable providers ⇒ NO confirmation button — a control with an undefined subject is not one', [
    {},
    { kind: 'none' },
  ]);
  offers(
    '21. CONTROL — an honoured single choice settles, and two usable providers still get the dropdown',
    [
      { usable: ['ollama'], selected: 'ollama', chosen: true },
      { kind: 'settled', provider: 'ollama' },
    ],
    [{ usable: ['anthropic', 'ollama'], chosen: true }, { kind: 'dropdown' }],
  );
}

/**
 * Stores models first so that the key is the one thing lacking, which is why the refusal has to
 * mention it. The marker value, read back afterwards, shows that the refused write left the
 * earlier setting alone.
 */
async function checkRefusedWrite({ ok }: Recorder): Promise<void> {
  setModelTiers('anthropic', tiersOf('x-triage', 'x-extract', 'x-escalate'));
  setSetting(INGEST_PROVIDER_META_KEY, 'canary-not-a-provider');
  const refusal = await thrownBy(() => setIngestProvider('anthropic'));
  const stored = getSetting(INGEST_PROVIDER_META_KEY);
  ok(
    '22. ★★★ the WRITE refuses a provider that cannot run, and says which half failed (UAT-003)',
    SAYS_KEY.test(refusal) && stored === 'canary-not-a-provider',
    { refusal, stored },
  );
}

/** In this order: each goes on from the registry that the one before has left. */
const GROUPS = [
  checkDeclaration,
  checkStoredChoice,
  checkNoTalkOfKeys,
  checkOverride,
  checkChannel,
  checkRunWriter,
  checkEnvironment,
  checkControls,
  checkReportingSurfaces,
  checkRefusedWrite,
];

export function runOllamaPathSmoke(): Promise<number> {
  const banner = `OLLAMA_PATH smoke — the keyless provider door (29-01): ${AI_PROVIDERS.length} providers, ${KEYED.length} keyed, ${LOCAL.length} local`;
  return selfCheck({ name: 'OLLAMA_PATH', banner }, (recorder) =>
    withTemporaryRegistry(async () => {
      console.log(`  registry (temp, NOT the real one): ${getRegistry().name}`);
      for (const group of GROUPS) {
        await withNeutralProviderEnv([], () =>
          withVariables(NOTHING_FORCED, () => withoutNetwork(() => group(recorder))),
        );
      }
    }),
  );
}
