const underWay = new Set<string>();

/** Null while the same work is under way: a second run beside the first would pay for all of it again. */
export function oneAtATime<Result>(key: string, work: () => Promise<Result>): Promise<Result> | null {
  if (underWay.has(key)) return null;
  underWay.add(key);
  return work().finally(() => underWay.delete(key));
}
