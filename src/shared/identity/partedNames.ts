import { groupBy } from '../common/groupBy';

/** A name that the author has called another subject than the other names of the same run. */
export interface Rejection {
  runId: string;
  losingRef: string;
}

export type PairTest = (one: string, other: string) => boolean;

/** Tells the pairs that one rejection names. A spelling that turned up later is parted from nobody. */
export function partedTest(rejections: readonly Rejection[]): PairTest {
  const runsOf = groupBy(rejections, ({ losingRef }) => losingRef);
  return (one, other) => {
    const runs = runsOf.get(other)?.map(({ runId }) => runId);
    return runs !== undefined && runsOf.get(one)?.some(({ runId }) => runs.includes(runId)) === true;
  };
}

/** Divides a group of related names into groups of which none holds two that were parted. */
export function divideParted(names: readonly string[], areParted: PairTest, areRelated: PairTest): string[][] {
  const others = (at: number): string[] => names.slice(at + 1);
  if (!names.some((one, at) => others(at).some((other) => areParted(one, other)))) return [[...names]];
  const partOf = new Map(names.map((name) => [name, [name]]));
  for (const [at, one] of names.entries()) {
    for (const other of others(at)) {
      const [part = [], joining = []] = [partOf.get(one), partOf.get(other)];
      if (part === joining || part.some((name) => joining.some((another) => areParted(name, another)))) continue;
      if (!areRelated(one, other)) continue;
      part.push(...joining);
      for (const name of joining) partOf.set(name, part);
    }
  }
  return [...new Set(partOf.values())].map((part) => part.sort());
}
