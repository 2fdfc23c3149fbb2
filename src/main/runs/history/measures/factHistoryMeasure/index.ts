import { join } from 'node:path';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import {
  type LiveSeries,
  measureEachSeries,
  type Transcript,
  withCopyAt,
  withFilledGraph,
  withWorkFolder,
} from '../../../kit/realSeries';
import { countOrphans, countToolsOnly, countWhatIsThere } from './counts';
import { reportDoor } from './door';
import { doorsInTurn } from './doors';
import { measureEntryCost, measureIdenticalRewrite } from './rewrite';
import { measureTravel } from './travel';

/** All that the History of facts has to record in a real series: how much there is, and which doors write it. */

const measureSeries = ({ slug, dbPath }: LiveSeries, say: Transcript['say']): Promise<object> =>
  withWorkFolder('fact-history-measure-', async (folder) => {
    say(`\n═══ ${slug} (a copy) ═══`);
    const copyPath = join(folder, slug, 'taleweft.db');
    const asStored = await withCopyAt(dbPath, copyPath, () => ({
      counts: countWhatIsThere(say),
      identicalRewrite: measureIdenticalRewrite(say),
    }));

    async function tryDoors(graph: GraphClient) {
      const entryCost = measureEntryCost(say);
      const sites = [];
      for (const door of doorsInTurn(graph, say)) sites.push(await reportDoor(door, say));
      const [toolsOnly, orphans] = [countToolsOnly(say), countOrphans(say)];
      return { entryCost, toolsOnly, sites, orphans, travel: await measureTravel(slug, folder, say) };
    }
    // The rewrite may have changed the first copy, and the doors are to meet the series as the author has it.
    return { ...asStored, ...(await withCopyAt(dbPath, copyPath, () => withFilledGraph(tryDoors))) };
  });

export const runFactHistoryMeasure = (): Promise<0 | 1> =>
  measureEachSeries({
    title: 'FACT HISTORY',
    plan: '94-05',
    fileName: 'fact-history',
    slugs: process.env.KELMO_FACT_HISTORY_MEASURE_SERIES,
    measure: measureSeries,
  });
