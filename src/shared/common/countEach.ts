/** How often each of the keys is among the values, 0 included. */
export const countEach = <Key extends string>(keys: readonly Key[], values: readonly string[]): Record<Key, number> =>
  Object.fromEntries(keys.map((key) => [key, values.filter((value) => value === key).length])) as Record<Key, number>;
