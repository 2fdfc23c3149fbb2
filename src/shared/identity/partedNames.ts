import { groupBy } from '../common/groupBy';

/** A name that the author has called another subject than the other names of the same run. */
export interface Rejection {
  runId: string;
  losingRef: string;
}

export type PairTest = (name: string, otherName: string) => boolean;

/** Tells the pairs that one rejection names. A spelling that turned up later is parted from nobody. */
export function partedTest(rejections: readonly Rejection[]): PairTest {
  const runsOf = groupBy(rejections, ({ losingRef }) => losingRef);
  return (name, otherName) => {
    const runs = runsOf.get(otherName)?.map(({ runId }) => runId);
    return runs !== undefined && runsOf.get(name)?.some(({ runId }) => runs.includes(runId)) === true;
  };
}

/** Divides a group of related names into groups of which none holds two that were parted. */
export function divideParted(names: readonly string[], areParted: PairTest, areRelated: PairTest): string[][] {
  const namesAfter = (at: number): string[] => names.slice(at + 1);
  if (!names.some((one, at) => namesAfter(at).some((other) => areParted(one, other)))) return [[...names]];
  const partOf = new Map(names.map((name) => [name, [name]]));
  for (const [at, name] of names.entries()) {
    for (const otherName of namesAfter(at)) {
      const [part = [], joining = []] = [partOf.get(name), partOf.get(otherName)];
      if (part === joining || part.some((member) => joining.some((another) => areParted(member, another)))) continue;
      if (!areRelated(name, otherName)) continue;
      part.push(...joining);
      for (const member of joining) partOf.set(member, part);
    }
  }
  return [...new Set(partOf.values())].map((part) => part.sort());
}
