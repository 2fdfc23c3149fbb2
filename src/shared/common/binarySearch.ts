/** How many of the numbers from 0 up to `count` pass a test that, once failed, is failed by all that follow. */
export function countLeading(count: number, passes: (index: number) => boolean): number {
  let low = 0;
  let high = count;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
