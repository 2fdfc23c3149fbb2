/** The things counted, or weighed, under their keys, in the order in which the keys first come. */
export function totalsBy<Thing>(
  things: readonly Thing[],
  keyOf: (thing: Thing) => string,
  weightOf: (thing: Thing) => number = () => 1,
): Record<string, number> {
  const totals = new Map<string, number>();
  for (const thing of things) totals.set(keyOf(thing), (totals.get(keyOf(thing)) ?? 0) + weightOf(thing));
  return Object.fromEntries(totals);
}
