import { messageOf } from '../../../../shared/common/unknownValues';
import type { HealthCheckResult, HealthFinding } from '../../../../shared/types/app/support';
import { checkAiApps, checkEnvironmentKeys, checkModels, checkOllama } from './aiChecks';
import { checkDatabase, checkDataFolder, checkGraph, checkGraphicsCard, checkKeyStorage } from './computerChecks';
import { REPORT_A_PROBLEM } from './fixes';

/** Whether this computer can do what the application needs. It asks providers for their lists of models, and no more. */

type Check = () => HealthFinding | Promise<HealthFinding>;

/** In the order in which they are shown. */
const CHECKS = {
  'data-folder': { label: 'Where your writing is kept', check: checkDataFolder },
  database: { label: 'The database', check: checkDatabase },
  graph: { label: 'The graph engine', check: checkGraph },
  'key-storage': { label: 'Saving AI keys', check: checkKeyStorage },
  'env-keys': { label: 'AI keys set outside the app', check: checkEnvironmentKeys },
  ollama: { label: 'Ollama (a model on this computer)', check: checkOllama },
  models: { label: 'Your chosen models', check: checkModels },
  'ai-apps': { label: 'AI apps on this computer', check: checkAiApps },
  gpu: { label: 'Graphics card', check: checkGraphicsCard },
} satisfies Record<string, { label: string; check: Check }>;

export type HealthCheckId = keyof typeof CHECKS;
export const HEALTH_CHECK_IDS = Object.keys(CHECKS) as HealthCheckId[];

interface HealthCheckOptions {
  /** For self-checks: what runs in a check's place. */
  override?: Partial<Record<HealthCheckId, Check>>;
}

/** Never fails: a check that can't run says so in its own row. */
export async function runHealthCheck(id: HealthCheckId, options: HealthCheckOptions = {}): Promise<HealthCheckResult> {
  const { label, check } = CHECKS[id];
  try {
    return { id, label, ...(await (options.override?.[id] ?? check)()) };
  } catch (failure) {
    const sentence = `This check could not run: ${messageOf(failure)}`;
    return { id, label, status: 'failing', found: sentence, fix: { say: REPORT_A_PROBLEM } };
  }
}

export const runHealthChecks = (options?: HealthCheckOptions): Promise<HealthCheckResult[]> =>
  Promise.all(HEALTH_CHECK_IDS.map((id) => runHealthCheck(id, options)));
