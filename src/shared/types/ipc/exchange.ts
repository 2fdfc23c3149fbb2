import type {
  BundleExportOutcome,
  BundleImportOutcome,
  BundleImportPreview,
  FollowedShelf,
  FollowShelfResult,
  HeldTexts,
  OpenedShelf,
  SavedCollection,
  SeriesReadFacts,
  ShelfFetchResult,
} from '../exchange/exchange';
import type { ReadableExportOutcome, ReadableImportOutcome, ReadableImportPreview } from '../exchange/readable';
import type { ShelfHistory } from '../ingestion/readHistory';
import { channel } from './channel';
import type { Cancelled } from './series';

/** None is a write that stays with its series: exports read a series by its path, and imports make a new one. */
export const EXCHANGE_CHANNELS = {
  'series:exportBundle': channel<(id: string, destFile?: string) => BundleExportOutcome | Cancelled>()(),
  'series:readOfSeries': channel<(id: string) => SeriesReadFacts>()(),
  'series:saveCollection': channel<(id: string, name: string, license: string) => SavedCollection | Cancelled>()(),
  'series:exportReadable': channel<(id: string, destFile?: string) => ReadableExportOutcome | Cancelled>()(),
  'series:importReadable': channel<(file: string, newName?: string) => ReadableImportOutcome>()(),
  'series:previewBundle': channel<(file?: string) => BundleImportPreview | ReadableImportPreview | Cancelled>()(),
  'series:importBundle': channel<(file: string, newName?: string) => BundleImportOutcome>()(),
  'series:alreadyHave': channel<(contentHashes: string[]) => HeldTexts>()(),

  'shelves:list': channel<() => FollowedShelf[]>()(),
  'shelves:follow': channel<(address: string) => FollowShelfResult>()(),
  'shelves:followFolder': channel<() => FollowShelfResult | Cancelled>()(),
  'shelves:unfollow': channel<(id: string) => void>()(),
  'shelves:open': channel<(id: string) => OpenedShelf>()(),
  'shelves:fetch': channel<(id: string, file: string) => ShelfFetchResult>()(),
  'shelves:readHistory': channel<(contentHash: string, chosenModels: string[]) => ShelfHistory>()(),
  'shelves:discard': channel<(file: string) => void>()(),
};
