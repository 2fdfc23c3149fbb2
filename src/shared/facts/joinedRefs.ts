/** Every way to read a joined reference as so many names: a name may hold the bar itself. */
export function readingsOf(ref: string, names: number): string[][] {
  if (names === 1) return [[ref]];
  return [...ref.matchAll(/\|/g)].flatMap(({ index }) =>
    readingsOf(ref.slice(index + 1), names - 1).map((rest) => [ref.slice(0, index), ...rest]),
  );
}
