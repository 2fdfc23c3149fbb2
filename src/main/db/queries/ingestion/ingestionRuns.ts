import { desc } from 'drizzle-orm';
import { decodeList } from '../../../../shared/common/storedValues';
import type { IngestionRun } from '../../../../shared/types/ingestionRun';
import { getDatabase, schema } from '../../database';

const { ingestionRuns } = schema;

const toRun = ({ createdAt, ...run }: typeof ingestionRuns.$inferSelect): IngestionRun => ({
  ...run,
  modelsUsed: decodeList(run.modelsUsed).filter((model) => typeof model === 'string'),
});

/** Every run, the one that started last first. */
export const listRuns = (): IngestionRun[] =>
  getDatabase().select().from(ingestionRuns).orderBy(desc(ingestionRuns.startedAt)).all().map(toRun);
