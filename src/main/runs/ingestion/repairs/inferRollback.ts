/*
 * Supplies the wording, the variable names and the verdict for undoing inferred facts, while
 * rollBackSince reads the environment, opens the series and turns the verdict into 0 or 1.
 */
import { rollbackInferredFacts } from '../../../db/queries/facts/inferredRollback';
import { rollBackSince } from './rollbackSince';

/** Takes back what was inferred about characters since a time. What the author has ratified stays. */
export const runInferRollback = (dbPath: string): Promise<0 | 1> =>
  rollBackSince(dbPath, {
    name: 'ROLLBACK',
    sinceVariable: 'KELMO_INFER_ROLLBACK_SINCE',
    dryRunVariable: 'KELMO_INFER_ROLLBACK_DRYRUN',
    rollBack: rollbackInferredFacts,
    targetLines: ({ factsTargeted, citationsTargeted, since }) => [
      `targeting ${factsTargeted.length} inferred fact(s) + ${citationsTargeted} citation(s) created >= ${since}`,
    ],
    outcomeLines: ({ columnsCleared, factsDeleted, inferredRemaining, orphanCitations }) => [
      `cleared ${columnsCleared} column(s), deleted ${factsDeleted} fact(s)`,
      `remaining inferred character facts (pre-cutoff or ratified, untouched): ${inferredRemaining}`,
      `orphaned citations (MUST be 0 — the CASCADE): ${orphanCitations}`,
    ],
    // Asked only after a live run, because rollBackSince tests for a dry run first. A single
    // orphaned citation makes the run end with 1.
    isSound: ({ orphanCitations }) => orphanCitations === 0,
  });
