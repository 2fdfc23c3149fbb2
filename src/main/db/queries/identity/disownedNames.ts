import { subjectQueueId } from '../../../../shared/facts/subjectQueueId';
import { getRawDatabase, hasSeries } from '../../database';

interface Disowned {
  kind: string;
  name: string;
  runId: string;
}

/** The identity runs that disowned a name, the newest for each; the way to find one is by `subjectQueueId`. */
export function disownedRuns(): Map<string, string> {
  if (!hasSeries()) return new Map();
  try {
    const decisions = getRawDatabase()
      .prepare(
        `SELECT subject_kind AS kind, losing_ref AS name, run_id AS runId FROM identity_merges
         WHERE verdict = 'disown' ORDER BY created_at, rowid`,
      )
      .all() as Disowned[];
    return new Map(decisions.map(({ kind, name, runId }) => [subjectQueueId(kind, name), runId]));
  } catch {
    // A copy of an older series may have no such decisions, and its History is read all the same.
    return new Map();
  }
}

export const disownedRunOf = (kind: string, name: string): string | null =>
  disownedRuns().get(subjectQueueId(kind, name)) ?? null;
