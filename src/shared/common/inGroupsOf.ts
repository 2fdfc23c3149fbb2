/** Things in consecutive groups of a size; the last may be smaller. */
export const inGroupsOf = <Thing>(things: readonly Thing[], size: number): Thing[][] =>
  Array.from({ length: Math.ceil(things.length / size) }, (_, group) => things.slice(group * size, (group + 1) * size));
