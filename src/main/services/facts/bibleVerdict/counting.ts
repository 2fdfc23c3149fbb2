export const distinct = <Value>(values: Iterable<Value>): Value[] => [...new Set(values)];

/** Zero where there is nothing to divide by. */
export const ratio = (part: number, whole: number): number => (whole === 0 ? 0 : part / whole);

/** Every earlier one with every later one: (1, 2), (1, 3) … (2, 3) … */
export const everyPair = <Thing>(things: readonly Thing[]): [Thing, Thing][] =>
  things.flatMap((earlier, at) => things.slice(at + 1).map((later): [Thing, Thing] => [earlier, later]));
