import type { IngestionRun } from '../ingestionRun';
import { channel } from './channel';

export const INGESTION_CHANNELS = {
  /** Newest start first. */
  'ingestion:listRuns': channel<() => IngestionRun[]>()(),
};
