/** Runs `job` with a `fetch` that only fails. `requests` holds the addresses that were tried. */
export async function refuseNetwork<T>(runName: string, job: (requests: string[]) => T | Promise<T>): Promise<T> {
  const real = globalThis.fetch;
  const requests: string[] = [];
  globalThis.fetch = async (target) => {
    const address = target instanceof Request ? target.url : String(target);
    requests.push(address);
    throw new Error(`${runName} made a network request — ${address}`);
  };
  try {
    return await job(requests);
  } finally {
    globalThis.fetch = real;
  }
}
