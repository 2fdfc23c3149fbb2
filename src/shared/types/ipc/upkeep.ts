/*
 * Types the calls that measure and maintain storage and that report on and apply tuning. The
 * maintenance calls name their series by id, whereas the census and both tuning calls take no
 * arguments.
 */
import type {
  AppCensus,
  MaintenanceResult,
  PolicyDescription,
  RetentionResult,
  StorageObservation,
} from '../upkeep/storage';
import type { TuningReport } from '../upkeep/tuning';
import { channel } from './channel';

/**
 * `dryRun` is required, so each prune must say whether it is a rehearsal. `policy` is a plain
 * string: a misspelt one still compiles.
 */
export const UPKEEP_CHANNELS = {
  /** Also takes the open series' growth sample of the day. */
  'storage:census': channel<() => AppCensus>()(),
  'storage:policies': channel<() => PolicyDescription[]>()(),
  'storage:compact': channel<(seriesId: string) => MaintenanceResult>()(),
  'storage:checkpoint': channel<(seriesId: string) => MaintenanceResult>()(),
  'storage:reindex': channel<(seriesId: string) => MaintenanceResult>()(),
  'storage:removeStrays': channel<(seriesId: string, paths: string[]) => MaintenanceResult>()(),
  /** Only in the open series. */
  'storage:prune': channel<(seriesId: string, policy: string, dryRun: boolean) => RetentionResult>()(),
  'storage:observations': channel<() => StorageObservation[]>()(),
  'tuning:report': channel<() => TuningReport>()(),
  'tuning:apply': channel<() => TuningReport>()(),
};
