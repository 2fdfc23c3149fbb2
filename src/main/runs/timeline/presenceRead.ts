/*
 * Runs a presence read or a timeline derivation over a series file chosen through environment
 * variables. The path, the mode and the settings of a read are checked first, and only then is the
 * job handed to the helper that backs up the series and runs it. The result can be written out as
 * JSON, and the run ends with one OK or FAIL line and an exit value of 0 or 1.
 */
import { join, resolve } from 'node:path';
import { isAiProvider, SPEND_ALLOW_ENV_VAR } from '../../../shared/ai/constants';
import { messageOf } from '../../../shared/common/unknownValues';
import { isInside } from '../../files/isInside';
import { writeWhole } from '../../files/writeWhole';
import { presenceReaderFor } from '../../services/lanes/ingestEngines';
import { deriveTimeline } from '../../services/timeline/deriveTimeline';
import { type PresenceReadSummary, runPresenceRead } from '../../services/timeline/scenePresenceRun';
import {
  inOneTransaction,
  knownUserData,
  requireDatabaseAt,
  userDataHolding,
  withBackedUpSeries,
} from '../kit/realSeries';

const { env } = process;

/**
 * Both sides are lower-cased so that a path typed in another case still counts as lying in a known
 * series folder. The second test covers a database held by a user data folder that the first does
 * not match.
 */
const isLive = (dbPath: string): boolean =>
  knownUserData().some((folder) => isInside(join(folder, 'series').toLowerCase(), dbPath.toLowerCase())) ||
  userDataHolding(dbPath) !== undefined;

function chosenDatabase(): string {
  if (!env.KELMO_PRESENCE_READ_DB) throw new Error('KELMO_PRESENCE_READ_DB is required');
  const dbPath = resolve(env.KELMO_PRESENCE_READ_DB);
  requireDatabaseAt(dbPath);
  // Only the exact value "1" lifts the refusal; "true" or "yes" does not.
  if (isLive(dbPath) && env.KELMO_PRESENCE_READ_LIVE !== '1') {
    throw new Error(`${dbPath} is a LIVE corpus; refused without KELMO_PRESENCE_READ_LIVE=1`);
  }
  return dbPath;
}

/** It refuses before anything is opened. The read is no one transaction: each scene's answer is kept as it comes. */
function presenceReading(dbPath: string): () => Promise<PresenceReadSummary> {
  const [provider, model] = [env.KELMO_PRESENCE_READ_PROVIDER || 'ollama', env.KELMO_PRESENCE_READ_MODEL];
  if (!model) throw new Error('KELMO_PRESENCE_READ_MODEL is required (a model id with its tag, e.g. qwen2.5:latest)');
  if (!isAiProvider(provider)) throw new Error(`unknown provider "${provider}"`);
  // A provider other than ollama needs the spending variable set to exactly "1". This throws while
  // the job is being built, so no scene has been sent by then.
  if (provider !== 'ollama' && env[SPEND_ALLOW_ENV_VAR] !== '1') {
    throw new Error(
      `Each scene is a billed call to ${model}. Nothing has been sent; set ${SPEND_ALLOW_ENV_VAR}=1 to allow it.`,
    );
  }
  // Scene names are separated by "|": "The Quarrel| |The Arrival " gives two trimmed names,
  // because a blank part becomes an empty array that flatMap drops. An unset variable leaves
  // `only` undefined.
  return () =>
    runPresenceRead(presenceReaderFor(provider, model), {
      seriesTitle: dbPath,
      force: env.KELMO_PRESENCE_READ_FORCE === '1',
      only: env.KELMO_PRESENCE_READ_SCENES?.split('|').flatMap((name) => name.trim() || []),
      limit: Number(env.KELMO_PRESENCE_READ_LIMIT),
    });
}

/** Reads who is only named in the scenes of a series file, or derives its timeline. */
export async function runScenePresenceTool(): Promise<0 | 1> {
  const mode = env.KELMO_PRESENCE_READ_MODE || 'read';
  try {
    const dbPath = chosenDatabase();
    if (mode !== 'read' && mode !== 'derive') throw new Error(`unknown KELMO_PRESENCE_READ_MODE "${mode}"`);
    // The settings of a read are checked at this call, while the work itself waits in the returned
    // function. A derivation needs none of them and runs in a single transaction.
    const job = mode === 'read' ? presenceReading(dbPath) : () => inOneTransaction(deriveTimeline);
    const result = await withBackedUpSeries<object>(dbPath, job);
    // The job has finished by now, so a failure to write this file also ends in the FAIL line and
    // 1, although the series has been worked on.
    if (env.KELMO_PRESENCE_READ_OUT) writeWhole(resolve(env.KELMO_PRESENCE_READ_OUT), JSON.stringify(result, null, 2));
    console.log(`PRESENCE_READ_OK ${mode} ${dbPath}`);
    return 0;
  } catch (failure) {
    console.error(`PRESENCE_READ_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
