import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { DesktopWindow } from '../../../desktop';
import { getRawDatabase, inTransaction, readSeriesFile } from '../../../src/main/db/database';
import { listFactsForSubject } from '../../../src/main/db/queries/facts/bibleFacts';
import {
  lastRecordSavePlace,
  latestRecordSave,
  listRecordSaves,
} from '../../../src/main/db/queries/history/recordSaves';
import { insertCandidate } from '../../../src/main/db/queries/ingestion/candidates';
import { searchAll } from '../../../src/main/db/queries/knowledge/search';
import { upsertPlace } from '../../../src/main/db/queries/map/mapPlaces';
import { upsertCharacterProfile } from '../../../src/main/db/queries/records/characters/characterProfiles';
import { inShapes, runMapDoor } from '../../../src/main/ipc-handlers/mapDoor';
import { seedBible } from '../../../src/main/runs/ingestion/inference/inferenceFixture';
import { slicesBack } from '../../../src/main/runs/ingestion/kit';
import { setIngestProvider } from '../../../src/main/services/ai/apiKey';
import { getInstallation, setInstallation } from '../../../src/main/services/app/installation';
import { guardWorkUnderWay } from '../../../src/main/services/app/workUnderWay';
import { listCharacterNames } from '../../../src/main/services/ingestion/inference/inferenceDossier';
import { listTasks, subscribeTaskUpdates } from '../../../src/main/services/tasks/taskRegistry';
import { AI_PROVIDERS } from '../../../src/shared/ai/constants';
import { narrateTask } from '../../../src/shared/tasks/taskNarration';
import type { TaskRecord } from '../../../src/shared/types/app/task';
import { TIERS } from '../services/lanes/standInProviders';
import { ask } from './handlerContext';
import { isTriage, madeUpBook, readPassage } from './passageReader';
import {
  approveAll,
  book,
  candidates,
  duringExtraction,
  extractions,
  fileWith,
  first,
  main,
  NOW,
  other,
  PEOPLE,
  readingForEachTest,
  standIn,
  window,
} from './readingContext';

readingForEachTest();

const charactersInGraph = async () => (await main.graphClient.query('MATCH (c:Character) RETURN c.name')).length;

// The preflight comes first because its figures are the promise the run is held to: as many
// chunks, and as many triage requests, as the sheet announced.
test.each(AI_PROVIDERS)('%s reads a book once, and it is promoted into facts that quote it', async (provider) => {
  const options = { provider, hand: 'author', who: { who: 'author' } };
  const sheet = await ask(NOW, 'ingestion:preflight', book, false, { provider });
  const summary = await ask(NOW, 'ingestion:runFunnel', book, options);
  expect(summary).toMatchObject({ chunks: sheet.chunks, extraction: { candidatesCreated: PEOPLE, chunksFailed: 0 } });
  expect(standIn.questions.filter(isTriage)).toHaveLength(sheet.triageRequests);
  // Reading with ollama starts without a question to the user, while the other providers need one
  // yes for the whole run.
  expect(window.ask).toHaveBeenCalledTimes(provider === 'ollama' ? 0 : 1);
  const [run] = await ask(NOW, 'ingestion:listRuns');
  const modelsUsed = [TIERS[provider].triage, TIERS[provider].extraction];
  expect(run).toMatchObject({ id: listTasks()[0]?.id, provider, state: 'done', disposition: 'canon', modelsUsed });
  expect(run?.inputTokens).toBeGreaterThan(0);

  // Both records are emptied here, so that what is counted below belongs to the second reading
  // alone.
  standIn.reset();
  window.ask.mockClear();
  // Names the stored document instead of the file. All its passages have been answered, so neither
  // the provider nor the user may be asked again, yet the run still leaves a task that says so.
  await ask(NOW, 'ingestion:runFunnel', '', { ...options, documentId: run?.documentId ?? '' });
  expect([standIn.questions, window.ask.mock.calls]).toEqual([[], []]);
  expect(narrateTask(listTasks()[0] as TaskRecord, 0)).toMatchObject({
    detail: 'No passage was left to read.',
    ready: false,
  });
  expect(await ask(NOW, 'documents:whoFor', { filePath: book })).toEqual({
    prior: { who: 'author', whoName: null },
    scannedName: 'Ada Quill',
  });

  await approveAll();
  expect(await ask(NOW, 'ingestion:promote')).toMatchObject({ promoted: PEOPLE, errors: [] });
  const facts = listCharacterNames().flatMap((name) => listFactsForSubject('character', name));
  // Evidence that does not slice back is filtered out before counting, so a quotation that has
  // come loose from its text makes the number fall short of PEOPLE.
  expect(facts.flatMap(({ evidence }) => evidence).filter(slicesBack)).toHaveLength(PEOPLE);
  expect(await charactersInGraph()).toBe(PEOPLE);
});

/**
 * SQLite keeps the limit at the present size when asked for less, so what is stored stays readable
 * and the first write that needs a new page fails.
 */
const fillDisk = () => getRawDatabase().pragma('max_page_count = 1'); // no less than it has

test.each<{ task: string; begin: () => Promise<unknown> }>([
  {
    task: 'reading',
    // The disk fills up only once the first extraction is under way, so the failure strikes a task
    // that has already begun.
    begin() {
      duringExtraction(1, async () => fillDisk());
      return ask(NOW, 'ingestion:runFunnel', book, { hand: 'author', who: { who: 'author' } });
    },
  },
  {
    task: 'map',
    begin: () =>
      runMapDoor(
        'Fiji',
        'basemap',
        () => {
          fillDisk();
          // Five characters repeated 100,000 times make 500,000, far more than the room left over
          // in pages the file already has.
          upsertPlace({ id: 'suva', name: 'Suva', placeKind: 'other', description: 'tide '.repeat(100_000) });
        },
        () => inShapes(0),
      ),
  },
])('a $task for which the disk has no room left says what to do', async ({ begin }) => {
  await expect(begin()).rejects.toThrow();
  expect(listTasks()[0]).toMatchObject({ state: 'failed', error: 'The disk is full. Make some room, then try again.' });
});

test('an inference that broke off says how many characters got an answer, and how to go on', async () => {
  setIngestProvider('ollama');
  await seedBible(main.graphClient);
  // Only the first answer is whole; from the second on they are cut off. An empty list of fields
  // still counts as an answer, hence 1 of 3.
  standIn.reset({ answer: (_, number) => ({ json: { fields: [] }, cutOff: number > 1 }) });
  await ask(NOW, 'ingestion:infer');
  const [task] = listTasks();
  expect(task && narrateTask(task, Date.now())).toMatchObject({
    headline: expect.stringContaining('1 of 3 characters'),
    detail: expect.stringContaining('go on with the others'),
  });
});

test.each([
  ['ollama', 'To go on later, read the same file again'],
  // Later than this its answers are fetched at the next start.
  ['anthropic', 'A part of your story is on its way to be read. It would be lost'],
] as const)('closing while %s is asked about a passage says what it would cost: %s', async (provider, loss) => {
  setIngestProvider(provider);
  const details: (string | undefined)[] = [];
  // Stands in for the window by putting the close question at once, while the passage is still
  // out. With no question to show it would push undefined, and the comparison below would fail.
  const beforeLeaving: DesktopWindow['beforeLeaving'] = (ask) => details.push(ask('close')?.detail);
  duringExtraction(1, async () => guardWorkUnderWay({ beforeLeaving } as DesktopWindow));
  await ask(NOW, 'ingestion:runFunnel', book);
  expect(details).toEqual([expect.stringContaining(loss)]);
});

test('a cancelled reading answers nothing, and the next asks only for the rest', async () => {
  // Cancelling during the third extraction leaves two answers behind, which is the 2 that
  // extractReplayed must show later.
  duringExtraction(3, () => ask(NOW, 'task:cancel', listTasks()[0]?.id ?? ''));
  expect(await ask(NOW, 'ingestion:runFunnel', book)).toBeNull();
  expect([listTasks(), await ask(NOW, 'ingestion:listRuns')]).toMatchObject([
    [{ state: 'cancelled' }],
    [{ state: 'cancelled' }],
  ]);
  // Has to be taken before the reset below, which empties the list of questions.
  const answered = extractions().slice(0, 2);
  // Another document is read in between, so the answers must be found again even though the book
  // was not the last thing read.
  await ask(NOW, 'ingestion:runFunnel', fileWith('notes.md', 'The *kelm* is a tide that never turns. '.repeat(20)));

  standIn.reset();
  const sheet = await ask(NOW, 'ingestion:preflight', book);
  expect(sheet).toMatchObject({ extractReplayed: 2, extractOutdated: 0, readHistory: { lines: [] } });
  await ask(NOW, 'ingestion:runFunnel', book);
  // Questions are matched by their user text: none of the two already answered may be sent a
  // second time.
  expect(standIn.questions.filter(({ user }) => answered.some((earlier) => earlier.user === user))).toEqual([]);
  expect(await candidates()).toHaveLength(PEOPLE);
});

test('only what is asked again is called a repeat, and neither the rest of a text nor a text that is read', async () => {
  // The question is already on the list when its answer is made, so a length of 1 means the first
  // extraction. That one fails and the rest are read as usual.
  standIn.script.answer = (question) =>
    !isTriage(question) && extractions().length === 1 ? { error: 'out of memory' } : readPassage(question);
  expect(await ask(NOW, 'ingestion:runFunnel', book)).toMatchObject({ extraction: { chunksFailed: 1 } });
  const repeats = async (force: boolean) =>
    (await ask(NOW, 'ingestion:preflight', book, force)).readHistory.repeats.length > 0;
  // Unforced, only the failed passage is left to ask, which is no repeat. Forced, the passages
  // already answered would be asked again, and that is.
  expect([await repeats(false), await repeats(true)]).toEqual([false, true]);
  await ask(NOW, 'ingestion:runFunnel', book);
  expect([await repeats(false), await repeats(true)]).toEqual([false, true]);
});

test('a reading and a promotion stay with their series when another is opened half-way', async () => {
  duringExtraction(2, () => ask(NOW, 'series:switch', other.id));
  await ask(NOW, 'ingestion:runFunnel', book);
  // The other series is open now and must have received neither the candidates nor the run.
  expect([await candidates(), await ask(NOW, 'ingestion:listRuns')]).toEqual([[], []]);

  await ask(NOW, 'series:switch', first.id);
  expect(await approveAll()).toBe(PEOPLE);
  // Not awaited, so that the loop below can give way to it until two characters exist and the
  // switch lands in its midst.
  const promotion = ask(NOW, 'ingestion:promote');
  while (listCharacterNames().length < 2) await new Promise(setImmediate);
  await ask(NOW, 'series:switch', other.id);
  expect(await promotion).toMatchObject({ promoted: PEOPLE });
  expect([listCharacterNames(), await charactersInGraph()]).toEqual([[], 0]);
  // Reads the first series from its own file while the other is open, to show that the passages
  // were indexed where they belong.
  const passages = readSeriesFile(first.dbPath, () => searchAll('"worked as"', { entityType: 'prose' }));
  expect(passages.length).toBeGreaterThan(0);
  await ask(NOW, 'series:switch', first.id);
  expect(listCharacterNames()).toHaveLength(PEOPLE);
});

test('promotions of a series take turns, and report a few times however many steps they make', async () => {
  await ask(NOW, 'ingestion:runFunnel', fileWith('crowd.md', madeUpBook({ peopleAChapter: 50, wordsAParagraph: 30 })));
  await approveAll();
  let mostAtOnce = 0;
  // Looks at the tasks on each update, so two promotions running side by side would raise the
  // maximum to 2.
  subscribeTaskUpdates(() => {
    mostAtOnce = Math.max(mostAtOnce, listTasks().filter(({ state }) => state === 'running').length);
  });
  const summaries = await Promise.all([ask(NOW, 'ingestion:promote'), ask(NOW, 'ingestion:promote')]);
  // The promotion that goes first takes all 200 entries, and the one that waited finds none left.
  expect([mostAtOnce, ...summaries.map(({ batchSize }) => batchSize)]).toEqual([1, 200, 0]);
  const task = listTasks().find(({ intent }) => intent?.count === 200);
  expect(task).toMatchObject({ error: '200 promoted, 0 unpromotable, 0 failed', outcome: { noun: 'entries added' } });
  const log = readFileSync(task?.logPath ?? '', 'utf8');
  expect(log).toContain('200 of 200 — character');
  // One line for each entry would make at least 200, so progress has to be reported in larger
  // strides.
  expect(log.split('\n').length).toBeLessThan(200);
});

test('a long promotion ends with a full graph, and a save in the midst of its History stays the newest', async () => {
  const names = Array.from({ length: 1_000 }, (_, at) => `Sailor ${at}`);
  const approved = {
    candidateType: 'character',
    status: 'approved',
    qualityGrade: 'high',
    relevanceGrade: 'high',
  } as const;
  inTransaction(() => names.map((name) => insertCandidate({ ...approved, title: name, payload: { name } })));
  const promotion = ask(NOW, 'ingestion:promote');
  // The place stays 0 until the first History entry is written. The save that follows goes to the
  // last name, whose own entry is the likeliest to be still outstanding.
  while (lastRecordSavePlace() === 0) await new Promise(setImmediate);
  await ask(NOW, 'writing:updateCharacter', 'Sailor 999', { occupation: 'pilot' });
  await promotion;
  expect(await charactersInGraph()).toBe(names.length);
  expect(latestRecordSave('character', 'Sailor 999')).toMatchObject({ snapshot: { occupation: 'pilot' } });
  // The last sailor is left out because the author's save adds to his History; the others have
  // exactly the entry of the promotion.
  expect(names.slice(0, -1).filter((name) => listRecordSaves('character', name).length !== 1)).toEqual([]);
});

test('what is declined or refused leaves no task and no run, and sends nothing', async () => {
  setIngestProvider('anthropic');
  // Here 0 is the answer that declines; the later tests use 1 for a yes.
  window.ask.mockResolvedValue(0);
  expect(await ask(NOW, 'ingestion:runFunnel', book)).toEqual({ cancelled: true });
  expect(window.ask.mock.lastCall?.[0].detail).toMatch(/book\.md is \d+ chunks of text\./);
  expect(await ask(NOW, 'ingestion:runFunnel', '', { documentId: 'gone' })).toMatchObject({
    why: expect.stringContaining('not in the series that is open now'),
  });
  await expect(ask(NOW, 'ingestion:runFunnel', fileWith('empty.txt', ''))).rejects.toThrow('is empty');
  // Null is a file dialog closed without a choice. The other two are files of a kind that is not
  // read, and are met with the same null.
  for (const picked of [null, fileWith('book.pdf', '%PDF'), fileWith('notes.html', '<p>Notes</p>')]) {
    window.chooseFile.mockResolvedValue(picked);
    for (const channel of ['ingestion:runFunnel', 'ingestion:pickSource', 'authorship:prepareImport'] as const) {
      expect(await ask(NOW, channel)).toBeNull();
    }
  }
  expect([listTasks(), await ask(NOW, 'ingestion:listRuns'), standIn.questions]).toEqual([[], [], []]);
});

test('consolidation and inference are asked about only when they have something to send', async () => {
  setIngestProvider('anthropic');
  window.ask.mockResolvedValue(0);
  // The window would decline if asked, so an ordinary summary instead of "cancelled" shows that no
  // question came up.
  expect(await ask(NOW, 'ingestion:consolidate')).toMatchObject({ clusters: 0 });
  expect(await ask(NOW, 'ingestion:infer')).toMatchObject({ factsWritten: 0 });
  expect(
    listTasks()
      .map(({ outcome }) => outcome?.noun)
      .sort(),
  ).toEqual(['duplicates merged', 'new details']);
  const headlines = new Set(listTasks().map((task) => narrateTask(task, Date.now()).headline));
  expect([...headlines]).toEqual(['That finished, but nothing new came out of it']);

  // Read with ollama because the window still declines, and another provider would have to ask
  // first.
  await ask(NOW, 'ingestion:runFunnel', book, { provider: 'ollama' });
  await approveAll();
  await ask(NOW, 'ingestion:promote');
  for (const title of ['Mara Vance', 'Mara']) {
    insertCandidate({ candidateType: 'character', title, qualityGrade: 'high', relevanceGrade: 'high' });
  }
  standIn.reset();
  expect(await ask(NOW, 'ingestion:consolidate')).toEqual({ cancelled: true });
  expect(await ask(NOW, 'ingestion:infer')).toEqual({ cancelled: true });
  // Comparing the whole list of calls also proves that nothing earlier in this test asked a
  // question.
  expect(window.ask.mock.calls.map(([{ detail }]) => detail)).toEqual([
    expect.stringContaining('1 group of look-alike names'),
    expect.stringContaining(`no more than ${PEOPLE} characters`),
  ]);
  expect(standIn.questions).toEqual([]);

  // An answer that was cut off is none, whereas "nothing to merge" is one.
  await seedBible(main.graphClient);
  window.ask.mockResolvedValue(1);
  standIn.reset({ answer: () => ({ json: {}, cutOff: true }) });
  await expect(ask(NOW, 'ingestion:consolidate')).rejects.toThrow('nothing was merged');
  await expect(ask(NOW, 'ingestion:infer')).rejects.toThrow('nothing was inferred');
  // One answer serves both jobs: groups for the consolidation, fields for the inference. A group
  // with a single member is a valid reply that merges nothing, so clusters is 1 and consolidated
  // 0.
  standIn.reset({
    answer: () => ({ json: { groups: [{ canonical_title: 'Mara', member_indexes: [0] }], fields: [] } }),
  });
  expect(await ask(NOW, 'ingestion:consolidate')).toMatchObject({ clusters: 1, consolidated: 0 });
  expect(await ask(NOW, 'ingestion:infer')).toMatchObject({ factsWritten: 0 });
});

test('a yes pays for what the question has counted, whatever comes up while it stands open', async () => {
  setIngestProvider('anthropic');
  standIn.reset({ answer: () => ({ json: { groups: [{ canonical_title: 'Mara', member_indexes: [0] }] } }) });
  const namesakes = (...titles: string[]) =>
    titles.map((title) =>
      insertCandidate({ candidateType: 'character', title, qualityGrade: 'high', relevanceGrade: 'high' }),
    );
  namesakes('Mara Vance', 'Mara');
  // The second pair of namesakes arrives while the question is open. The array is truthy, so the
  // expression yields 1, a yes, and only the pair counted before may be sent.
  window.ask.mockImplementationOnce(async () => namesakes('Tom Reed', 'Tom') && 1);
  await ask(NOW, 'ingestion:consolidate');
  expect(standIn.questions).toHaveLength(1);

  upsertCharacterProfile({ name: 'Mara' });
  window.ask.mockImplementationOnce(() => seedBible(main.graphClient).then(() => 1));
  expect(await ask(NOW, 'ingestion:infer')).toMatchObject({ subjectsConsidered: 1, errors: [] });
  // The list was not reset, so this is still the consolidation's question: the characters seeded
  // during the second one sent nothing.
  expect(standIn.questions).toHaveLength(1);
});

test("another's version is a proposal until the author accepts it", async () => {
  for (const [hand, trade] of [
    ['author', 'pilot'],
    ['third_party', 'smuggler'],
  ]) {
    // Both texts are the same book but for the trade, so they make rival claims about one
    // character.
    const text = madeUpBook({ chapters: 1, peopleAChapter: 1 }).replace('pilot', trade ?? '');
    await ask(NOW, 'ingestion:runFunnel', fileWith(`${hand}.md`, text), { hand });
    await approveAll();
    await ask(NOW, 'ingestion:promote');
  }
  const [name = ''] = listCharacterNames();
  // Takes the first occupation fact listed and counts on its being the proposal: accepting it must
  // displace "pilot".
  const factId = listFactsForSubject('character', name).find(({ field }) => field === 'occupation')?.id ?? '';
  expect(await ask(NOW, 'bible:acceptProposedFact', { factId })).toMatchObject({
    accepted: true,
    supersededValue: 'pilot',
  });
});

test('rulings on thousands of candidates reach all of them, and no other', async () => {
  const candidate = {
    candidateType: 'prop',
    qualityGrade: 'low',
    relevanceGrade: 'low',
    payload: { name: 'Oar' },
  } as const;
  // One transaction for 5,002 inserts. The first is kept apart and the remaining 5,001 are ruled
  // on together.
  const [kept = '', ...others] = inTransaction(() => Array.from({ length: 5_002 }, () => insertCandidate(candidate)));
  await ask(NOW, 'ingestion:updateCandidate', kept, { title: 'The oar' });
  await ask(NOW, 'ingestion:updateStatus', kept, 'approved');
  // A bare id where a list is expected must change nothing; the cast is there to get it past the
  // type check.
  expect(await ask(NOW, 'ingestion:updateStatusBulk', kept as never, 'rejected')).toBe(0);
  expect(await ask(NOW, 'ingestion:updateStatusBulk', others, 'likely-unrelated')).toBe(others.length);
  expect(await ask(NOW, 'ingestion:prune')).toBe(others.length);
  // Matching against a list of one also checks the length, so the prune has spared the approved
  // candidate and nothing else.
  expect(await candidates()).toMatchObject([{ id: kept, title: 'The oar', status: 'approved' }]);
  expect(await ask(NOW, 'ingestion:getCandidate', kept)).toMatchObject({ payload: { name: 'Oar' } });
});

test('sample candidates replace each other, can be promoted, and stay out of an installed application', async () => {
  await ask(NOW, 'ingestion:seedDev');
  await ask(NOW, 'ingestion:seedDev');
  // Seeding twice gives 7 and not 14, so the second set has taken the place of the first.
  expect(await candidates()).toHaveLength(7);
  expect(await ask(NOW, 'ingestion:promote')).toMatchObject({ batchSize: 2, promoted: 2 });
  // Only the packaged flag is changed; the rest of the installation is carried over.
  setInstallation({ ...getInstallation(), isPackaged: true });
  await expect(ask(NOW, 'ingestion:seedDev')).rejects.toThrow('only offered in development');
});
