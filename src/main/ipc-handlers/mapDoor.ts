import { messageOf } from '../../shared/common/unknownValues';
import { currentDatabasePath, hasSeries } from '../db/database';
import { finishRun, openRun, type RunOpening } from '../db/queries/ingestion/ingestionRuns';
import { resolveBookContext } from '../services/ingestion/bookIdentity';
import { finishTask, startTask } from '../services/tasks/taskRegistry';
import { pinWriteToEntry } from './frame';

async function buildAsRun<Summary>(opening: RunOpening, build: () => Summary | Promise<Summary>): Promise<Summary> {
  openRun(opening);
  try {
    const summary = await build();
    finishRun(opening.id, 'done');
    return summary;
  } catch (failure) {
    finishRun(opening.id, 'failed', messageOf(failure));
    throw failure;
  }
}

/** Brings outside shapes onto a map as a task, with a run row in the series that is in force now. */
export async function runMapDoor<Summary>(
  title: string,
  materialKind: string,
  build: () => Summary | Promise<Summary>,
  countOf: (summary: Summary) => number,
  hand = 'third_party',
): Promise<Summary> {
  const series = hasSeries() ? resolveBookContext().title : 'unknown';
  const { id, logPath } = startTask({ kind: 'map', series, title, cancellable: false }).task;
  try {
    const summary = await pinWriteToEntry(currentDatabasePath(), () =>
      buildAsRun({ id, kind: 'map', hand, materialKind, logPath }, build),
    );
    const count = countOf(summary);
    finishTask(id, 'done', undefined, { count, noun: count === 1 ? 'shape' : 'shapes' });
    return summary;
  } catch (failure) {
    finishTask(id, 'failed', messageOf(failure));
    throw failure;
  }
}
