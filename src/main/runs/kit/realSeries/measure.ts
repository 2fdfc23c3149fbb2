import { join } from 'node:path';
import { getInstallation } from '../../../services/app/installation';
import { AUTHORS_SERIES } from './authorsSeries';
import { intactLine, isIntact, watchInstallation } from './liveFiles';
import { findLiveSeries, type LiveSeries } from './liveSeries';
import { fileTagOf, makeReportFolder, startTranscript, type Transcript, traceOf, writeJson } from './report';

export interface SeriesMeasure {
  /** The first words of the banner. */
  title: string;
  plan: string;
  /** The reports are called `<fileName>-<series>.json` and `.log`. */
  fileName: string;
  /** Slugs with commas between them, taken as written; the main series when there is none. */
  slugs: string | undefined;
  /** Stands for the series in the names of the reports; the slugs when absent. */
  tag?: string;
  /** Works on copies, and answers the series' entry of the report. */
  measure(series: LiveSeries, say: Transcript['say']): Promise<object>;
}

/** Measures series one by one between two hashings of the installation. It fails when it could measure none. */
export async function measureEachSeries({ title, plan, fileName, slugs, tag, measure }: SeriesMeasure): Promise<0 | 1> {
  const setting = slugs || AUTHORS_SERIES.main;
  const watch = await watchInstallation();
  const reportPath = join(makeReportFolder(plan), `${fileName}-${fileTagOf(tag ?? setting)}`);
  const { say, writeTo } = startTranscript();
  const live = `live ${getInstallation().userDataFolder} (copied, never opened)`;
  say(`${title} · ${plan} · ${new Date().toISOString()} · ${live} · ${watch.before.size} live files hashed`);

  const entries = new Map<string, object>();
  let hasThrown = false;
  for (const slug of setting.split(',')) {
    const series = findLiveSeries(slug);
    try {
      if (series) entries.set(slug, await measure(series, say));
      else say(`(no ${slug} on this machine)`);
    } catch (failure) {
      say(`${slug} THREW: ${traceOf(failure)}`);
      entries.set(slug, { threw: String(failure) });
      hasThrown = true;
    }
  }

  const files = await watch.compare();
  say(`\n${intactLine(files)}`);
  writeJson(`${reportPath}.json`, { ...Object.fromEntries(entries), liveIntact: isIntact(files) });
  writeTo(`${reportPath}.log`);
  return entries.size > 0 && !hasThrown && isIntact(files) ? 0 : 1;
}
