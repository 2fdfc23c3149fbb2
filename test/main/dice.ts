/** The same seed always falls the same way. */
export function dice(seed: number) {
  let state = seed * 7919;
  const below = (limit: number): number => {
    state = (state * 1664525 + 1013904223) % 2 ** 32;
    return Math.floor((state / 2 ** 32) * limit);
  };
  const pick = <One>(among: readonly One[]): One => among[below(among.length)] as One;
  return { below, pick, oneIn: (many: number): boolean => below(many) === 0 };
}
