import type { Quantity } from '../../shared/types/app/task';
import { currentDatabasePath, hasSeries } from '../db/database';
import { finishRun, openRun, type RunOpening } from '../db/queries/ingestion/ingestionRuns';
import { failureMessage } from '../services/app/failureMessage';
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
    finishRun(opening.id, 'failed', failureMessage(failure));
    throw failure;
  }
}

export const inShapes = (count: number): Quantity => ({ count, noun: count === 1 ? 'shape' : 'shapes' });

/**
 * Brings outside shapes onto a map as a task, with a run row in the series that is in force now. `build` can name what they
 * are the shapes of.
 */
export async function runMapDoor<Summary>(
  title: string,
  materialKind: string,
  build: (name: (subject: string | undefined) => void) => Summary | Promise<Summary>,
  outcomeOf: (summary: Summary) => Quantity,
  hand = 'third_party',
): Promise<Summary> {
  const series = hasSeries() ? resolveBookContext().title : 'unknown';
  const { task, report } = startTask({ kind: 'map', series, title, cancellable: false });
  const { id, logPath } = task;
  try {
    const summary = await pinWriteToEntry(currentDatabasePath(), () =>
      buildAsRun({ id, kind: 'map', hand, materialKind, logPath }, () =>
        build((subject) => report('starting', '', { subject })),
      ),
    );
    finishTask(id, 'done', undefined, outcomeOf(summary));
    return summary;
  } catch (failure) {
    finishTask(id, 'failed', failureMessage(failure));
    throw failure;
  }
}
