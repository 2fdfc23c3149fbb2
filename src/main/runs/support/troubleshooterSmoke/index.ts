/*
 * Checks the wording of the health report, then starts the built program as a probe and compares
 * its output with that wording, and finally runs the checks on the standalone tools.
 * childEnvironment prepares one set of variables that both the probe and the Windows tool are
 * started with, so neither sees this machine's provider keys. The child processes run
 * synchronously, one after the other.
 */
import { spawnSync } from 'node:child_process';
import { resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { asRecord, parseJson } from '../../../../shared/common/unknownValues';
import { formatHealthChecksText } from '../../../../shared/support/healthWords';
import type { HealthCheckResult } from '../../../../shared/types/app/support';
import { HEALTH_CHECK_IDS } from '../../../services/support/healthCheck';
import { providerKeyEnvNames } from '../../kit/gateEnvNeutral';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { createStandIn, listenOnLoopback } from '../../kit/standIn';
import { checkShellSyntax, checkToolTexts } from './tools';
import { checkWindowsTool } from './windowsTool';

/**
 * The order counts, because the probe's keys are compared as an array. JSON parsing keeps the
 * order in which such names were written.
 */
const PROBE_FIELDS = ['platform', 'arch', 'osRelease', 'packaged', 'userData', 'keys', 'database', 'gpu', 'checks'];
const PROBE_LINE = 'INSTALL_PROBE ';

/**
 * The four rows cover the four status words and the three shapes of a fix: none, a sentence alone,
 * and a sentence with commands. A tab or line break inside a text must become a space, so
 * 'two\tparts\nhere' is expected as 'two parts here' and a row stays on one line.
 */
function checkFormatter({ ok }: Recorder): void {
  const lines = formatHealthChecksText([
    { id: 'data-folder', label: 'Where your writing is kept', status: 'ok', found: 'C:\\x — fine.' },
    { id: 'database', label: 'The database', status: 'attention', found: 'two\tparts\nhere', fix: { say: 'Do this.' } },
    {
      id: 'graph',
      label: 'The graph engine',
      status: 'failing',
      found: 'Broken.',
      fix: { say: 'Say\nit.', commands: ['cmd one', 'cmd two'] },
    },
    { id: 'gpu', label: 'Graphics card', status: 'info', found: 'None.' },
  ]);
  ok(
    '1. formatHealthChecksText: four status words, a fix line, one line per command, one line per row',
    isDeepStrictEqual(lines, [
      'DOCTOR Working · Where your writing is kept · C:\\x — fine.',
      'DOCTOR Needs attention · The database · two parts here',
      'DOCTOR_FIX Do this.',
      'DOCTOR Not working · The graph engine · Broken.',
      'DOCTOR_FIX Say it.',
      'DOCTOR_FIX $ cmd one',
      'DOCTOR_FIX $ cmd two',
      'DOCTOR For your information · Graphics card · None.',
    ]),
    `got ${JSON.stringify(lines)}`,
  );
}

function checkProbe({ ok }: Recorder, env: NodeJS.ProcessEnv, program: string): void {
  const { stdout, status, error } = spawnSync(process.execPath, [program], {
    env: { ...env, KELMO_INSTALL_PROBE: '1' },
    encoding: 'utf8',
    timeout: 120_000,
  });
  const lines = (stdout ?? '').split(/\r?\n/);
  // Without a probe line this is -1, lines[-1] is undefined and an empty string is parsed instead.
  // The check then fails on its first condition and reports the exit status.
  const at = lines.findIndex((line) => line.startsWith(PROBE_LINE));
  const record = asRecord(parseJson(lines[at]?.slice(PROBE_LINE.length) ?? ''));
  const fields = Object.keys(record);
  // Rows may only follow the JSON line, so anything that starts with DOCTOR before it counts
  // against the probe.
  const before = lines.slice(0, at).filter((line) => line.startsWith('DOCTOR'));
  const after = lines.slice(at + 1).filter((line) => /^DOCTOR(_FIX)? /.test(line));
  // The conditions stop at the first failure, so record.checks reaches the formatter only once the
  // field names have matched. Counting 'DOCTOR ' with its space leaves the DOCTOR_FIX lines out,
  // because their number depends on the state of the machine.
  ok(
    `2. the probe: one JSON line with 76-01's fields in order and checks last, then ${HEALTH_CHECK_IDS.length} DOCTOR rows that ARE formatHealthChecksText(checks)`,
    lines.filter((line) => line.startsWith(PROBE_LINE)).length === 1 &&
      isDeepStrictEqual(fields, PROBE_FIELDS) &&
      before.length === 0 &&
      after.filter((line) => line.startsWith('DOCTOR ')).length === HEALTH_CHECK_IDS.length &&
      isDeepStrictEqual(after, formatHealthChecksText(record.checks as HealthCheckResult[])),
    at < 0
      ? `no INSTALL_PROBE line (exit ${status}${error ? `, ${error.message}` : ''})`
      : `fields ${JSON.stringify(fields)}; ${after.length} row lines after, ${before.length} before`,
  );
}

/** No key, no local model server, and not this run's own variable: a child that had it could start children for ever. */
async function childEnvironment(): Promise<NodeJS.ProcessEnv> {
  // Starting and stopping a server yields a loopback address on which nothing listens any more.
  // Given as OLLAMA_HOST, it keeps the children away from a model server that may really be
  // running here.
  const server = await listenOnLoopback(createStandIn({}));
  await server.stop();
  const withheld = [...providerKeyEnvNames(), 'KELMO_TROUBLESHOOTER_SMOKE'];
  const kept = Object.entries(process.env).filter(([name]) => !withheld.includes(name));
  return { ...Object.fromEntries(kept), OLLAMA_HOST: server.host };
}

/** It starts the built program and reads the tools, so it is started in a built checkout. */
export function runTroubleshooterSmoke(): Promise<number> {
  const banner = "TROUBLESHOOTER gate — the standalone tool per OS: the Doctor's words, and read-only";
  return selfCheck({ name: 'TROUBLESHOOTER', banner }, async (recorder) => {
    const program = resolve('out/main/index.js');
    const env = await childEnvironment();
    // checkProbe measures the program against formatHealthChecksText, so that function is first
    // held to literal lines here. Otherwise a wrong wording could agree with itself.
    checkFormatter(recorder);
    checkProbe(recorder, env, program);
    checkToolTexts(recorder);
    checkShellSyntax(recorder);
    checkWindowsTool(recorder, env, program);
  });
}
