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
  list: readonly ListedModel[],
  at: string,
): SeenModel[] {
  const rowsById = new Map(existing.filter((row) => row.provider === provider).map((row) => [row.modelId, row]));
  const listedRows = new Map<string, SeenModel>();
  for (const { id, created, methods } of list) {
    if (!id || listedRows.has(id)) continue;
    const rowBefore = rowsById.get(id);
    listedRows.set(id, {
      provider,
      modelId: id,
      firstSeen: rowBefore?.firstSeen ?? at,
      lastListed: at,
      retiredSince: null,
      created: created ?? rowBefore?.created ?? null,
      methods: methods ?? rowBefore?.methods ?? null,
    });
  }
  const leftOut = [...rowsById.values()].filter((row) => row.lastListed !== null && !listedRows.has(row.modelId));
  return [...listedRows.values(), ...leftOut.map((row) => ({ ...row, retiredSince: row.retiredSince ?? at }))];
}

/** Never fails: the author asked for the list, and gets it whether or not it can be remembered. */
export function recordListing(
  provider: AiProvider,
  list: readonly ListedModel[] | undefined,
  at = new Date().toISOString(),
): void {
  if (!list?.length) return;
  try {
    writeRows(planListing(readRows(), provider, list, at));
  } catch (failure) {
    createLogger('Models').warn(`The list of ${provider} was not recorded`, failure);
  }
}

export const markModelReportSeen = (at = new Date().toISOString()): void => setSetting(REPORT_LAST_OPENED_KEY, at);
