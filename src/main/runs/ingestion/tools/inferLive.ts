/*
 * Runs character inference against the series database at a given path and prints what came back.
 * Control passes through a fixed sequence: the application must be closed, a provider must be
 * authorised, the open database is closed, and then the work runs inside a backup and a graph. A
 * refusal at the authorisation ends in exit code 1, whereas an error in the later steps rejects
 * the promise.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { closeDatabase, currentDatabasePath, hasSeries, runInSeriesContext } from '../../../db/database';
import { getKeyStatus } from '../../../services/ai/apiKey';
import { authoriseRun, headlessAsks, spendFor } from '../../../services/ai/runAuthorisation';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { resolveBookContext } from '../../../services/ingestion/bookIdentity';
import { runInference } from '../../../services/ingestion/inference';
import { buildDossier } from '../../../services/ingestion/inference/inferenceDossier';
import { INFERENCE_LANE } from '../../../services/ingestion/tasks/corpusTasks';
import { requireNothingLate } from '../../../services/ingestion/tasks/lateAnswers';
import { inferenceEngineFor } from '../../../services/lanes/ingestEngines';
import { rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../../kit/graph';
import { requireApplicationClosed, withBackedUpSeries } from '../../kit/realSeries';

const DEFAULT_SUBJECT = 'Phileas Fogg';

/** The door looks at the series that was open at the start. Null when it stays shut. */
async function authorisedProvider() {
  try {
    // Without an open series the authorisation is asked with no book at all.
    const book = hasSeries() ? resolveBookContext() : undefined;
    const authorisation = await authoriseRun({ book, spend: spendFor(INFERENCE_LANE) }, headlessAsks(console.log));
    if (authorisation.ok) return authorisation.provider;
    console.log('INFER_LIVE ABORT — the door was declined; nothing has been read.');
  } catch (refusal) {
    // An error from resolving the book or from the authorisation ends as the same null as a
    // declined door; the console line is what tells the two apart.
    console.log(`INFER_LIVE ABORT — ${messageOf(refusal)}`);
  }
  return null;
}

/**
 * Gives one line per subject: the reason when no dossier can be built, otherwise counts and the
 * inferable field names, never the passages themselves.
 */
function describeDossier(subject: string): string {
  const outcome = buildDossier('character', subject);
  if (!outcome.ok) return `NONE (${outcome.reason})`;
  const { passages, passagesUnverifiable, dialog, inferableFields } = outcome.dossier;
  const fields = inferableFields.map(({ field }) => field).join(', ');
  return `passages=${passages.length} withheld=${passagesUnverifiable} dialog=${dialog.length} inferable=[${fields}]`;
}

async function infer(graph: GraphClient, engine: ReturnType<typeof inferenceEngineFor>): Promise<void> {
  requireNothingLate();
  await rebuildGraphFromSqlite(graph);
  // "A|B" gives two subjects. Names aren't trimmed, so spaces around the bar stay part of the
  // name.
  const subjects = (process.env.KELMO_INFER_LIVE_SUBJECTS ?? DEFAULT_SUBJECT).split('|');
  // Printed before the inference, so the console shows what each subject had to offer even if the
  // run then fails.
  for (const subject of subjects) console.log(`INFER_LIVE dossier "${subject}": ${describeDossier(subject)}`);
  const result = await runInSeriesContext(currentDatabasePath(), () =>
    runInference(graph, { engine, book: resolveBookContext(), subjects }),
  );
  console.log(`INFER_LIVE_RESULT ${JSON.stringify(result, null, 2)}`);
}

/** Infers the characters named in KELMO_INFER_LIVE_SUBJECTS with the chosen provider, and writes into that database. */
export async function runInferLive(dbPath: string): Promise<0 | 1> {
  // Comes before the authorisation, so that nobody is asked to approve spending for a run that
  // this check stops.
  requireApplicationClosed(dbPath);
  const provider = await authorisedProvider();
  if (!provider) return 1;
  const engine = inferenceEngineFor(provider);
  console.log(`INFER_LIVE provider: ${provider} · key source: ${getKeyStatus(provider).source}`);
  // Start-up has opened the last series, which may be this one, and only a closed file can be copied.
  closeDatabase();
  // The graph is opened inside the backup's callback, so the inference has settled before that
  // callback does.
  await withBackedUpSeries(dbPath, () => withGraph((graph) => infer(graph, engine)));
  return 0;
}
