/*
 * Takes one file through the headless funnel into a series, steered by environment variables.
 * Leave and provider are settled first, then the file is opened as a test, then the series is
 * found or created, and only after that does the reading start in the context of that series. A
 * preflight follows the same path without asking for leave. A declined question gives 1 directly,
 * while errors thrown on the way are caught and printed at the very end.
 */
import { closeSync, openSync } from 'node:fs';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { IngestProviderResolution } from '../../../../shared/types/ai/ai';
import { currentDatabasePath, hasSeries, runInSeriesContext } from '../../../db/database';
import { getSeriesBible, upsertSeriesBible } from '../../../db/queries/records/seriesBible';
import { setActiveSeries } from '../../../db/queries/series/series';
import { getKeyStatus, resolveIngestProviderDetailed } from '../../../services/ai/apiKey';
import { authoriseRun, headlessAsks, spendFor } from '../../../services/ai/runAuthorisation';
import { getInstallation } from '../../../services/app/installation';
import { createLogger } from '../../../services/app/logger';
import { resolveBookContext, resolveBookIdentity } from '../../../services/ingestion/bookIdentity';
import { requireNothingLate } from '../../../services/ingestion/tasks/lateAnswers';
import { READING_LANE } from '../../../services/ingestion/tasks/readingTask';
import { classifierFor, extractorFor } from '../../../services/lanes/ingestEngines';
import { findSeriesCalled } from '../../../services/series/seriesFolders';
import { createAndOpenSeries, openSeries } from '../../../services/series/seriesSwitch';
import { describeProviderChoice, runHeadlessFunnel } from './headlessFunnel';

/**
 * Only "1" switches an option on; "true" or "yes" leaves it off.
 */
const isOn = (variable: string): boolean => process.env[variable] === '1';

/** Null when a question was declined. A price sheet alone sends nothing, so it needs no leave. */
async function settleProvider(preflightOnly: boolean): Promise<IngestProviderResolution | null> {
  if (preflightOnly) return resolveIngestProviderDetailed();
  // There may be no series open at this point, since a named one is opened later. The questions
  // are then put without a book.
  const book = hasSeries() ? resolveBookContext() : undefined;
  const authorisation = await authoriseRun({ book, spend: spendFor(READING_LANE) }, headlessAsks(console.log));
  return authorisation.ok ? authorisation.resolution : null;
}

/**
 * A name that finds no series creates one, so a misspelt name leads to a new series and not to an
 * error.
 */
async function openOrCreateSeries(name: string): Promise<void> {
  const found = findSeriesCalled(name);
  if (found) {
    openSeries(found);
    return setActiveSeries(found.id);
  }
  const { dbPath } = await createAndOpenSeries({ name }, getInstallation().userDataFolder);
  createLogger('Main').info(`[funnel] created series "${name}" (${dbPath})`);
}

async function prepareSeries(): Promise<void> {
  const { KELMO_FUNNEL_SERIES: name, KELMO_FUNNEL_LOGLINE: logline } = process.env;
  if (name) await openOrCreateSeries(name);
  // Checked after the named series has been dealt with, so either a name or a series that was
  // already open is enough.
  if (!hasSeries()) throw new Error('No series open — set KELMO_FUNNEL_SERIES or open one in the app first.');
  const bible = getSeriesBible();
  // Written only if the bible has neither a title nor a logline, so that nothing the author
  // entered there is replaced. The other fields are carried over, and spreading a bible that does
  // not exist yet adds nothing.
  if (logline && !bible?.title && !bible?.logline) upsertSeriesBible({ ...bible, title: name || 'Untitled', logline });
}

async function readFile(filePath: string): Promise<0 | 1> {
  const preflightOnly = isOn('KELMO_FUNNEL_PREFLIGHT_ONLY');
  const resolution = await settleProvider(preflightOnly);
  if (!resolution) {
    console.log('FUNNEL ABORT — the door was declined; nothing has been read.');
    return 1;
  }
  const { provider, chosen } = resolution;
  const choice = describeProviderChoice(resolution);
  const reader = chosen ? `${provider} · key source: ${getKeyStatus(provider).source}` : 'none';
  console.log(`FUNNEL provider: ${reader} · choice: ${choice}`);

  // A mistyped name fails here, before it leaves an empty series as the open one.
  closeSync(openSync(filePath, 'r'));
  // Has to come before the identity is resolved, because the book must be that of the series
  // opened here, with a logline that may just have been written.
  await prepareSeries();
  if (!preflightOnly) requireNothingLate();
  const identity = resolveBookIdentity();
  const { book } = identity;
  console.log(`FUNNEL_START file=${filePath} book="${book.title}"`);
  const force = isOn('KELMO_FUNNEL_FORCE');
  const keepPriorReadings = isOn('KELMO_FUNNEL_KEEP_PRIOR_READINGS');
  // The path is asked for at this late point because preparing the series may have changed which
  // database is open.
  const { state, summary } = await runInSeriesContext(currentDatabasePath(), () =>
    runHeadlessFunnel(
      { filePath, book, identity, provider, seriesTitle: book.title, preflightOnly, force, keepPriorReadings },
      { classifier: classifierFor(provider), extractor: extractorFor(provider) },
    ),
  );
  // A preflight ends without a summary in its line; any other state prints the summary as JSON.
  console.log(state === 'preflight' ? 'FUNNEL_PREFLIGHT_OK' : `FUNNEL_OK ${JSON.stringify(summary)}`);
  return 0;
}

/** Reads a manuscript into the review queue of one of the author's series, with the provider that she chose. */
export const runFunnelFile = (filePath: string): Promise<0 | 1> =>
  readFile(filePath).catch((failure: unknown) => {
    // Catches whatever the steps above throw, such as a file that cannot be opened or the lack of
    // a series, so the caller receives a 1 and not a rejection.
    console.error(`FUNNEL_FAIL ${messageOf(failure)}`);
    return 1;
  });
