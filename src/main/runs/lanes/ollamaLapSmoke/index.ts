import { LOCAL_RUN_CPU_ONLY_ENV_VAR } from '../../../../shared/ai/constants';
import { getRegistry } from '../../../db/registry';
import {
  resolveIngestProvider,
  resolveLocalRunDevice,
  resolveProviderHost,
  setIngestProvider,
  setLocalRunDevice,
  setModelTiers,
} from '../../../services/ai/apiKey';
import { summariseFailures } from '../../../services/ai/ollama/localLane';
import { ingestVerdict } from '../../../services/ingestion/reading/funnel';
import { CLOSINGS } from '../../kit/closings';
import { withVariables } from '../../kit/gateEnvNeutral';
import { NOTHING_FORCED, tiersOf } from '../../kit/providerState';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { findModule, listSourceFiles, readSource } from '../../kit/sourceText';
import { type StandIn, withStandIn } from '../../kit/standIn';
import { LOCAL_ENGINES } from '../factories';
import { chunks } from '../fixtures';
import { driveLap, formatLap, type LaneTrace, MAIN_MODEL, TRIAGE_MODEL } from './lap';

type Lap = readonly LaneTrace[];

const USUAL_CEILING = 40960;
/**
 * Chosen between the lanes' needs: check 7 wants at least one lane to run and at least one to
 * refuse, so it fails if the fixtures or prompts move all lanes to one side.
 */
const SMALL_CEILING = 8192;

const hasChats = ({ chats }: LaneTrace): boolean => chats.length > 0;
const addressesOf = (lap: Lap): string[] => lap.flatMap(({ addresses }) => addresses);
/**
 * Builds the detail text of a check, with one figure per lane under the lane's name.
 */
const perLane = (lap: Lap, figure: (trace: LaneTrace) => unknown): string =>
  pairs(Object.fromEntries(lap.map((trace) => [trace.lane, figure(trace)])));

function checkLap({ ok }: Recorder, lap: Lap): void {
  ok(
    '1. ★★ all six seams complete in ONE lap, in one process, each returning its own result shape',
    lap.length === 6 && lap.every((trace) => trace.succeeded && hasChats(trace)),
    perLane(lap, ({ succeeded, chats }) => `${succeeded}/${chats.length}`),
  );

  const host = resolveProviderHost('ollama');
  const asked = addressesOf(lap);
  // The slash after the host makes the comparison end at a boundary. Without it, a request to port
  // 8080 would pass for a host on port 80.
  const elsewhere = asked.filter((url) => !url.startsWith(`${host}/`));
  ok(
    '2. ★★ every request in the lap goes to the local daemon — nothing reaches Anthropic or Google',
    asked.length > 0 && elsewhere.length === 0,
    pairs({ host, requests: asked.length, elsewhere: elsewhere.slice(0, 3) }),
  );

  const total = lap.reduce((sum, { releases }) => sum + releases, 0);
  // Counts lanes that use the same model as the lane before them. Triage has its own model and the
  // five lanes after it share the main one, so extraction is a change and the remaining four are
  // repeats. The first lane compares with undefined and never counts.
  const churn = lap.filter(({ model }, index) => model === lap[index - 1]?.model).length;
  console.log(
    `  📊 residency: ${total} evictions across ${lap.length} lanes; ${churn} of them evict a model the very next lane reloads (${MAIN_MODEL})`,
  );
  ok(
    '3. ★★ every lane releases the card in a finally — the ledger is six evictions, four of them churn',
    lap.every(({ releases }) => releases === 1) && churn === 4,
    `${pairs({ total, churn })} ${perLane(lap, ({ releases }) => releases)}`,
  );

  const provider = resolveIngestProvider();
  // The provider is passed in by hand, so this tests the factories alone, while the stored setting
  // is compared separately. Class names are read at run time, so renaming an engine class means
  // updating `LOCAL_ENGINES` too.
  const built = LOCAL_ENGINES.map(({ build }) => build('ollama').constructor.name);
  ok(
    '6. ★★ one provider decision, six agreeing lanes — every factory returns an Ollama engine',
    provider === 'ollama' && LOCAL_ENGINES.every(({ className }, index) => built[index] === className),
    pairs({ provider, built }),
  );
}

function checkFloors({ ok }: Recorder, lap: Lap): void {
  // Falls back to 0 when the lane is absent, and a floor is also 0 when a lane sent nothing. Check
  // 8 asks for a positive value so that such a lap cannot pass by default.
  const door = lap.find(({ lane }) => lane === 'extraction')?.floor ?? 0;
  // There is no initial value, so this would throw if no lane were bounded by the bible. On equal
  // floors the earlier lane is kept.
  const largest = lap
    .filter(({ boundedBy }) => boundedBy === 'bible')
    .reduce((widest, trace) => (trace.floor > widest.floor ? trace : widest));
  console.log(
    `  📊 the door's number is extraction ${door.toLocaleString()}; the largest bible-bounded lane is ${largest.lane} at ${largest.floor.toLocaleString()} — the door is under by ${(largest.floor - door).toLocaleString()} tokens on this bible`,
  );
  ok(
    '8. ★★ a bible-bounded lane OUTGROWS extraction — the door checks two of six, not the largest of six',
    door > 0 && largest.floor > door,
    perLane(lap, ({ floor }) => floor),
  );

  const short = lap.filter(({ numCtx, floor }) => numCtx < floor);
  ok(
    '9. ★★ every lane asks for a window that covers the prompt it really sends',
    short.length === 0,
    perLane(short, ({ numCtx, floor }) => `${numCtx}<${floor}`),
  );
}

/**
 * `onAuto` is the usual lap, which ran before the device setting was touched, so just the cpu lap
 * has to be driven here.
 */
async function checkDevice({ ok }: Recorder, server: StandIn, onAuto: Lap): Promise<void> {
  setLocalRunDevice('cpu');
  const onCpu = await driveLap(server, USUAL_CEILING);
  // Put back before anything is checked: check 4 reads the setting again, the override check needs
  // a stored "auto" to overrule, and the small lap comes later.
  setLocalRunDevice('auto');
  // `every` is true for an empty list, so a lane without chats would agree with any value. Asking
  // for chats first closes that gap.
  const allSent = (lap: Lap, numGpu?: number) =>
    lap.every((trace) => hasChats(trace) && trace.chats.every((chat) => chat.numGpu === numGpu));
  const firstSent = (lap: Lap) => lap.map(({ chats }) => chats[0]?.numGpu);
  ok(
    '4. ★★ device=cpu puts num_gpu:0 on EVERY chat in the lap; device=auto puts it on none',
    allSent(onAuto, undefined) && allSent(onCpu, 0) && resolveLocalRunDevice() === 'auto',
    pairs({ auto: firstSent(onAuto), cpu: firstSent(onCpu) }),
  );

  const forced = await withVariables({ [LOCAL_RUN_CPU_ONLY_ENV_VAR]: '1' }, resolveLocalRunDevice);
  const unset = resolveLocalRunDevice();
  ok(
    '4b. the env override forces cpu over a stored "auto", and stops forcing when it is unset',
    forced === 'cpu' && unset === 'auto',
    pairs({ forced, unset }),
  );
}

function checkOneFactory({ ok }: Recorder): void {
  const registry = findModule('ingestEngines').files;
  // Searches source text for a constructor call, with any white space after `new`, even a line
  // break. The registry is expected among the hits and is taken out in the next step.
  const builders = listSourceFiles().filter((file) => /\bnew\s+Ollama[A-Za-z]+\s*\(/.test(readSource(file)));
  const offenders = builders.filter((file) => !registry.includes(file));
  // A search that doesn't find the factories would find nothing anywhere.
  ok(
    '5. ★★ no file outside the registry constructs an Ollama engine — the policy cannot be bypassed',
    builders.length > 0 && offenders.length === 0,
    pairs({ offenders }),
  );
}

async function checkSmallModel({ ok }: Recorder, server: StandIn, usual: Lap): Promise<void> {
  const small = await driveLap(server, SMALL_CEILING);
  const running = small.filter(hasChats).length;
  console.log(
    `  📊 on a ${SMALL_CEILING}-token model: ${running} of ${small.length} lanes run, the rest refuse before sending`,
  );
  // Which lanes ought to fit is worked out from the usual lap. The small lap cannot tell, because
  // a lane that refuses sends no chat and its floor is recorded as 0, which would look like a
  // perfect fit.
  const fitting = usual.filter(({ floor }) => floor <= SMALL_CEILING).map(({ lane }) => lane);
  ok(
    '7. ★★ every lane that cannot fit sends NO prompt, and the one that fits still runs',
    small.every((trace) =>
      fitting.includes(trace.lane) ? hasChats(trace) : !hasChats(trace) && trace.releases === 0,
    ) &&
      running > 0 &&
      running < small.length,
    perLane(small, ({ lane, succeeded, chats }) => ({ succeeded, chats: chats.length, fits: fitting.includes(lane) })),
  );

  const host = resolveProviderHost('ollama');
  // Host removed, duplicates dropped and the rest sorted, so the joined text does not depend on
  // which endpoint was called first.
  const endpoints = [...new Set(addressesOf([...usual, ...small]).map((url) => url.replace(host, '')))].sort();
  ok(
    '10. the gate touches exactly two endpoints, both stubbed — /api/show and /api/chat',
    endpoints.join() === '/api/chat,/api/show',
    endpoints,
  );
}

function checkFailureSummary({ ok }: Recorder): void {
  const cutOff = 'the answer was cut off at the output limit before it was valid JSON';
  const empty = 'the daemon returned an empty message';
  // Of 40 chunks, number 40 alone gets the other reason. The repeated reason is prefixed with its
  // count, and the one that occurs once stands without a number.
  const summary = summariseFailures(chunks(40).map(({ id }) => ({ id, reason: id === 'chunk-40' ? empty : cutOff })));
  ok(
    '11. ★★ 39 identical failure reasons collapse to ONE counted fact, not 39 lines',
    summary === `39× ${cutOff} · ${empty}`,
    summary.slice(0, 140),
  );
}

function checkVerdict({ ok }: Recorder): void {
  const verdictOf = (chunksFailed: number, candidatesCreated: number) =>
    ingestVerdict({ chunksSubmitted: 39, chunksFailed, candidatesCreated });
  // Three runs of 39 chunks: all failed, none failed but nothing was found, and 4 failed with 7
  // candidates. The first two both end with 0 candidates, so the number of failed chunks has to
  // decide between them.
  const [unread, empty, partly] = [verdictOf(39, 0), verdictOf(0, 0), verdictOf(4, 7)];
  ok(
    '12. ★★ a run in which every chunk failed reports FAILED — an empty book with 0 candidates still reports done',
    [unread, empty, partly].map(({ stage }) => stage).join() === 'failed,done,done' &&
      unread.line.includes('NOT an empty book') &&
      partly.line.includes('4 of 39'),
    pairs({ unread: unread.stage, empty: empty.stage, partly: partly.line.slice(0, 80) }),
  );
}

/**
 * Models and provider are stored before the first lap because the lanes and check 6 depend on
 * them. The laps run one after another on a single server, and each lane clears what the previous
 * one left there.
 */
async function checkLaps(recorder: Recorder, server: StandIn): Promise<void> {
  setModelTiers('ollama', tiersOf(TRIAGE_MODEL, MAIN_MODEL));
  setIngestProvider('ollama');
  const lap = await driveLap(server, USUAL_CEILING);
  console.log(formatLap(lap));
  checkLap(recorder, lap);
  checkFloors(recorder, lap);
  await checkDevice(recorder, server, lap);
  checkOneFactory(recorder);
  await checkSmallModel(recorder, server, lap);
  checkFailureSummary(recorder);
  checkVerdict(recorder);
}

export function runOllamaLapSmoke(): Promise<number> {
  const banner = 'OLLAMA_LAP smoke — six seams, one lap, one process (29-06)';
  // The cpu override is listed as undefined so that a value inherited from the shell cannot force
  // the usual lap onto the cpu and spoil the comparison in check 4.
  const variables = { ...NOTHING_FORCED, [LOCAL_RUN_CPU_ONLY_ENV_VAR]: undefined };
  return selfCheck({ name: 'OLLAMA_LAP', banner, closing: CLOSINGS.failedOfCount }, (recorder) =>
    withTemporaryRegistry(() => {
      console.log(`  registry (temp, NOT the real one): ${getRegistry().name}`);
      return withVariables(variables, () => withStandIn({}, (server) => checkLaps(recorder, server)));
    }),
  );
}
