import { isDeepStrictEqual } from 'node:util';
import {
  type AiProvider,
  CO_TENANCY_ALLOW_ENV_VAR,
  DATA_USE_PLAIN_POINTER,
  DEFAULT_INGEST_PROVIDER,
  INGEST_PROVIDER_META_KEY,
  SPEND_ALLOW_ENV_VAR,
} from '../../../../shared/ai/constants';
import { isProviderRefusal } from '../../../../shared/ai/runOutcome';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { RunAsks, RunAuthorisationInput, SpendWork } from '../../../../shared/types/ai/ai';
import { deleteSetting, setSetting } from '../../../db/queries/app/settings';
import { getRegistry } from '../../../db/registry';
import {
  clearModelTiers,
  describeIngestChoice,
  resolveIngestProviderDetailed,
  setAllowCoTenancy,
  setIngestProvider,
  setModelTiers,
  unchosenNotice,
} from '../../../services/ai/apiKey';
import { setModelListerForGates } from '../../../services/ai/modelLinks';
import { assertProviderCanRun } from '../../../services/ai/ollama/ollamaContext';
import { authoriseRun, coTenancyQuestion, headlessAsks, spendQuestion } from '../../../services/ai/runAuthorisation';
import { CLOSINGS } from '../../kit/closings';
import { thrownBy } from '../../kit/failures';
import { withNeutralProviderEnv, withVariables } from '../../kit/gateEnvNeutral';
import { addressesAsked, NOTHING_FORCED, tiersOf } from '../../kit/providerState';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { findModule } from '../../kit/sourceText';
import { type StandIn, withStandIn } from '../../kit/standIn';
import { checkPaidDoors } from './paidDoors';

/**
 * No plural is given, so check 13 also proves that "passage" becomes "3 passages".
 */
const GATE_SPEND: SpendWork = {
  lane: 'gate lane',
  model: 'gate-model-4-8',
  amount: { count: 3, basis: 'exact', noun: 'passage' },
};
/**
 * The expected outcomes spell out `anthropic`, so they hold only while that is the default
 * provider.
 */
const KEYED = DEFAULT_INGEST_PROVIDER;
/**
 * The two sets share no name, so the model in an outcome tells whether the stored tiers or those
 * of the run were used.
 */
const STORED_TIERS = tiersOf('stored:t', 'stored:e', 'stored:x');
const RUN_TIERS = tiersOf('run-t', 'run-e', 'run-x');
/**
 * Ollama lists a model pulled without a tag as `:latest`. The run's tiers are installed under that
 * form, so `run-e` has to be matched with `run-e:latest`, while `stored:e` already carries a tag.
 */
const INSTALLED = [...Object.values(STORED_TIERS), ...Object.values(RUN_TIERS).map((model) => `${model}:latest`)];

/** How the door ended: the provider and main model that it granted, "cancelled", or the sentence that it threw. */
function outcomeOf(asks: RunAsks, input: Partial<RunAuthorisationInput> = {}): Promise<string> {
  // A rejection becomes its message, so a refusal can be compared like any other outcome. A
  // `spend` in `input` replaces the whole of GATE_SPEND and is not merged with it.
  return authoriseRun({ spend: GATE_SPEND, ...input }, asks).then(
    (answer) => (answer.ok ? `${answer.provider} ${answer.tiers.extraction}` : 'cancelled'),
    messageOf,
  );
}

/** The author's answers. An absent consent is what an ask gives that had nothing to ask; spending is allowed. */
type Answers = Partial<Record<'override' | 'spend' | 'coTenancy', boolean>>;

async function attempt(answers: Answers = {}, input?: Partial<RunAuthorisationInput>) {
  const trace: string[] = [];
  async function consent(ask: keyof Answers) {
    // The question is noted before its answer is looked up, so the trace also holds the asks that
    // had nothing to ask.
    trace.push(ask);
    const accepted = answers[ask];
    return accepted === undefined ? undefined : { accepted };
  }
  const asks: RunAsks = {
    askOverride: () => consent('override'),
    // This ask has to give a plain boolean. `??` replaces an absent answer by true but lets a
    // false through, so `{ spend: false }` still declines.
    askSpend: async () => (await consent('spend'))?.accepted ?? true,
    askCoTenancy: () => consent('coTenancy'),
  };
  // `outcome` has to stay first: properties are evaluated in order, and the trace is full only
  // once the run has been awaited. The other way round, the trace would be an empty string.
  return { outcome: await outcomeOf(asks, input), trace: trace.join(' ') };
}

interface Case {
  label: string;
  /** Gemini has no key here, so choosing it is a choice that can't run. */
  stored: AiProvider;
  answers?: Answers;
  input?: Partial<RunAuthorisationInput>;
  /**
   * The names of the asks in the order in which they were put, with a space between them.
   */
  trace: string;
  /** Absent: the door throws the sentence that Settings shows. */
  outcome?: string;
}

const ALL_ASKS = 'override spend coTenancy';
/**
 * Cases 8 to 10 differ in the answer to the override alone. Accepted, the run goes on with the
 * default provider; declined, it stops at once, so the trace is just `override`; unanswered, the
 * other two questions are still put and the refusal comes at the end. Cases 2 and 5 show the same
 * early stop for money and for co-tenancy.
 */
const CASES: Case[] = [
  { label: '1. a paid run is asked about in one order', stored: KEYED, trace: ALL_ASKS, outcome: 'anthropic stored:e' },
  {
    label: '2. a declined spend cancels, and nothing more is asked',
    stored: KEYED,
    answers: { spend: false },
    trace: 'override spend',
    outcome: 'cancelled',
  },
  {
    label: '3. work of nothing is not asked about',
    stored: KEYED,
    input: { spend: { ...GATE_SPEND, amount: { count: 0, basis: 'exact' } } },
    trace: 'override coTenancy',
    outcome: 'anthropic stored:e',
  },
  {
    label: '4. the local provider is never asked about money',
    stored: 'ollama',
    answers: { coTenancy: true },
    trace: 'override coTenancy',
    outcome: 'ollama stored:e',
  },
  {
    label: '5. a declined co-tenancy cancels',
    stored: 'ollama',
    answers: { coTenancy: false },
    trace: 'override coTenancy',
    outcome: 'cancelled',
  },
  {
    label: '6. a run with a choice of its own gets its own models',
    stored: KEYED,
    input: { run: { provider: 'ollama', tiers: RUN_TIERS } },
    trace: 'override coTenancy',
    outcome: 'ollama run-e',
  },
  {
    label: '8. an accepted override runs on the default provider, after the question of money',
    stored: 'google',
    answers: { override: true },
    trace: ALL_ASKS,
    outcome: 'anthropic stored:e',
  },
  { label: '9. an override that nobody answered is refused', stored: 'google', trace: ALL_ASKS },
  {
    label: '10. a declined override throws the sentence that Settings shows',
    stored: 'google',
    answers: { override: false },
    trace: 'override',
  },
];

async function checkQuestions({ ok }: Recorder): Promise<void> {
  for (const { label, stored, answers, input, trace, outcome } of CASES) {
    setSetting(INGEST_PROVIDER_META_KEY, stored);
    const found = await attempt(answers, input);
    // The refusal is read while this case's provider is still the stored one. Read after the loop,
    // it would describe the last case for each of them.
    ok(label, isDeepStrictEqual(found, { trace, outcome: outcome ?? describeIngestChoice().refusal }), found);
  }
  // The loop ends with Google stored, which has no key. Taking the default provider's models away
  // as well leaves nothing to offer as an override, so the run has to fail before the first
  // question.
  clearModelTiers(KEYED);
  const deadEnd = await attempt({ override: true });
  ok(
    '11. with nothing to fall back on, nobody is asked anything',
    deadEnd.trace === '' && deadEnd.outcome.includes('Nothing else is set up to run it'),
    deadEnd,
  );
  // Put back for the calls below and for the later groups, which expect `anthropic stored:e`.
  setModelTiers(KEYED, STORED_TIERS);

  const local = await attempt({}, { run: { provider: 'ollama', tiers: tiersOf('run-t', 'not-installed') } });
  const keyed = await attempt({}, { run: { provider: KEYED, tiers: RUN_TIERS } });
  ok(
    '12. the last check proves the models that the run would use, not the stored ones',
    local.outcome.includes('ollama pull not-installed') && keyed.outcome.includes('no longer offers run-e'),
    { local, keyed },
  );
}

async function checkWording({ ok }: Recorder, { script }: StandIn): Promise<void> {
  // The question is split at its blank lines. `toSpliced(3, 1)` leaves the fourth paragraph out of
  // the comparison, so its wording is free to change, though a failure still reports it. A null
  // question gives an empty list, which fails.
  const paragraphs = spendQuestion(KEYED, { ...GATE_SPEND, note: 'A note.' })?.split('\n\n') ?? [];
  ok(
    '13. the spend question names the work, the model, the payer and the amount',
    isDeepStrictEqual(paragraphs.toSpliced(3, 1), [
      '“gate lane” calls gate-model-4-8 (Claude (Anthropic)), which is a paid service: this run will be billed to your account.',
      'It will send 3 passages.',
      'A note.',
      DATA_USE_PLAIN_POINTER,
    ]),
    paragraphs,
  );
  // One pair for each form: a count of 1 takes `noun`, 2 takes `nounPlural`, an amount without a
  // noun speaks of items, and an absent amount is said to be unknown.
  const amounts: [SpendWork['amount'], string][] = [
    [{ count: 1, basis: 'exact', noun: 'group', nounPlural: 'sets' }, 'send 1 group.'],
    [{ count: 2, basis: 'atLeast', noun: 'group', nounPlural: 'sets' }, 'at least 2 sets.'],
    [{ count: 2, basis: 'atMost' }, 'no more than 2 items'],
    [undefined, 'not known before the run'],
  ];
  // A question that comes back null counts as misworded too, because `!undefined` is true.
  const misworded = amounts.filter(([amount, words]) => !spendQuestion(KEYED, { lane: 'x', amount })?.includes(words));
  ok('14. a bound is never worded as a total, and unknown work is still asked about', !misworded.length, misworded);

  // The same resident model serves both sides: `stored:e` belongs to the run under the stored
  // tiers, and is a stranger once the run brings RUN_TIERS.
  script.residentModels = { 'stored:e': 1e9 };
  const [ours, forRun] = [await coTenancyQuestion('ollama'), await coTenancyQuestion('ollama', RUN_TIERS)];
  ok(
    '15. only a model that is not the run’s own is a co-tenant, and only of a local run',
    ours === null && Boolean(forRun?.includes('stored:e')) && (await coTenancyQuestion(KEYED)) === null,
    { ours, forRun },
  );
}

async function checkHeadless({ ok }: Recorder, { script }: StandIn): Promise<void> {
  // Sums a run up in one string. The second line printed is cut at its first colon or full stop,
  // which leaves a heading such as "SPEND — stopping"; without a second line it reads "silent".
  async function unattended(provider: AiProvider, variables: Record<string, string> = {}): Promise<string> {
    const lines: string[] = [];
    const asks = headlessAsks((line) => lines.push(line));
    setSetting(INGEST_PROVIDER_META_KEY, provider);
    const outcome = await withVariables(variables, () => outcomeOf(asks));
    return `${lines.length} lines, ${lines[1]?.split(/[:.]/)[0] ?? 'silent'}, ${outcome}`;
  }
  const spends = [];
  // One at a time, since an environment variable belongs to the whole process and runs side by
  // side would see each other's value.
  for (const value of ['', 'true', '1']) spends.push(await unattended(KEYED, { [SPEND_ALLOW_ENV_VAR]: value }));
  const stopped = '2 lines, SPEND — stopping, cancelled';
  ok(
    '16. an unattended run spends only where the variable is exactly 1, and says what it decided',
    isDeepStrictEqual(spends, [stopped, stopped, '2 lines, SPEND — proceeding, anthropic stored:e']),
    spends,
  );
  // `isProviderRefusal` gets the whole summary, with the line count in front, so it has to
  // recognise a refusal inside a longer text.
  const override = await unattended('google', { [SPEND_ALLOW_ENV_VAR]: '1' });
  ok('17. leave to spend is no consent to another provider', isProviderRefusal(override), override);

  script.residentModels = {};
  const shares = [await unattended('ollama')];
  script.residentModels = { 'stranger:70b': 4e10 };
  // `TRUE` in capitals is enough here, whereas the spend variable above takes nothing but `1`.
  shares.push(await unattended('ollama'), await unattended('ollama', { [CO_TENANCY_ALLOW_ENV_VAR]: 'TRUE' }));
  // The setting is saved and stays on, so it has to come after the runs that depend on the
  // variable alone. The next run sets no variable and proceeds by the setting.
  setAllowCoTenancy(true);
  shares.push(await unattended('ollama'));
  const shared = '2 lines, CO-TENANCY — proceeding, ollama stored:e';
  ok(
    '18. an unattended run shares the local server only where the variable or the setting allows it',
    isDeepStrictEqual(shares, [
      '0 lines, silent, ollama stored:e',
      '2 lines, CO-TENANCY — stopping, cancelled',
      shared,
      shared,
    ]),
    shares,
  );
}

async function checkUnchosen({ ok }: Recorder): Promise<void> {
  // The row is removed and not overwritten, because having no choice is a state of its own, apart
  // from a choice that can't run.
  deleteSetting(INGEST_PROVIDER_META_KEY);
  const unchosen = resolveIngestProviderDetailed();
  const notice = unchosenNotice(unchosen);
  // The thrown text is compared with `unchosenNotice` word for word, so the guard and the notice
  // have to share one sentence.
  const threw = await thrownBy(() => assertProviderCanRun(unchosen));
  ok(
    '52. ★★★ 30-22 — nothing chosen ⇒ the guard REFUSES, and the sentence reads as a refusal not a crash',
    !unchosen.chosen && threw === notice && isProviderRefusal(threw),
    { notice, threw },
  );
  const withConsent = await thrownBy(() => assertProviderCanRun(unchosen, undefined, { accepted: true }));
  ok(
    '53. ★★★ 30-22 — an ACCEPTED consent does not buy past it: the unchosen refusal is not for sale',
    withConsent === notice,
    withConsent,
  );
  // An empty trace means that the refusal came before the first ask. That differs from case 9,
  // where a provider was chosen and the questions were put before the refusal.
  const refused = await attempt();
  ok(
    '54. ★★ 30-22 — an unchosen run asks NOBODY anything: no payer dialog, no money dialog, no machine dialog',
    refused.outcome === notice && refused.trace === '',
    refused,
  );
  // Choosing a provider is the one change since the attempt above, so it is what brings the
  // questions back.
  setIngestProvider(KEYED);
  const granted = await attempt();
  ok(
    '55. ★★ CONTROL 30-22 — a CHOSEN provider is untouched: the notice is silent and the asks run again',
    unchosenNotice(resolveIngestProviderDetailed()) === null &&
      isDeepStrictEqual(granted, { trace: ALL_ASKS, outcome: 'anthropic stored:e' }),
    granted,
  );
  const button = findModule('ChooseProviderAction').text;
  // The opening bracket and the space after the name make this match an element, and not an import
  // or a component with a longer name.
  const drawsButton = (module: string): boolean => findModule(module).text.includes('<ChooseProviderAction ');
  // The interface is checked by its source text and isn't drawn. A null notice makes
  // `namesTheMenu` undefined, which fails `every(Boolean)`.
  const wayToSettings = {
    namesTheMenu: notice?.includes('Which one reads your notes'),
    keysOnConstant: button.includes('includes(UNCHOSEN_REFUSAL_MARK)'),
    routes: button.includes("navigate('/settings')"),
    inDialog: drawsButton('NoticeDialog'),
    inReviewPage: drawsButton('IngestionReviewPage'),
  };
  ok(
    '56. ★★ 30-22 — the notice NAMES the menu, and the button that opens it is rendered on both surfaces a refused ingest lands on',
    Object.values(wayToSettings).every(Boolean),
    wayToSettings,
  );
}

function checkChoiceOfRun({ ok }: Recorder): void {
  // The saved provider differs from the one that the run asks for, so the checks can tell the two
  // apart, and check 60 can show that the saved one is still there.
  setIngestProvider('ollama');
  const usable = resolveIngestProviderDetailed({ provider: KEYED, tiers: RUN_TIERS });
  ok(
    '57. ★★★ 30-23 — a usable per-run choice IS the run: it resolves to that provider, on those models, and counts as CHOSEN',
    usable.provider === KEYED &&
      usable.chosen &&
      !usable.overridden &&
      usable.chosenForRun?.tiers.extraction === 'run-e',
    usable,
  );
  const unusable = resolveIngestProviderDetailed({ provider: 'google' });
  ok(
    '58. ★★★ 30-23 — a per-run choice that CANNOT run is refused with a reason, never silently replaced',
    unusable.provider !== 'google' && unusable.overridden && Boolean(unusable.reason) && !unusable.chosenForRun,
    unusable,
  );
  // Two spaces rather than an empty string, so the model has to be trimmed before it is tested.
  // The other tiers are filled in, which is why the reason has to name extraction.
  const blank = resolveIngestProviderDetailed({ provider: KEYED, tiers: { ...RUN_TIERS, extraction: '  ' } });
  ok(
    '59. ★★ 30-23 — a per-run choice with a blank model is refused, and the refusal names the tier',
    blank.overridden && !blank.chosenForRun && Boolean(blank.reason?.includes('for extraction —')),
    blank,
  );
  ok(
    '60. ★★ 30-23 — a per-run choice writes NOTHING: the saved provider is untouched by resolving one',
    describeIngestChoice().storedChoice === 'ollama',
    describeIngestChoice(),
  );
}

async function checkDoor(recorder: Recorder, standIn: StandIn): Promise<void> {
  setModelTiers(KEYED, STORED_TIERS);
  setModelTiers('ollama', STORED_TIERS);
  // Takes the place of the provider's own list of models, so that the last check before a run has
  // an answer without a request to the service.
  setModelListerForGates(() => Object.values(STORED_TIERS).map((id) => ({ id })));
  try {
    for (const group of [
      checkQuestions,
      checkWording,
      checkHeadless,
      checkPaidDoors,
      checkUnchosen,
      checkChoiceOfRun,
    ]) {
      // Awaited in turn: side by side, the groups would overwrite each other's stored provider and
      // script.
      await group(recorder, standIn);
    }
  } finally {
    // The lister is set for the whole process, so it has to be taken off even when a group throws.
    setModelListerForGates(null);
  }
  const asked = addressesAsked(standIn);
  // `every` is true for an empty list, hence the test of the length: a run that sent nothing at
  // all must not pass.
  recorder.ok(
    '22. ★★ $0 — every request was a read-only /api/ps, /api/show or /api/tags on localhost; no chat, no generate, no pull',
    asked.length > 0 &&
      asked.every((url) => /^https?:\/\/(localhost|127\.0\.0\.1)\b.*\/api\/(ps|show|tags)$/.test(url)),
    [...new Set(asked)],
  );
}

export function runDoorSmoke(): Promise<number> {
  const banner = 'DOOR smoke — the prelude every paid door opens with, EXECUTED (29-10)';
  const lines = process.env.KELMO_DOOR_VERBOSE ? 'detailed' : 'plain';
  const localModels = Object.fromEntries(INSTALLED.map((model) => [model, { context: 131_072 }]));
  // The two variables that give leave are unset here, after the spread, so leave given in the
  // shell that starts the run can't answer for a case.
  const variables = { ...NOTHING_FORCED, [CO_TENANCY_ALLOW_ENV_VAR]: undefined, [SPEND_ALLOW_ENV_VAR]: undefined };
  return selfCheck({ name: 'DOOR', banner, lines, closing: CLOSINGS.failedOfCount }, (recorder) =>
    withTemporaryRegistry(() => {
      console.log(`  registry (temp, NOT the real one): ${getRegistry().name}`);
      return withNeutralProviderEnv([{ provider: KEYED, key: 'gate-fixture-that-is-no-credential' }], () =>
        withVariables(variables, () => withStandIn({ localModels }, (standIn) => checkDoor(recorder, standIn))),
      );
    }),
  );
}
