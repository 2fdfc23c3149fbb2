import { listRuns } from '../db/queries/ingestion/ingestionRuns';
import { handle } from './frame';

export function registerIngestionChannels(): void {
  handle('ingestion:listRuns', () => listRuns());
}
