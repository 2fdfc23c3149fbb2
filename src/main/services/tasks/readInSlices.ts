import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import { currentDatabasePath, inTransaction, runInSeriesContext } from '../../db/database';
import { unchangedCheck } from '../../db/keptUntilWritten';
import type { TransactionJob } from '../../db/transaction';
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

/**
 * For a write that takes long to work out: that is done in slices before its transaction, and done again inside it when
 * anything was written meanwhile. Whoever calls it stays with its series.
 */
export async function planThenWrite<Plan, Result>(
  plan: () => Steps<Plan>,
  write: (plan: Plan) => ReturnType<TransactionJob<Result>>,
): Promise<Result> {
  const isUnchanged = unchangedCheck();
  const planned = await finishInSlices(plan());
  return inTransaction<Result>((() => write(isUnchanged() ? planned : finishAtOnce(plan()))) as TransactionJob<Result>);
}
