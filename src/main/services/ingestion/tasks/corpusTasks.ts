import { counted } from '../../../../shared/common/counted';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { Quantity, TaskRecord } from '../../../../shared/types/app/task';
import type { ConsolidationSummary } from '../../../../shared/types/ingestion/consolidation';
import type { InferenceResult } from '../../../../shared/types/ingestion/inference';
import type { RunDeclined } from '../../../../shared/types/ingestion/reading';
import { currentDatabasePath } from '../../../db/database';
import { authoriseRun, spendFor } from '../../ai/runAuthorisation';
import { createLogger } from '../../app/logger';
import { inferenceEngineFor, resolverFor } from '../../lanes/ingestEngines';
import { oneAtATime } from '../../tasks/oneAtATime';
import { finishTask, startTask } from '../../tasks/taskRegistry';
import { resolveBookContext } from '../bookIdentity';
import { consolidationWorkload, runConsolidation } from '../consolidation';
import { inferenceWorkload, runInference } from '../inference';
import type { RunContext } from './runContext';

/** The passes of a model over all that was read. Neither can be cancelled. */

const log = createLogger('IPC');

export const CONSOLIDATION_LANE = 'Consolidate duplicate entities';
export const INFERENCE_LANE = 'Infer character depth from the whole corpus';

const PASSES = {
  consolidate: { title: 'Consolidate duplicates', detail: 'clustering + LLM-merging duplicate entities (Batch)' },
  infer: { title: 'Infer character depth', detail: 'reasoning across the corpus (Batch)' },
};

/** Held from before the question of the price. */
async function oneOverSeries<Result>(
  kind: keyof typeof PASSES,
  { pinned }: RunContext,
  pass: () => Promise<Result>,
): Promise<Result | RunDeclined> {
  const why = `“${PASSES[kind].title}” is at work on this series already. Wait for it to end.`;
  return oneAtATime(`${kind}\0${await pinned(currentDatabasePath)}`, pass) ?? { cancelled: true, why };
}

async function runAsTask<Result>(
  kind: keyof typeof PASSES,
  series: string,
  work: () => Promise<Result>,
  endOf: (result: Result) => [note: string, outcome: Quantity],
  coverageOf?: (result: Result) => TaskRecord['coverage'],
): Promise<Result> {
  log.info(`[ingestion:${kind}] live run — book="${series}"`);
  const { task, report } = startTask({ kind, series, title: PASSES[kind].title, cancellable: false });
  report(kind, PASSES[kind].detail);
  try {
    const result = await work();
    finishTask(task.id, 'done', ...endOf(result), coverageOf?.(result));
    return result;
  } catch (failure) {
    finishTask(task.id, 'failed', messageOf(failure));
    throw failure;
  }
}

/** "Nothing to merge" is an answer. No answer at all is none. */
function requireAnswers(summary: ConsolidationSummary): ConsolidationSummary {
  if (summary.clusters === 0 || summary.unresolved < summary.clusters) return summary;
  throw new Error(
    'None of the groups of look-alike names got a usable answer, so nothing was merged. Try again later, or choose another model in Settings.',
  );
}

/** Each answer that arrives proposes or declines every field on offer. */
function requireConclusions(result: InferenceResult): InferenceResult {
  const { subjectsSkippedThinEvidence, subjectsSkippedNothingToInfer, subjectsSkippedNoSubject } = result;
  const skipped = subjectsSkippedThinEvidence + subjectsSkippedNothingToInfer + subjectsSkippedNoSubject;
  if (result.subjectsConsidered === skipped || result.fieldsProposed + result.fieldsDeclined > 0) return result;
  throw new Error(
    'For none of the characters did a usable answer come, so nothing was inferred. Try again later, or choose another model in Settings.',
  );
}

export const consolidateDuplicates = (context: RunContext): Promise<ConsolidationSummary | RunDeclined> =>
  oneOverSeries('consolidate', context, () => authoriseAndConsolidate(context));

async function authoriseAndConsolidate({ asks, pinned }: RunContext): Promise<ConsolidationSummary | RunDeclined> {
  const book = await pinned(resolveBookContext);
  const { eligible, clusters } = await pinned(consolidationWorkload);
  const spend = spendFor(CONSOLIDATION_LANE, {
    amount: {
      count: clusters,
      basis: 'exact',
      noun: 'group of look-alike names',
      nounPlural: 'groups of look-alike names',
    },
    note: `${eligible} pending entity ${eligible === 1 ? 'candidate' : 'candidates'} were grouped to find them. Nothing enters your story bible here — the merged results wait in the review queue like everything else.`,
  });
  const authorisation = await authoriseRun({ book, spend }, asks);
  if (!authorisation.ok) return { cancelled: true };
  return pinned(() =>
    runAsTask(
      'consolidate',
      book.title,
      async () => requireAnswers(await runConsolidation({ resolver: resolverFor(authorisation.provider), book })),
      ({ consolidated: count, unresolved }) => [
        `${count} consolidated${unresolved > 0 ? `, ${counted(unresolved, 'group')} without a usable answer` : ''}`,
        { count, noun: count === 1 ? 'duplicate merged' : 'duplicates merged' },
      ],
    ),
  );
}

export const inferCharacterDepth = (context: RunContext): Promise<InferenceResult | RunDeclined> =>
  oneOverSeries('infer', context, () => authoriseAndInfer(context));

async function authoriseAndInfer({ asks, graph, pinned }: RunContext): Promise<InferenceResult | RunDeclined> {
  const { book, subjects } = await pinned(() => ({ book: resolveBookContext(), ...inferenceWorkload() }));
  const spend = spendFor(INFERENCE_LANE, {
    amount: { count: subjects, basis: 'atMost', noun: 'character' },
    note: 'It writes only where your bible is silent, and everything it concludes lands unratified for you to accept or reject.',
  });
  const authorisation = await authoriseRun({ book, spend }, asks);
  if (!authorisation.ok) return { cancelled: true };
  return pinned(() =>
    runAsTask(
      'infer',
      book.title,
      async () =>
        requireConclusions(await runInference(graph, { engine: inferenceEngineFor(authorisation.provider), book })),
      ({ factsWritten: count }) => [
        `${count} inferred fact(s)`,
        { count, noun: count === 1 ? 'new detail' : 'new details' },
      ],
      ({ coverage }) => coverage,
    ),
  );
}
