/** Calls `cleanUp` when `job` has settled, or when the program ends before that, which no `finally` would see. */
export async function withCleanUp<T>(cleanUp: () => void, job: () => Promise<T>): Promise<T> {
  process.once('exit', cleanUp);
  try {
    return await job();
  } finally {
    process.off('exit', cleanUp);
    cleanUp();
  }
}
