import type { AiProvider } from '../../../shared/ai/constants';
import type { ListedModel } from '../../../shared/types/ai/ai';
import { readRows, type SeenModel, writeRows } from '../../db/queries/ai/modelsSeen';
import { setSetting } from '../../db/queries/app/settings';
import { createLogger } from '../app/logger';

/** Every model that the installation has seen. It learns only from lists that the author asked for. */

export const REPORT_LAST_OPENED_KEY = 'models_report_last_opened';

/** The rows that a provider's list changes: the models it names, and those it named before and leaves out now. */
function planListing(
  existing: readonly SeenModel[],
  provider: AiProvider,
  listed: readonly ListedModel[],
  at: string,
): SeenModel[] {
  const known = new Map(existing.filter((row) => row.provider === provider).map((row) => [row.modelId, row]));
  const named = new Map<string, SeenModel>();
  for (const { id, created, methods } of listed) {
    if (!id || named.has(id)) continue;
    const before = known.get(id);
    named.set(id, {
      provider,
      modelId: id,
      firstSeen: before?.firstSeen ?? at,
      lastListed: at,
      retiredSince: null,
      created: created ?? before?.created ?? null,
      methods: methods ?? before?.methods ?? null,
    });
  }
  const leftOut = [...known.values()].filter((row) => row.lastListed !== null && !named.has(row.modelId));
  return [...named.values(), ...leftOut.map((row) => ({ ...row, retiredSince: row.retiredSince ?? at }))];
}

/** Never fails: the author asked for the list, and gets it whether or not it can be remembered. */
export function recordListing(
  provider: AiProvider,
  listed: readonly ListedModel[] | undefined,
  at = new Date().toISOString(),
): void {
  if (!listed?.length) return;
  try {
    writeRows(planListing(readRows(), provider, listed, at));
  } catch (failure) {
    createLogger('Models').warn(`The list of ${provider} was not recorded`, failure);
  }
}

export const markModelReportSeen = (at = new Date().toISOString()): void => setSetting(REPORT_LAST_OPENED_KEY, at);
