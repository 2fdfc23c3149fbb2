/*
 * Works through the series in a registry, measures the briefs of their books on copies, and then
 * checks the measuring itself. One `Measured` object collects the results of all series and feeds
 * both the printed summary and the checks. The watch on the databases has to span the whole loop,
 * since its comparison is what shows that they were left unchanged.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { listSeries } from '../../../db/queries/series/series';
import { getInstallation } from '../../../services/app/installation';
import type { Closing } from '../../kit/closings';
import {
  intactLine,
  isIntact,
  printLines,
  watchDatabases,
  withCopyOfRegistry,
  withCopyOfSeries,
} from '../../kit/realSeries';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { resolveTree } from '../writingRun/site';
import { type Measured, measureBooks } from './books';
import { MEASURED_LOCAL_WINDOW } from './floors';
import { summaryLines } from './summary';

/**
 * The closing line lists failed checks by number alone: the part of the label before its first
 * full stop, so '3. no brief is empty' becomes '3'.
 */
const CLOSING: Partial<Closing> = {
  passed: ({ name, count }) => `\n${name}_OK ${count}`,
  failed: ({ name, failed, count, labels }) =>
    `\n${name} — ${failed} of ${count} FAILED: ${labels.map((label) => label.split('.')[0]).join(' · ')}`,
};

async function measureTree({ ok }: Recorder): Promise<void> {
  const { registryPath, foreign } = resolveTree(getInstallation().userDataFolder);
  console.log(`  registry: ${registryPath}${foreign ? '  (KELMO_WRITING_LANE_TREE override)' : ''}`);
  const allSeries = await withCopyOfRegistry(registryPath, listSeries);
  // The paths to watch come out of the registry, so that is read first. The watch then starts
  // before the first series is copied and is compared after the last.
  const watch = await watchDatabases([registryPath, ...allSeries.map(({ dbPath }) => dbPath)]);
  const measured: Measured = { booksSeen: 0, sectionWords: [], books: [], withoutBooks: [] };
  const unread: string[] = [];
  for (const { name, dbPath } of allSeries) {
    try {
      await withCopyOfSeries(dbPath, () => measureBooks(name, measured));
    } catch (failure) {
      // Noted, and the loop goes on, so one unreadable series doesn't hide the figures of the
      // others. Check 2 fails for it in the end.
      unread.push(`${name}: ${messageOf(failure)}`);
    }
  }
  printLines(summaryLines(measured));

  const briefs = [...measured.books.flatMap((book) => book.briefs), ...measured.withoutBooks.map(({ brief }) => brief)];
  const empty = briefs.filter(({ characters }) => characters === 0);
  // Sets the service's floor against the one worked out separately. For a brief of 9200 characters
  // the latter takes 9200 + 600 + 200 = 10000, then 10000 / 4 × 1.25 = 3125 tokens, plus the
  // unit's output.
  const disputed = briefs.flatMap(({ floors }) => floors).filter(({ floor, byHand }) => floor !== byHand);
  const files = await watch.compare();
  ok('1. there was a brief to measure', briefs.length > 0, `${allSeries.length} series in that registry`);
  ok('2. every series could be read', unread.length === 0, unread.join(' | '));
  ok('3. no brief is empty', empty.length === 0, `${empty.length} are`);
  ok('4. every floor is what the rule gives by hand', disputed.length === 0, disputed);
  ok('5. the series are as they were', isIntact(files), intactLine(files));
}

/** Whether the briefs of the author's books fit a local model. That one doesn't is a finding, and no failure. */
export const runWritingLaneSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'WRITING_LANE',
      banner: `WRITING LANE — which briefs fit a window of ${MEASURED_LOCAL_WINDOW} tokens (measured on copies)`,
      closing: CLOSING,
    },
    measureTree,
  );
