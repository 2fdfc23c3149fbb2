import { letOthersWork } from '../../tasks/inSlices';

const SLICE_MS = 20;

/** Goes by the clock and not by a count, since one record may be a name and the next a whole novel. */
export async function mapInSlices<From, To>(
  things: Iterable<From>,
  change: (thing: From, index: number) => To,
): Promise<To[]> {
  const results: To[] = [];
  let sliceEnds = 0;
  for (const thing of things) {
    if (performance.now() > sliceEnds) {
      await letOthersWork();
      sliceEnds = performance.now() + SLICE_MS;
    }
    results.push(change(thing, results.length));
  }
  return results;
}
