import { randomUUID } from 'node:crypto';
import { copyFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { secretStoreOf } from '../desktop';
import { inTransaction } from '../src/main/db/database';
import { insertCandidate } from '../src/main/db/queries/ingestion/candidates';
import { getHandlerContext } from '../src/main/ipc-handlers/frame';
import { withNeutralProviderEnv } from '../src/main/runs/kit/gateEnvNeutral';
import { type StandIn, withStandIn } from '../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../src/main/services/ai/apiKey';
import { setInstallation } from '../src/main/services/app/installation';
import { UNFILTERED } from '../src/shared/types/candidate';
import { ask, openHandlerContext } from '../test/main/ipc-handlers/handlerContext';
import { madeUpBook, readPassage } from '../test/main/ipc-handlers/passageReader';
import { longSeries } from './longSeries';
import { longestHoldMs, medianMs, show } from './timing';

/** Beyond every switch: the request goes to the open series. */
const NOW = 99;
const QUEUE = 100_000;

/** Prints the time and the longest hold of a job, and none of what the job prints. */
async function measured<T>(what: string, job: () => Promise<T>): Promise<T> {
  const { log } = console;
  let [answer, ms] = [undefined as T, 0];
  console.log = () => {};
  const hold = await longestHoldMs(async () => {
    ms = await medianMs(1, async () => (answer = await job()));
  }).finally(() => {
    console.log = log;
  });
  show(what, ms, hold, 'longest hold');
  return answer;
}

async function readAndPromote(novel: string, standIn: StandIn): Promise<void> {
  await measured('the price sheet', () => ask(NOW, 'ingestion:preflight', novel));
  await measured('150,000 words to candidates', () => ask(NOW, 'ingestion:runFunnel', novel, { hand: 'author' }));
  standIn.reset();
  await measured('… read again, unchanged', () => ask(NOW, 'ingestion:runFunnel', novel, { hand: 'author' }));
  console.log(`… which asked ${standIn.questions.length} questions`);
  const ids = await ask(NOW, 'ingestion:listCandidateIds', { ...UNFILTERED, status: 'pending' });
  await measured(`approving ${ids.length}`, () => ask(NOW, 'ingestion:updateStatusBulk', ids, 'approved'));
  const { promoted } = await measured('… and promoting them', () => ask(NOW, 'ingestion:promote'));
  if (promoted !== ids.length) throw new Error(`Only ${promoted} were promoted.`);
}

async function reviewLongQueue(): Promise<void> {
  const candidate = { candidateType: 'prop', qualityGrade: 'high', relevanceGrade: 'high' } as const;
  const payload = { description: 'what a reading found '.repeat(25) };
  const runId = randomUUID();
  const ids = inTransaction(() =>
    Array.from({ length: QUEUE }, (_, at) => insertCandidate({ ...candidate, title: `Thing ${at}`, payload, runId })),
  );
  await measured('a page of 100,000 candidates', () => ask(NOW, 'ingestion:listCandidates'));
  await measured('… by title', () => ask(NOW, 'ingestion:listCandidates', { sort: 'title' }));
  await measured('… a ruling on all', () => ask(NOW, 'ingestion:updateStatusBulk', ids, 'likely-unrelated'));
  await measured('… pruning all', () => ask(NOW, 'ingestion:prune'));
}

/** A novel through the channels, into a new series and into a long one, with a local model that answers at once. */
export async function measure(): Promise<void> {
  const main = await openHandlerContext();
  const { folder } = main;
  setInstallation({ userDataFolder: folder, isPackaged: false, secrets: secretStoreOf(null) });
  Object.assign(getHandlerContext().window, { ask: async () => 1 });
  const novel = join(folder, 'novel.md');
  writeFileSync(novel, madeUpBook({ chapters: 50, peopleAChapter: 100, wordsAParagraph: 30 }));
  setModelTiers('ollama', { triage: 'qwen2.5:3b', extraction: 'qwen2.5:7b', escalation: 'qwen3:8b' });
  setIngestProvider('ollama');
  const localModels = Object.fromEntries(
    ['qwen2.5:3b', 'qwen2.5:7b', 'qwen3:8b'].map((model) => [model, { context: 131_072 }]),
  );
  // A model's answer comes over the network, so the main loop turns before each.
  const script = { answer: readPassage, localModels, fault: () => ({ delayMs: 1 }) };

  await withNeutralProviderEnv([], () =>
    withStandIn(script, async (standIn) => {
      const long = await ask(NOW, 'series:create', { name: 'Long' });
      await ask(NOW, 'series:create', { name: 'New' });
      // The first request of a reading loads the providers' clients.
      await measured('loading the readers', () => ask(NOW, 'ingestion:consolidate'));
      console.log('In a new series:');
      await readAndPromote(novel, standIn);
      copyFileSync(longSeries(), long.dbPath);
      await ask(NOW, 'series:switch', long.id);
      console.log('In a long series, with 2,000 known characters:');
      await readAndPromote(novel, standIn);
      await reviewLongQueue();
    }),
  ).finally(main.close);
}
