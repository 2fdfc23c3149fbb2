import { rmSync, utimesSync } from 'node:fs';
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';
import { secretStoreOf } from '../../../desktop';
import { getRawDatabase } from '../../../src/main/db/database';
import { setSealedKey } from '../../../src/main/db/queries/ai/credentials';
import { insertCandidate } from '../../../src/main/db/queries/ingestion/candidates';
import { getRun, openRun } from '../../../src/main/db/queries/ingestion/ingestionRuns';
import { listSentBatches } from '../../../src/main/db/queries/ingestion/sentBatches';
import { upsertSeriesBible } from '../../../src/main/db/queries/records/seriesBible';
import { seedBible } from '../../../src/main/runs/ingestion/inference/inferenceFixture';
import { type SeenRequest, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { setIngestProvider } from '../../../src/main/services/ai/apiKey';
import { setInstallation } from '../../../src/main/services/app/installation';
import { listTasks } from '../../../src/main/services/tasks/taskRegistry';
import type { TaskRecord } from '../../../src/shared/types/app/task';
import { TIERS } from '../services/lanes/standInProviders';
import { ask } from './handlerContext';
import { isTriage, readPassage } from './passageReader';
import {
  book,
  candidates,
  fileWith,
  first,
  main,
  NOW,
  other,
  PEOPLE,
  readingForEachTest,
  standIn,
} from './readingContext';

readingForEachTest();

/**
 * A batch goes on when the application is closed. The series as it is at that moment is copied into the place of another,
 * which is then opened as after a restart.
 */

// Without one, the book goes by the name of its series, which the copy doesn't keep.
beforeEach(() => void upsertSeriesBible({ title: 'The Salt Road', logline: 'A pilot goes inland.' }));

const isPoll = ({ method }: SeenRequest) => method === 'GET';
/**
 * The pattern is anchored at the end, so a path that goes on after these words is not taken for a
 * creation.
 */
const isCreation = ({ path }: SeenRequest) => /(batches|batchGenerateContent)$/.test(path);
const read = () => ask(NOW, 'ingestion:runFunnel', book);

/** Leaves in the other series what a kill would leave of this one, at such a request when so many batches exist. */
async function closeDuring(work: () => Promise<unknown>, batches: number, isMoment = isPoll): Promise<void> {
  let copied = false;
  // Returning undefined lets the request through, so the hook only watches for its moment and the
  // job goes on undisturbed.
  standIn.script.fault = (request) => {
    // The number of batches must match exactly: in a reading, 1 means that only the sorting is
    // out, 2 that the extraction is out as well. Later polls match too, and without the flag they
    // would replace the copy with a later state.
    if (copied || !isMoment(request) || standIn.batches.length !== batches) return undefined;
    copied = true;
    // A connection of its own sees only what is committed, which is what a killed process would
    // leave behind.
    const series = new Database(first.dbPath, { readonly: true });
    // VACUUM INTO refuses a target that already has content, so the old file has to go first.
    rmSync(other.dbPath);
    series.prepare('VACUUM INTO ?').run(other.dbPath);
    series.close();
    return undefined;
  };
  await work();
  // Without this, a job that never reached the moment would leave the other series as it was, and
  // the test would go on with the wrong data.
  expect(copied).toBe(true);
  standIn.script.fault = () => undefined;
}

const restart = () => ask(NOW, 'series:switch', other.id);

/**
 * Looks through the registry until a task of the copied series fits. Tasks of the first series
 * stay out by their path, since its own reading may be listed too. There is no limit here: if
 * nothing ever fits, the test runs into its timeout.
 */
async function taskThat(is: (task: TaskRecord) => boolean): Promise<TaskRecord> {
  for (;;) {
    const task = listTasks().find((each) => each.seriesPath === other.dbPath && is(each));
    if (task) return task;
    // Gives the event loop a turn, so that the awaited task can get on between two looks.
    await new Promise(setImmediate);
  }
}
const ended = () => taskThat(({ state }) => state !== 'running');

test.each(['anthropic', 'google'] as const)(
  '%s: what is read while the application is closed arrives',
  async (provider) => {
    setIngestProvider(provider);
    await closeDuring(read, 2);
    // Taken after the first series has finished its reading, so the same number at the end shows
    // that neither the resumed reading nor the repeated one asked anything.
    const asked = standIn.questions.length;
    await restart();
    expect(await ask(NOW, 'ingestion:listRuns')).toMatchObject([{ state: 'running', isAwaited: true }]);
    const coverage = { news: [expect.stringContaining('4 new chapters')] };
    expect(await ended()).toMatchObject({ state: 'done', outcome: { count: PEOPLE }, coverage });
    expect([(await candidates()).length, listSentBatches()]).toEqual([PEOPLE, []]);
    const modelsUsed = [TIERS[provider].triage, TIERS[provider].extraction];
    expect(await ask(NOW, 'ingestion:listRuns')).toMatchObject([{ state: 'done', modelsUsed }]);
    expect(await read()).toMatchObject({ extraction: { chunksSubmitted: 0 } });
    expect(standIn.questions).toHaveLength(asked);
  },
);

/** Who is asked about passages that tell of somebody, while a job runs. */
async function modelsAskedBy(job: () => Promise<unknown>): Promise<string[]> {
  const before = standIn.questions.length;
  await job();
  const asked = standIn.questions.slice(before).filter(({ user }) => user.includes('worked as'));
  return [...new Set(asked.map(({ model }) => model))];
}

test('what was sorted meanwhile is not sorted again, and nothing more is asked without her', async () => {
  setIngestProvider('anthropic');
  // With one batch at the time of the copy, the sorting was sent but no extraction. Its answers
  // can still be fetched, but going on would take new requests, so the task fails and asks for
  // another reading. That one then needs the extraction model alone.
  await closeDuring(read, 1);
  expect(await modelsAskedBy(() => restart().then(ended))).toEqual([]);
  expect(listTasks()[0]).toMatchObject({ state: 'failed', error: expect.stringContaining('Read the same file again') });
  expect(await modelsAskedBy(read)).toEqual([TIERS.anthropic.extraction]);
  expect(await candidates()).toHaveLength(PEOPLE);
});

// With 2 batches the unsure extraction is still out: its late answers yield no candidates, and the
// next reading goes straight to the escalation model. With 3 the escalation was sent too, so
// everybody arrives and nothing is left to ask.
test.each([
  { moment: 'the first look', batches: 2, found: 0, next: [TIERS.anthropic.escalation] },
  { moment: 'the second look', batches: 3, found: PEOPLE, next: [] },
])('an unsure answer that arrives late during $moment is as good as one in time', async ({ batches, found, next }) => {
  setIngestProvider('anthropic');
  standIn.script.answer = (question) => {
    const reply = readPassage(question);
    // Only the extraction model's findings are made unsure. Sorting and escalation answer as
    // usual, or the reading could not come to an end with everybody found.
    const isUnsure = question.model === TIERS.anthropic.extraction && !isTriage(question);
    return isUnsure ? { json: { ...(reply.json as object), confidence: 'low' } } : reply;
  };
  await closeDuring(read, batches);
  await restart();
  await ended();
  expect(await candidates()).toHaveLength(found);
  expect(await modelsAskedBy(read)).toEqual(next);
  expect(await candidates()).toHaveLength(PEOPLE);
});

// Each case names the SQL that counts its stored results in units of questions. For the
// consolidation, both names are superseded, and 2 / 2 gives 1; a single superseded row would give
// 0, as SQLite drops the remainder.
test.each([
  {
    pass: 'ingestion:consolidate' as const,
    prepare: async () => {
      for (const title of ['Kessa', 'Kessa Wynn'])
        insertCandidate({ candidateType: 'character', title, qualityGrade: 'high', relevanceGrade: 'high' });
    },
    json: { groups: [{ canonical_title: 'Kessa Wynn', member_indexes: [0, 1] }] },
    stored: "SELECT count(*) / 2 FROM ingestion_candidates WHERE status = 'superseded'",
  },
  {
    pass: 'ingestion:infer' as const,
    prepare: () => seedBible(main.graphClient),
    json: {
      fields: [
        { field: 'greatestFear', value: 'The tide', confidence: 'high', reasoning: 'Thrice.', passage_indices: [0] },
      ],
    },
    stored: "SELECT count(*) FROM character_profiles WHERE greatest_fear = 'The tide'",
  },
])('the answers to $pass arrive as well', async ({ pass, prepare, json, stored }) => {
  setIngestProvider('google');
  await prepare();
  standIn.script.answer = () => ({ json });
  await closeDuring(() => ask(NOW, pass), 1);
  // Forgotten any sooner, they would be lost if the application ended there.
  const series = new Database(other.dbPath);
  // The trigger holds the order: deleting a sent batch fails as long as the count of stored
  // results is 0. It is created in the copy before that is opened, so it applies to the resumed
  // pass and not to the first one.
  series.exec(`CREATE TRIGGER unstored BEFORE DELETE ON sent_batches WHEN (${stored}) = 0
    BEGIN SELECT RAISE(ABORT, 'not stored yet'); END`);
  series.close();
  const asked = standIn.questions.length;
  await restart();
  const { state, outcome } = await ended();
  expect([state, outcome?.count, listSentBatches()]).toEqual(['done', asked, []]);
  // The restart has switched the open database, so the count is read from the copy. It equals the
  // questions asked before, and none were added.
  expect([getRawDatabase().prepare(stored).pluck().get(), standIn.questions.length]).toEqual([asked, asked]);
});

// The first two cases copy at a poll for the second batch. The third copies at the request that
// creates it, while only one exists, so the copy knows that a batch was about to be sent but not
// its name.
test.each([
  {
    loss: 'gone',
    isMoment: isPoll,
    batches: 2,
    says: 'no longer keeps the answers of the extraction batch msgbatch_2',
  },
  { loss: 'cancelled elsewhere', isMoment: isPoll, batches: 2, says: 'No request of the extraction batch msgbatch_2' },
  { loss: 'never confirmed', isMoment: isCreation, batches: 1, says: 'may exist and be billed' },
])('a batch that is $loss ends its reading, and is named', async ({ loss, isMoment, batches, says }) => {
  setIngestProvider('anthropic');
  await closeDuring(read, batches, isMoment);
  if (loss === 'gone') standIn.batches.length = 0;
  for (const batch of standIn.batches) batch.cancelled = true;
  await restart();
  expect(await ended()).toMatchObject({ state: 'failed', error: expect.stringContaining(says) });
  expect(listTasks()[0]?.error).toContain('Read the same file again');
  expect(listSentBatches()).toEqual([]);
  // A failed reading must not leave its passages marked as read, or this one would find fewer
  // people.
  expect(await read()).toMatchObject({ extraction: { candidatesCreated: PEOPLE } });
});

test('of a batch that expired half-way, the answers that came are kept, and only the others are asked for', async () => {
  setIngestProvider('anthropic');
  await closeDuring(read, 2);
  const expired = (standIn.batches[1]?.rows ?? []).filter((_, index) => index % 2 === 0);
  for (const row of expired) Object.assign(row, { result: { type: 'expired' } });
  await restart();
  expect(await ended()).toMatchObject({ state: 'done', coverage: { failure: expect.stringContaining('expired') } });
  const asked = standIn.questions.length;
  await read();
  expect(standIn.questions.length - asked).toBe(expired.length);
  expect(new Set((await candidates()).map(({ title }) => title)).size).toBe(PEOPLE);
});

test('a batch that comes to nothing while she waits for it says how to go on', async () => {
  setIngestProvider('google');
  standIn.script.geminiEnding = 'EXPIRED';
  await expect(read()).rejects.toThrow(/expired before .* Read the same file again/);
});

test('answers behind a refused key wait for another, and keep the text from being paid for twice until she cancels', async () => {
  setIngestProvider('anthropic');
  await closeDuring(read, 2);
  // Set only after closeDuring, whose own reading would otherwise never finish. From here on the
  // batch stays unfinished, and only cancelling can end the task.
  standIn.script.pollsWhileRunning = Number.POSITIVE_INFINITY;
  standIn.script.fault = (request) => (isPoll(request) ? { status: 401 } : undefined);
  await restart();
  const { id } = await taskThat(({ stage }) => stage === 'answers-withheld');
  const asked = await modelsAskedBy(async () => {
    expect(await read()).toEqual({ cancelled: true, why: expect.stringContaining('being read already') });
  });
  expect(asked).toEqual([]);
  await ask(NOW, 'task:cancel', id);
  expect(await ended()).toMatchObject({ state: 'cancelled' });
  // Only polls are refused, so the cancellation still reaches the provider, and the row of the
  // batch goes as well.
  expect([listSentBatches(), standIn.batches[1]]).toMatchObject([[], { cancelled: true }]);
  standIn.reset();
  expect(await read()).toMatchObject({ extraction: { candidatesCreated: PEOPLE } });
});

test('a key that is refused while she waits keeps the reading waiting, which then ends by itself', async () => {
  setIngestProvider('anthropic');
  // Polls for the sorting, made while one batch exists, still pass. The refusal starts with the
  // second batch, when the extraction has been sent.
  const isAboutTheReading = (request: SeenRequest) => isPoll(request) && standIn.batches.length === 2;
  standIn.script.fault = (request) => (isAboutTheReading(request) ? { status: 401 } : undefined);
  await expect(read()).rejects.toThrow('did not accept this key');
  // The call has failed for its caller, but the task must live on, since it alone will fetch the
  // answers.
  await expect.poll(() => listTasks()[0]).toMatchObject({ state: 'running', stage: 'answers-withheld' });
  const asked = standIn.questions.length;
  standIn.script.fault = () => undefined;
  await expect.poll(() => listTasks()).toMatchObject([{ state: 'done', outcome: { count: PEOPLE } }]);
  expect(standIn.questions).toHaveLength(asked);
});

test('a batch whose name can not be stored is cancelled, since nobody could fetch what it costs', async () => {
  setIngestProvider('anthropic');
  // Blocks updates but not inserts: the row is written before the batch is sent, and its name is
  // added by an update afterwards. So the batch exists at the provider when storing fails.
  getRawDatabase().exec(`CREATE TRIGGER full BEFORE UPDATE ON sent_batches
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  await expect(read()).rejects.toThrow();
  expect(standIn.batches).toMatchObject([{ cancelled: true }]);
});

test('a story that is deleted while it is read takes the reading and its batch along', async () => {
  setIngestProvider('anthropic');
  standIn.script.pollsWhileRunning = Number.POSITIVE_INFINITY;
  // Not awaited, because the batch never finishes and the deletion has to happen while the reading
  // is under way.
  const reading = read();
  await expect.poll(() => standIn.batches.length).toBe(1);
  await restart();
  await ask(NOW, 'series:delete', first.id);
  expect(await reading).toBeNull();
  expect([listTasks(), standIn.batches]).toMatchObject([[{ state: 'cancelled' }], [{ cancelled: true }]]);
});

test('a keyring that stays locked is asked once, and the answers come after she has unlocked it for something else', async () => {
  setIngestProvider('anthropic');
  await closeDuring(read, 2);
  vi.stubEnv('ANTHROPIC_API_KEY', '');
  setSealedKey('anthropic', Buffer.from('sealed'));
  const unlock = vi.fn(async () => undefined);
  const open = vi.fn((): string | null => null);
  const secrets = { ...secretStoreOf(null), unlock, open, isLocked: () => true };
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets });
  await restart();
  // Several attempts show that the task keeps trying to open the key, while the next line shows
  // that she was asked to unlock only once.
  await expect.poll(() => open.mock.calls.length).toBeGreaterThan(5);
  expect(unlock).toHaveBeenCalledOnce();
  open.mockReturnValue(STAND_IN_KEYS.anthropic);
  expect(await ended()).toMatchObject({ state: 'done', outcome: { count: PEOPLE } });
});

test('of the runs that were broken off, only those stay open that may still be at it', async () => {
  const logs = { silent: fileWith('silent.log', ''), busy: fileWith('busy.log', '') };
  // Both logs exist and are empty; only the time of the last change differs. The silent one was
  // last written in 1970, the busy one just now, and that decides which run is given up when the
  // series is opened again.
  utimesSync(logs.silent, 0, 0);
  for (const [id, logPath] of Object.entries(logs)) openRun({ id, kind: 'ingest', logPath });
  await ask(NOW, 'series:switch', other.id);
  await ask(NOW, 'series:switch', first.id);
  expect([getRun('silent'), getRun('busy')]).toMatchObject([{ state: 'failed' }, { state: 'running' }]);
});
