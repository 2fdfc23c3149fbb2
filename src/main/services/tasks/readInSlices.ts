import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import { currentDatabasePath, inLongTransaction, runInSeriesContext } from '../../db/database';
import { unchangedCheck } from '../../db/keptUntilWritten';
import type { TransactionJob } from '../../db/transaction';
import { finishInSlices, letOthersWork } from './inSlices';

/** Null when the series was written to or left meanwhile: an answer doesn't count then, and neither does a failure. */
async function finishUndisturbed<Result>(
  steps: Steps<Result>,
  isUnchanged: () => boolean,
): Promise<{ result: Result } | null> {
  try {
    const result = await finishInSlices(steps);
    return isUnchanged() ? { result } : null;
  } catch (failure) {
    if (isUnchanged()) throw failure;
    return null;
  }
}

/**
 * For steps that go on reading the series. The answer shows one moment all the same: when a write or a switch has come
 * between them, they are done again without a break.
 */
export async function readInSlices<Result>(makeSteps: () => Steps<Result>): Promise<Result> {
  const dbPath = currentDatabasePath();
  const undisturbed = await finishUndisturbed(makeSteps(), unchangedCheck());
  if (undisturbed) return undisturbed.result;
  const readAgain = () => finishAtOnce(makeSteps());
  return currentDatabasePath() === dbPath ? readAgain() : runInSeriesContext(dbPath, readAgain);
}

/** An author who types has her words kept every few seconds, and each time a plan begins anew. */
const TRIES = 3;

/**
 * For a write that takes long to work out: that is done in slices before its transaction, and done again when anything was
 * written meanwhile; the last time inside it, where nothing can come between. Whoever calls it stays with its series.
 */
export async function planThenWrite<Plan, Result>(
  plan: () => Steps<Plan>,
  write: (plan: Plan) => ReturnType<TransactionJob<Result>>,
): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    const isUnchanged = unchangedCheck();
    const planned = await finishUndisturbed(plan(), isUnchanged);
    // The last slice and the transaction would be one hold.
    await letOthersWork();
    if (tries < TRIES && !isUnchanged()) continue;
    const result = inLongTransaction<Result>((() =>
      write(planned && isUnchanged() ? planned.result : finishAtOnce(plan()))) as TransactionJob<Result>);
    await letOthersWork();
    return result;
  }
}
