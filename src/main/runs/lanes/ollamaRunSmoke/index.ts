import { getRegistry } from '../../../db/registry';
import { OllamaEntityResolver } from '../../../services/lanes/consolidationResolver';
import { OllamaBatchExtractor } from '../../../services/lanes/extraction';
import { OllamaInferenceEngine } from '../../../services/lanes/inference';
import { OllamaRelationExtractor } from '../../../services/lanes/mapRelationExtractor';
import { OllamaPlaceNameAligner } from '../../../services/lanes/placeNameAligner';
import { OllamaBatchClassifier } from '../../../services/lanes/triageClassifier';
import { findPaidDoors } from '../../ai/doorSmoke/paidDoors';
import { CLOSINGS } from '../../kit/closings';
import { withVariables } from '../../kit/gateEnvNeutral';
import { addressesAsked, NOTHING_FORCED } from '../../kit/providerState';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { findModule } from '../../kit/sourceText';
import { type StandIn, withStandIn } from '../../kit/standIn';
import { GATE_HOST, type LocalRun } from './localRun';
import * as reAsk from './reAskChecks';
import * as thinking from './thinkingChecks';
import * as triage from './triageChecks';
import * as windows from './windowChecks';

const codeOf = (module: string): string => findModule(module).text;

/** Its addresses are those of the last block that sent anything. */
function checkOneWayOut({ ok, server }: LocalRun): void {
  const seam = ['triageClassifier', 'localPass'].map(codeOf).join('\n');
  const seamOptions = /\boptions:\s*\{/.test(seam);
  // `\bfetch` does not match inside `providerFetch`, because there is no word boundary before the
  // inner `fetch`; the wrapper therefore needs its own alternative.
  const seamFetch = /\b(?:fetch|providerFetch|askLocalServer)\(/.test(seam);
  const asked = addressesAsked(server);
  // An empty log would give an empty `badHosts` too, hence the separate demand below that
  // something was asked.
  const badHosts = asked.filter((url) => !url.startsWith(GATE_HOST));
  ok(
    '10. ★★ no seam holds an options literal or a bare fetch, and every request went to the stub',
    !seamOptions &&
      !seamFetch &&
      codeOf('ollamaClient').includes('ollamaOptions(') &&
      asked.length > 0 &&
      badHosts.length === 0,
    pairs({ seamOptions, seamFetch, badHosts }),
  );
}

function checkDoorAsksBoth({ ok }: LocalRun): void {
  const handlers = codeOf('ipc-handlers');
  const seam = codeOf('runAuthorisation');
  // The patterns fix the form of the wiring: a parameter with a type annotation would not match,
  // since neither character class admits a colon, and `window` has to be the first argument.
  const adapterAsksBoth =
    /askOverride: \(\w*\) =>\s*confirmProviderOverride\(window\b/.test(handlers) &&
    /askCoTenancy: \([\w, ]*\) =>\s*confirmCoTenancy\(window\b/.test(handlers);
  // A missing co-tenancy call is covered by the comparison: its index is then -1, and no `payerAt`
  // of 0 or more lies below that.
  const payerAt = seam.indexOf('asks.askOverride(');
  const seamAsksBoth = payerAt >= 0 && payerAt < seam.indexOf('asks.askCoTenancy(');
  const doors = findPaidDoors();
  const doorsOnTheSeam = doors.filter(({ guarded }) => guarded).length;
  const allOnTheSeam = doors.length > 0 && doorsOnTheSeam === doors.length;
  ok(
    '40. ★★ every door that asks about the PAYER also asks about the MACHINE — one seam, both dialogs wired, payer first',
    allOnTheSeam && adapterAsksBoth && seamAsksBoth && seam.includes('probeResidentModels('),
    pairs({ doorsOnTheSeam, adapterAsksBoth, seamAsksBoth, doorLen: handlers.length, seamLen: seam.length }),
  );
}

/**
 * Order matters for `checkOneWayOut`: it sends nothing itself and needs a log that an earlier
 * check has filled.
 */
const CHECKS: ((run: LocalRun) => void | Promise<void>)[] = [
  triage.checkTriageRequests,
  triage.checkDroppedAnswers,
  triage.checkTriageStops,
  triage.checkFactories,
  checkOneWayOut,
  triage.checkTokenCounts,
  triage.checkKeyedDoor,
  windows.checkExtractionWindow,
  reAsk.checkSecondPasses,
  reAsk.checkReleases,
  windows.checkPayloads,
  windows.checkConsolidation,
  windows.checkInference,
  windows.checkPlaceLanes,
  windows.checkNothingSent,
  thinking.checkThinkingModels,
  thinking.checkBanking,
  thinking.checkEndlessThinking,
  reAsk.checkNoEscalation,
  thinking.checkDropReports,
  thinking.checkCoTenancy,
  checkDoorAsksBoth,
  reAsk.checkRecovery,
  reAsk.checkNoReAsk,
  reAsk.checkReAskReports,
];

async function checkLanes({ ok }: Recorder, server: StandIn): Promise<void> {
  const at = { host: GATE_HOST };
  const run: LocalRun = {
    ok,
    server,
    classifier: new OllamaBatchClassifier(at),
    extractor: new OllamaBatchExtractor(at),
    resolver: new OllamaEntityResolver(at),
    inference: new OllamaInferenceEngine(at),
    relations: new OllamaRelationExtractor(at),
    aligner: new OllamaPlaceNameAligner(at),
  };
  // Awaited one at a time, because checks running side by side would reset each other's replies
  // and log.
  for (const check of CHECKS) await check(run);
}

export function runOllamaRunSmoke(): Promise<number> {
  const banner = 'OLLAMA_RUN smoke — the sequential runner and the engine registry (29-03)';
  return selfCheck({ name: 'OLLAMA_RUN', banner, closing: CLOSINGS.failedOfCount }, (recorder) =>
    withTemporaryRegistry(() => {
      console.log(`  registry (temp, NOT the real one): ${getRegistry().name}`);
      return withVariables(NOTHING_FORCED, () => withStandIn({}, (server) => checkLanes(recorder, server)));
    }),
  );
}
