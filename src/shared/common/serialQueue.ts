/** Runs the jobs it is given one after another, in their order; one that fails stops none of the others. */
export function createSerialQueue(): <T>(job: () => T | Promise<T>) => Promise<T> {
  let lastTurn: Promise<unknown> = Promise.resolve();
  return (job) => {
    const turn = lastTurn.then(job);
    lastTurn = turn.catch(() => {});
    return turn;
  };
}
