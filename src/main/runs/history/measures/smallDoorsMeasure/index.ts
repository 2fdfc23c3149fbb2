import { savedRowOf } from '../../../../db/queries/history/savedForms';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import {
  listCharacterPersonas,
  listCharacterVariants,
  listPersonaRulings,
} from '../../../../services/records/characters/characterVariants';
import {
  measureEachSeries,
  startClock,
  type Transcript,
  withCopyOfSeries,
  withFilledGraph,
} from '../../../kit/realSeries';
import { listNames } from '../recordTables';
import { reportCounts, reportListedOrphans, reportOrphans } from './census';
import { startDoorLog } from './doorLog';
import { driveDoors } from './doors';

function timeSavedForms(say: Transcript['say']) {
  const names = listNames('character');
  const readPlain = (name: string) => savedRowOf('character', name);
  const readLinked = (name: string) =>
    readPlain(name) && [listCharacterVariants(name), listCharacterPersonas(name), listPersonaRulings()];
  function timeOf(read: (name: string) => unknown): number {
    const elapsed = startClock();
    for (const name of names) read(name);
    return elapsed();
  }
  const [plain, linked]: [number[], number[]] = [[], []];
  while (plain.length < 3) {
    plain.push(timeOf(readPlain));
    linked.push(timeOf(readLinked));
  }
  say(
    `\n── savedRowOf for all ${names.length} characters, 3 runs: ${plain.join(' / ')} ms · with reality links + personas + rulings: ${linked.join(' / ')} ms`,
  );
  return { characters: names.length, plain, linked };
}

async function measureSeries(graph: GraphClient, say: Transcript['say']): Promise<object> {
  const counts = reportCounts(say);
  const orphansAsIs = reportOrphans(say, 'orphaned facts (subject gone), as the copy stands');
  const log = startDoorLog(say);
  await driveDoors(log, graph);
  return {
    counts,
    orphansAsIs,
    doors: log.doors,
    orphansAfter: reportOrphans(say, 'orphaned facts after the doors'),
    ratificationShowsOrphans: reportListedOrphans(say),
    savedRowOfMs: timeSavedForms(say),
  };
}

/** What each small write of the screens leaves in History and among the facts, tried on copies. */
export const runSmallDoorsMeasure = (): Promise<0 | 1> =>
  measureEachSeries({
    title: 'SMALL DOORS',
    plan: '94-04',
    fileName: 'small-doors',
    slugs: process.env.KELMO_SMALL_DOORS_MEASURE_SERIES,
    measure({ slug, dbPath }, say) {
      say(`\n═══ ${slug} (a copy) ═══`);
      return withCopyOfSeries(dbPath, () => withFilledGraph((graph) => measureSeries(graph, say)));
    },
  });
