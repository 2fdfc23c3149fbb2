import { existsSync } from 'node:fs';
import { isAiProvider, PASTED_READ_PROVIDER, providerNeedsApiKey } from '../../../shared/ai/constants';
import { normModel } from '../../../shared/ai/modelNames';
import { byCodeUnits } from '../../../shared/common/collator';
import { groupBy } from '../../../shared/common/groupBy';
import { messageOf } from '../../../shared/common/unknownValues';
import { shelfLicenseLabel } from '../../../shared/exchange/exchangeWords';
import type { ShelfRead } from '../../../shared/types/exchange/exchange';
import type {
  CrossSeriesRead,
  ReadHistory,
  ReadHistoryLine,
  ReadRoute,
  ShelfHistory,
  ShelfHistoryLine,
  UnreadSeries,
} from '../../../shared/types/ingestion/readHistory';
import { listFollowedShelves } from '../../db/queries/exchange/followedShelves';
import { listRecordedReads, type RecordedRead } from '../../db/queries/ingestion/recordedReads';
import { getActiveSeries, listSeries } from '../../db/queries/series/series';
import { readShelf, type ShelfPlace } from '../exchange/shelves/readShelf';

/** Which models have read a text before. It is told, never enforced: nothing here writes, and nothing here throws. */

export interface SeriesToSearch {
  name: string;
  dbPath: string;
  /** The open one. */
  current?: boolean;
}

/** One model's part in one run. */
type ModelRead = Omit<RecordedRead, 'models'> & { model: string; series: SeriesToSearch };

interface GatheredReads {
  reads: ModelRead[];
  unread: UnreadSeries[];
}

export function routeOf(provider: string): ReadRoute | null {
  if (provider === PASTED_READ_PROVIDER) return 'pasted';
  if (!isAiProvider(provider)) return null;
  return providerNeedsApiKey(provider) ? 'key' : 'local';
}

/** Looks into the files of several series for readings, of one text or of all. A series that can't be read is named in `unread`. */
function gatherReads(seriesList: readonly SeriesToSearch[], contentHash?: string): GatheredReads {
  const gathered: GatheredReads = { reads: [], unread: [] };
  for (const series of seriesList.filter(({ dbPath }) => existsSync(dbPath))) {
    try {
      for (const { models, ...run } of listRecordedReads(series.dbPath, contentHash)) {
        gathered.reads.push(...models.map((model) => ({ ...run, model, series })));
      }
    } catch (failure) {
      gathered.unread.push({ series: series.name, reason: messageOf(failure) });
    }
  }
  return gathered;
}

/** The same in all series on this computer. */
function gatherReadsOfApp(contentHash?: string): GatheredReads {
  try {
    const active = getActiveSeries();
    const series = listSeries().map(({ id, name, dbPath }) => ({ name, dbPath, current: id === active }));
    return gatherReads(series, contentHash);
  } catch (failure) {
    return { reads: [], unread: [{ series: 'every series', reason: messageOf(failure) }] };
  }
}

const startsInOrder = (reads: readonly ModelRead[]): string[] =>
  reads
    .map(({ startedAt }) => startedAt)
    .filter(Boolean)
    .sort(byCodeUnits);

/** Sums up the readings of a text by one model in one series. */
function lineOf(alike: readonly ModelRead[]): ReadHistoryLine[] {
  const [first] = alike;
  const route = first && routeOf(first.provider);
  if (!route) return [];
  const counts = alike.flatMap(({ passages }) => passages ?? []);
  const { series, model } = first;
  return [
    {
      series: series.name,
      thisSeries: series.current === true,
      route,
      model,
      reads: alike.length,
      lastAt: startsInOrder(alike).at(-1) ?? '',
      passages: counts.length > 0 ? Math.max(...counts) : null,
    },
  ];
}

const isAmong = (chosen: readonly string[], model: string): boolean =>
  chosen.some((name) => normModel(name) === normModel(model));

/** The history of one text, this series first. `repeats` has the lines of the models that are about to read it. */
function historyOf(contentHash: string, { reads, unread }: GatheredReads, models: readonly string[]): ReadHistory {
  const chosen = models.filter((model) => model.trim() !== '');
  const groups = groupBy(reads, ({ series, provider, model }) => [series.dbPath, routeOf(provider), model].join('\0'));
  const lines = [...groups.values()]
    .flatMap(lineOf)
    .sort((one, other) => Number(other.thisSeries) - Number(one.thisSeries) || byCodeUnits(other.lastAt, one.lastAt));
  const repeats = lines.filter(({ model }) => isAmong(chosen, model));
  return { lines, repeats, unread, contentHash, chosen, shelvesFollowed: 0 };
}

export const readHistoryFor = (
  contentHash: string,
  series: readonly SeriesToSearch[],
  chosen: readonly string[],
): ReadHistory => historyOf(contentHash, gatherReads(series, contentHash), chosen);

function shelvesFollowedCount(): number {
  try {
    return listFollowedShelves().length;
  } catch {
    return 0;
  }
}

export const readHistoryForApp = (contentHash: string, chosen: readonly string[]): ReadHistory => ({
  ...historyOf(contentHash, gatherReadsOfApp(contentHash), chosen),
  shelvesFollowed: shelvesFollowedCount(),
});

/** For many texts: opens every series once, and answers the history of any hash from that. */
export function loadReadHistories(): (contentHash: string) => ReadHistory {
  const { reads, unread } = gatherReadsOfApp();
  const readsByHash = groupBy(reads, ({ contentHash }) => contentHash);
  const shelvesFollowed = shelvesFollowedCount();
  return (contentHash) => ({
    ...historyOf(contentHash, { reads: readsByHash.get(contentHash) ?? [], unread }, []),
    shelvesFollowed,
  });
}

/** Sums up the readings of a text by one model in all series. */
function crossSeriesReadOf(alike: readonly ModelRead[]): CrossSeriesRead[] {
  const [first] = alike;
  // A pasted answer came from a model that the author's own app chose.
  if (!first || !isAiProvider(first.provider)) return [];
  const { contentHash, title, provider, model } = first;
  const series = [...new Set(alike.map((read) => read.series.name))];
  const starts = startsInOrder(alike);
  const times = { firstReadAt: starts[0] ?? '', lastReadAt: starts.at(-1) ?? '' };
  return [{ contentHash, title: title || 'Untitled', series, provider, model, ...times }];
}

/** Which model has read which text, whatever the series. */
export function readsAcrossSeries(series: readonly SeriesToSearch[]): {
  reads: CrossSeriesRead[];
  unread: UnreadSeries[];
} {
  const { reads, unread } = gatherReads(series);
  const groups = groupBy(reads, ({ contentHash, provider, model }) => [contentHash, provider, model].join('\0'));
  return { reads: [...groups.values()].flatMap(crossSeriesReadOf), unread };
}

/** The collections of a shelf in which somebody shares a reading of this text. */
function collectionsHolding(contentHash: string, shelf: string, index: ShelfRead): ShelfHistoryLine[] {
  if (!index.ok) throw new Error(index.sentence);
  return index.entries
    .filter(({ texts }) => texts.some((text) => text.contentHash.toLowerCase() === contentHash.toLowerCase()))
    .map(({ name, models, licenseListed }) => ({
      shelf,
      collection: name,
      models,
      license: shelfLicenseLabel(licenseListed),
    }));
}

/** Looks on shelves for readings of a text that others share. A shelf that can't be read is named in `unread`. */
export async function shelfHistoryFor(
  contentHash: string,
  shelves: readonly ShelfPlace[],
  chosen: readonly string[],
  readIndex: (shelf: ShelfPlace) => Promise<ShelfRead>,
): Promise<ShelfHistory> {
  const lines: ShelfHistory['lines'] = [];
  const unread: ShelfHistory['unread'] = [];
  for (const shelf of shelves) {
    try {
      lines.push(...collectionsHolding(contentHash, shelf.address, await readIndex(shelf)));
    } catch (failure) {
      unread.push({ shelf: shelf.address, reason: messageOf(failure) });
    }
  }
  const repeats = lines.filter(({ models }) => models.some((model) => isAmong(chosen, model)));
  return { lines, repeats, unread, checked: shelves.length };
}

/** May reach the network: only at the author's request. */
export const shelfHistoryForApp = (contentHash: string, chosen: readonly string[]): Promise<ShelfHistory> =>
  shelfHistoryFor(contentHash, listFollowedShelves(), chosen, readShelf);
