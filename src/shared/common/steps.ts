/** A long computation that yields wherever it may be interrupted, so that it can run at once or in slices. */
export type Steps<Result> = Generator<void, Result>;

export function finishAtOnce<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}
