/*
 * Settles leave and provider, then runs the consolidation within the context of the open series.
 * Anything that stands in the way is thrown as an error, be it a declined question or the lack of
 * a series. The outer function turns each of these into one printed line and a 1, so a caller gets
 * a number and not a rejection.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { currentDatabasePath, hasSeries, runInSeriesContext } from '../../../db/database';
import { getKeyStatus } from '../../../services/ai/apiKey';
import { authoriseRun, headlessAsks, spendFor } from '../../../services/ai/runAuthorisation';
import { resolveBookContext } from '../../../services/ingestion/bookIdentity';
import { runConsolidation } from '../../../services/ingestion/consolidation';
import { CONSOLIDATION_LANE } from '../../../services/ingestion/tasks/corpusTasks';
import { requireNothingLate } from '../../../services/ingestion/tasks/lateAnswers';
import { resolverFor } from '../../../services/lanes/ingestEngines';

async function consolidate(): Promise<void> {
  // Without a series the authorisation still goes ahead, just without a book. The missing series
  // is reported further down, after the provider line has been printed.
  const book = hasSeries() ? resolveBookContext() : undefined;
  const authorisation = await authoriseRun({ book, spend: spendFor(CONSOLIDATION_LANE) }, headlessAsks(console.log));
  if (!authorisation.ok) throw new Error('The door was declined; nothing has been read.');
  const { provider, resolution } = authorisation;
  const stored = resolution.storedChoice ?? '(none — using the default)';
  console.log(
    `CONSOLIDATE provider: ${provider} · key source: ${getKeyStatus(provider).source} · stored choice: ${stored}`,
  );
  if (!book) throw new Error('No series open — open one in the app first.');
  // Stands before the start line and the consolidation, so if it throws, neither of them happens.
  requireNothingLate();
  console.log(`CONSOLIDATE_START book="${book.title}"`);
  const summary = await runInSeriesContext(currentDatabasePath(), () =>
    runConsolidation({ resolver: resolverFor(provider), book }),
  );
  console.log(`CONSOLIDATE_OK ${JSON.stringify(summary)}`);
}

/** Merges the look-alike candidates of the open series, with the provider that the author chose. */
export async function runConsolidate(): Promise<0 | 1> {
  try {
    await consolidate();
    return 0;
  } catch (failure) {
    console.error(`CONSOLIDATE_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
