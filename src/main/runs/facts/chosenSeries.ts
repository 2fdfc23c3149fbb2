import { existsSync } from 'node:fs';
import { type LiveSeries, listIn, listLiveSeries, liveSeriesRoot } from '../kit/realSeries';

/** Those of the named series that there are, or all when none is named. `verb` is what the run does with them. */
export function chooseSeries(
  names: string | undefined,
  verb: string,
): { ok: true; series: LiveSeries[] } | { ok: false; why: string } {
  if (!existsSync(liveSeriesRoot())) return { ok: false, why: `no series directory at ${liveSeriesRoot()}` };
  const requested = [...new Set(listIn(names))];
  const available = listLiveSeries();
  const named = requested.flatMap((name) => available.find(({ slug }) => slug === name) ?? []);
  const series = requested.length > 0 ? named : available;
  if (series.length > 0) return { ok: true, series };
  const slugs = available.map(({ slug }) => slug);
  return { ok: false, why: `nothing to ${verb}. requested=[${requested.join(',')}] available=[${slugs.join(',')}]` };
}
