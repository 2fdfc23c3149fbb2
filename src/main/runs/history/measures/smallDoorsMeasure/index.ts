import { savedRowOf } from '../../../../db/queries/history/savedForms';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import {
  listCharacterPersonas,
  listCharacterVariants,
  listPersonaRulings,
} from '../../../../services/records/characters/characterVariants';
import { rebuildGraphReplacingAll } from '../../../../services/series/GraphRebuilder';
import { withGraph } from '../../../kit/graph';
import { measureEachSeries, type Transcript, withCopyOfSeries } from '../../../kit/realSeries';
import { listNames, millisecondsOf } from '../recordTables';
import { reportCounts, reportListedOrphans, reportOrphans } from './census';
import { startDoorLog } from './doorLog';
import { driveDoors } from './doors';

function timeSavedForms(say: Transcript['say']) {
  const names = listNames('character');
  const readPlain = (name: string) => savedRowOf('character', name);
  const readLinked = (name: string) =>
    readPlain(name) && [listCharacterVariants(name), listCharacterPersonas(name), listPersonaRulings()];
  const [plain, linked]: [number[], number[]] = [[], []];
  while (plain.length < 3) {
    plain.push(millisecondsOf(() => names.map(readPlain)));
    linked.push(millisecondsOf(() => names.map(readLinked)));
  }
  say(
    `\n── savedRowOf for all ${names.length} characters, 3 runs: ${plain.join(' / ')} ms · with reality links + personas + rulings: ${linked.join(' / ')} ms`,
  );
  return { characters: names.length, plain, linked };
}

async function measureSeries(graph: GraphClient, say: Transcript['say']): Promise<object> {
  await rebuildGraphReplacingAll(graph);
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
      return withCopyOfSeries(dbPath, () => withGraph((graph) => measureSeries(graph, say)));
    },
  });
