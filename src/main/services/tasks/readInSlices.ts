import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { unchangedCheck } from '../../db/keptUntilWritten';
import { finishInSlices } from './inSlices';

/**
 * For steps that go on reading the series. The answer shows one moment all the same: when a write or a switch has come
 * between them, they are done again without a break.
 */
export async function readInSlices<Result>(read: () => Steps<Result>): Promise<Result> {
  const [dbPath, isUnchanged] = [currentDatabasePath(), unchangedCheck()];
  const result = await finishInSlices(read());
  if (isUnchanged()) return result;
  const readAgain = () => finishAtOnce(read());
  return currentDatabasePath() === dbPath ? readAgain() : runInSeriesContext(dbPath, readAgain);
}
