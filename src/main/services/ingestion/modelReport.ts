import { AI_PROVIDER_LABELS, AI_PROVIDERS, type AiProvider } from '../../../shared/ai/constants';
import { byCodeUnits } from '../../../shared/common/collator';
import { countEach } from '../../../shared/common/countEach';
import type { ListedModel } from '../../../shared/types/ai/ai';
import {
  MODEL_STATUSES,
  type ModelReport,
  type ModelReportGroup,
  type ModelReportRow,
  type ModelStatus,
} from '../../../shared/types/ai/modelReport';
import type { CrossSeriesRead, ModelNews, ReadRoute, UnreadSeries } from '../../../shared/types/ingestion/readHistory';
import { readRows, type SeenModel, writeRows } from '../../db/queries/ai/modelsSeen';
import { getSetting } from '../../db/queries/app/settings';
import { listSeries } from '../../db/queries/series/series';
import { newerInFamily } from '../ai/modelLinks/families';
import { REPORT_LAST_OPENED_KEY } from '../ai/modelRoster';
import { readsAcrossSeries, routeOf } from './readHistory';

/** The roster of models beside the books that they read. It starts nothing and changes no choice of model. */

const OLLAMA_REPORT_NOTE =
  'Ollama lists only the models on this computer, so Taleweft cannot say whether a newer one exists. A model that leaves this list was removed from this computer, not retired.';

const RETIRED_ENDINGS: Record<AiProvider, string> = {
  anthropic: 'which Anthropic has retired',
  google: 'which Google has retired',
  ollama: 'which is no longer on this computer',
};

function statusOf({ retiredSince, lastListed, firstSeen }: SeenModel, since: string | null): ModelStatus {
  if (retiredSince) return 'retired';
  if (lastListed === null) return 'not-checked';
  return since && firstSeen > since ? 'new' : 'listed';
}

const isListed = (row: SeenModel): boolean => statusOf(row, null) === 'listed';
const isReadBy = (row: SeenModel, reading: CrossSeriesRead): boolean =>
  row.provider === reading.provider && row.modelId === reading.model;

/** The models that read a book and that the roster doesn't know yet. */
function rowsFromReads(existing: readonly SeenModel[], reads: readonly CrossSeriesRead[]): SeenModel[] {
  const newRows: SeenModel[] = [];
  for (const reading of reads.filter((one) => !existing.some((row) => isReadBy(row, one)))) {
    const firstSeen = reading.firstReadAt || reading.lastReadAt;
    const newRow = newRows.find((row) => isReadBy(row, reading));
    if (!newRow) {
      const neverListed = { lastListed: null, retiredSince: null, created: null, methods: null };
      newRows.push({ provider: reading.provider, modelId: reading.model, firstSeen, ...neverListed });
    } else if (firstSeen && (!newRow.firstSeen || firstSeen < newRow.firstSeen)) newRow.firstSeen = firstSeen;
  }
  return newRows;
}

/** A newer model of the same family, where the provider lists both. */
function newerThan(row: SeenModel, rows: readonly SeenModel[]): string | null {
  if (!isListed(row)) return null;
  const listing = rows
    .filter((other) => other.provider === row.provider && isListed(other))
    .map(
      ({ modelId, created, methods }): ListedModel => ({
        id: modelId,
        ...(created && { created }),
        ...(methods && { methods }),
      }),
    );
  return newerInFamily(row.provider, row.modelId, listing);
}

function bookSentence(provider: AiProvider, reading: CrossSeriesRead, row: SeenModel, newer: string | null): string {
  const opening = `${reading.title} was read by ${reading.model}`;
  if (row.retiredSince) return `${opening}, ${RETIRED_ENDINGS[provider]}`;
  return newer ? `${opening}; newer: ${newer}` : opening;
}

/** A model with the books that it has read, and for each whether there is a newer one. */
function reportRow(
  row: SeenModel,
  rows: readonly SeenModel[],
  reads: readonly CrossSeriesRead[],
  since: string | null,
): ModelReportRow {
  const { provider, modelId: model, firstSeen, lastListed, retiredSince } = row;
  const books = reads
    .filter((reading) => isReadBy(row, reading))
    .sort((one, other) => byCodeUnits(other.lastReadAt, one.lastReadAt))
    .map((reading) => {
      const { title, series, lastReadAt } = reading;
      const newer = newerThan(row, rows);
      return { title, series, lastReadAt, newer, sentence: bookSentence(provider, reading, row, newer) };
    });
  return { provider, model, firstSeen, lastListed, retiredSince, status: statusOf(row, since), books };
}

/** The models of one provider, and when it was last asked for its list. */
function reportGroup(provider: AiProvider, rows: ModelReportRow[]): ModelReportGroup {
  const listings = rows.flatMap(({ lastListed }) => lastListed ?? []).sort(byCodeUnits);
  return {
    provider,
    label: AI_PROVIDER_LABELS[provider],
    checkedAt: listings.at(-1) ?? null,
    counts: countEach(
      MODEL_STATUSES,
      rows.map(({ status }) => status),
    ),
    note: routeOf(provider) === 'local' ? OLLAMA_REPORT_NOTE : null,
    rows,
  };
}

/** The report that the author sees: the models of each provider, the newest first. */
export function buildModelReport(
  rows: readonly SeenModel[],
  reads: readonly CrossSeriesRead[],
  since: string | null,
  unread: UnreadSeries[] = [],
  builtAt = new Date().toISOString(),
): ModelReport {
  const reported = rows
    .map((row) => reportRow(row, rows, reads, since))
    .sort((one, other) => byCodeUnits(other.firstSeen, one.firstSeen) || byCodeUnits(one.model, other.model));
  const groups = AI_PROVIDERS.map((provider) =>
    reportGroup(
      provider,
      reported.filter((row) => row.provider === provider),
    ),
  );
  return { since, builtAt, groups, unread };
}

/** The report for the books on this computer. Without `since`, new is what came after the author's last look; with null, nothing is. */
export function modelReportForApp(since: string | null = getSetting(REPORT_LAST_OPENED_KEY)): ModelReport {
  const builtAt = new Date().toISOString();
  const { reads, unread } = readsAcrossSeries(listSeries());
  const newRows = rowsFromReads(readRows(), reads);
  if (newRows.length > 0) writeRows(newRows);
  return buildModelReport(readRows(), reads, since, unread, builtAt);
}

/** Whether a model that has read a text was retired, or has a newer one. */
function newsFor(
  rows: readonly SeenModel[],
  route: ReadRoute,
  model: string,
): Pick<ModelNews, 'newer' | 'retiredSince'> {
  const row = rows.find(({ provider, modelId }) => routeOf(provider) === route && modelId === model);
  return { newer: row ? newerThan(row, rows) : null, retiredSince: row?.retiredSince ?? null };
}

/** News is an extra: where the roster can't be read, there is none. */
function readRowsOrNone(): SeenModel[] {
  try {
    return readRows();
  } catch {
    return [];
  }
}

export function modelNewsForApp(lines: readonly Pick<ModelNews, 'route' | 'model'>[]): ModelNews[] {
  const rows = lines.length > 0 ? readRowsOrNone() : [];
  return lines.map(({ route, model }) => ({ model, route, ...newsFor(rows, route, model) }));
}
