import { needsAttention } from '../../../shared/support/healthWords';
import type { HealthCheckResult } from '../../../shared/types/app/support';
import { classifyAdapters, parseLspci, parseSystemProfiler } from '../../services/ai/gpuProbe';
import { probeGraphEngine } from '../../services/graph/probeGraphEngine';
import { HEALTH_CHECK_IDS, type HealthCheckId, runHealthChecks } from '../../services/support/healthCheck';
import { providerKeyEnvNames, withNeutralProviderEnv, withVariables } from '../kit/gateEnvNeutral';
import { withGraph } from '../kit/graph';
import { NOTHING_FORCED } from '../kit/providerState';
import { pairs, type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';
import { createStandIn, listenOnLoopback } from '../kit/standIn';
import { PLANTED_ANTHROPIC } from './plantedSecrets';

const rowOf = (rows: HealthCheckResult[], wanted: HealthCheckId) => rows.find(({ id }) => id === wanted);
const statuses = (rows: HealthCheckResult[]): string => rows.map(({ id, status }) => `${id}:${status}`).join(' ');

function checkRows({ ok }: Recorder, rows: HealthCheckResult[]): void {
  ok(
    '1. every check id, in order, each with a label, a status and a found line',
    rows.map(({ id }) => id).join() === HEALTH_CHECK_IDS.join() &&
      rows.every(({ label, status, found }) => label && status && found),
    statuses(rows),
  );
  const helpless = rows.filter((row) => needsAttention(row) && !row.fix?.say).map(({ id }) => id);
  ok('2. every row that needs attention or is not working carries a fix', helpless.length === 0, helpless.join());
  const keys = rowOf(rows, 'env-keys')?.found ?? '';
  ok(
    '3. a planted key VALUE appears nowhere; its NAME does',
    !JSON.stringify(rows).includes(PLANTED_ANTHROPIC) &&
      keys.startsWith(`${providerKeyEnvNames('anthropic')[0]} is set`),
    keys,
  );
  const { status, found = '' } = rowOf(rows, 'ollama') ?? {};
  ok(
    '4a. Ollama at a closed port reads not-installed or installed-not-running, never a key error',
    (status === 'info' || (status === 'attention' && found.includes('not running'))) && !/(?<!with no )key/.test(found),
    `${status}: ${found}`,
  );
}

async function ollamaRowWith(...models: string[]): Promise<HealthCheckResult | undefined> {
  const localModels = Object.fromEntries(models.map((model) => [model, {}]));
  const server = await listenOnLoopback(createStandIn({ localModels }));
  try {
    return rowOf(await withVariables({ OLLAMA_HOST: server.host }, runHealthChecks), 'ollama');
  } finally {
    await server.stop();
  }
}

async function checkRunningOllama({ ok }: Recorder): Promise<void> {
  const empty = await ollamaRowWith();
  ok(
    '4b. running with nothing pulled → Needs attention, with `ollama pull`',
    empty?.status === 'attention' && (empty.fix.commands ?? []).some((command) => command.startsWith('ollama pull')),
    empty,
  );
  const full = await ollamaRowWith('llama3.1:8b', 'qwen2.5:7b');
  ok(
    '4c. running with models → Working, with the count',
    full?.status === 'ok' && full.found.includes('2 models'),
    full,
  );
}

async function checkThrowingCheck({ ok }: Recorder): Promise<void> {
  const words = 'forced by the DOCTOR gate';
  function graph(): never {
    throw new Error(words);
  }
  const rows = await runHealthChecks({ override: { graph } });
  const thrown = rowOf(rows, 'graph');
  ok(
    '5. a check that throws becomes its own Not-working row, and the others still report',
    rows.length === HEALTH_CHECK_IDS.length &&
      thrown?.status === 'failing' &&
      thrown.found.includes(words) &&
      thrown.fix.say !== '' &&
      rowOf(rows, 'database')?.status === 'ok',
    statuses(rows),
  );
}

function checkGraphics({ ok }: Recorder, rows: HealthCheckResult[]): void {
  const profile = JSON.stringify({ SPDisplaysDataType: [{ _name: 'kHW_AppleM2Item', sppci_model: 'Apple M2' }] });
  const listing = [
    '00:02.0 VGA compatible controller: Intel Corporation Alder Lake-P GT2 [Iris Xe Graphics] (rev 0c)',
    '00:1f.3 Audio device: Intel Corporation',
  ].join('\n');
  const mac = classifyAdapters(parseSystemProfiler(profile), 'system_profiler');
  const linux = classifyAdapters(parseLspci(listing), 'lspci');
  const adapter = linux.gpus[0]?.name ?? '';
  const row = rowOf(rows, 'gpu')?.status;
  ok(
    '7. GPU: Apple silicon reads Apple, a Linux adapter is named, and the GPU row is never Not working',
    mac.vendor === 'apple' &&
      mac.gpus[0]?.name === 'Apple M2' &&
      linux.vendor === 'other' &&
      adapter.startsWith('Intel Corporation Alder Lake') &&
      (row === 'ok' || row === 'info'),
    pairs({ mac: mac.vendor, linux: `${linux.vendor}:${adapter}`, row }),
  );
}

function checkSources({ ok }: Recorder): void {
  const callers = listSourceFiles().filter(
    (file) => file.startsWith('main/') && /['"`]wmic(\.exe)?['"`]/i.test(readSource(file)),
  );
  ok(
    '8. no `wmic` call anywhere in src/main (recent Windows 11 does not ship it)',
    callers.length === 0,
    callers.join(', '),
  );
  const page = findModule('SettingsPage').text;
  const section = findModule('DoctorSection').text;
  ok(
    '9. one list: installProbe calls runHealthChecks; doctor:run serves it; Settings → Doctor reaches it only through doctor.run',
    /checks = await runHealthChecks\(\)[\s\S]*^\s*checks,$/m.test(findModule('installProbe').text) &&
      /'doctor:run'.*runHealthChecks\(\)/.test(findModule('ipc-handlers').text) &&
      page.includes('<DoctorSection />') &&
      section.includes('doctor.run(') &&
      !/healthCheck|SecretStore|api\/tags|nvidia-smi/.test(page + section),
  );
}

const checkBesideLiveGraph = (recorder: Recorder): Promise<void> =>
  withGraph(async (graph) => {
    await graph.writeTransaction("CREATE (:Book {number: 7, title: 'Live', status: 'draft'})", {});
    const rows = await runHealthChecks();
    checkRows(recorder, rows);
    await checkRunningOllama(recorder);
    await checkThrowingCheck(recorder);
    const probe = await probeGraphEngine();
    const live = (await graph.query('MATCH (b:Book) RETURN b.title AS title')).length;
    recorder.ok(
      '6. the graph check, run four times beside a live client, passes and leaves that client answering with its own row',
      rowOf(rows, 'graph')?.status === 'ok' && probe.ok && live === 1,
      pairs({ probe, live }),
    );
    checkGraphics(recorder, rows);
    checkSources(recorder);
  });

export function runHealthCheckSmoke(): Promise<number> {
  const banner = 'DOCTOR gate — the one health check, read by Settings → Doctor and the install probe';
  return selfCheck({ name: 'DOCTOR', banner }, (recorder) =>
    withNeutralProviderEnv([{ provider: 'anthropic', key: PLANTED_ANTHROPIC }], () =>
      withVariables(NOTHING_FORCED, () => checkBesideLiveGraph(recorder)),
    ),
  );
}
