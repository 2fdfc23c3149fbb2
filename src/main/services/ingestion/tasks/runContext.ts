import type { RunAsks } from '../../../../shared/types/ai/ai';
import { hasSeries } from '../../../db/database';
import type { GraphClient } from '../../graph/GraphClient';

/** What a run that the author starts in the window is given. */
export interface RunContext {
  asks: RunAsks;
  graph: GraphClient;
  /** Keeps a job with the series that she was looking at, whichever she opens meanwhile. */
  pinned<T>(job: () => T | Promise<T>): Promise<T>;
}

export function requireOpenSeries(
  activity: 'importing' | 'ingesting' | 'consolidating' | 'inferring' | 'detecting chapters',
): void {
  if (!hasSeries()) throw new Error(`No series open — create or open a series before ${activity}.`);
}
