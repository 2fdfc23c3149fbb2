import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type DesktopWindow, secretStoreOf } from '../../../desktop';
import { getRawDatabase } from '../../../src/main/db/database';
import { upsertFact } from '../../../src/main/db/queries/facts/bibleFacts';
import { enqueueCitationReview } from '../../../src/main/db/queries/facts/citationReviewQueue';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { storeText } from '../../../src/main/runs/kit/citedText';
import { providerKeyEnvNames } from '../../../src/main/runs/kit/gateEnvNeutral';
import { STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../../src/main/services/ai/apiKey';
import { setInstallation } from '../../../src/main/services/app/installation';
import { subscribeTaskUpdates } from '../../../src/main/services/tasks/taskRegistry';
import { narrateTask } from '../../../src/shared/tasks/taskNarration';
import type { TaskRecord } from '../../../src/shared/types/app/task';
import { TIERS } from '../services/lanes/standInProviders';
import { ask, openHandlerContext } from './handlerContext';
import { standInForEachTest } from './providerContext';

const standIn = standInForEachTest();
let main: Awaited<ReturnType<typeof openHandlerContext>>;

beforeEach(async () => {
  main = await openHandlerContext();
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets: secretStoreOf(null) });
});
afterEach(() => main.close());

/** More switches than any page has seen: the request goes to the series now open. */
const NOW = 99;
const BOOK = 'The gulls 🐦 cried. Mara took the helm at dawn. The tide turned.';

test('a re-scan is paid for once, shows as a task, and its answer stays with the book that it began in', async () => {
  const model = TIERS.google.extraction;
  for (const name of providerKeyEnvNames('google')) vi.stubEnv(name, STAND_IN_KEYS.google);
  setModelTiers('google', TIERS.google);
  setIngestProvider('google');
  const glass = await ask(NOW, 'series:create', { name: 'Glass' });
  const salt = await ask(NOW, 'series:create', { name: 'Salt' });
  const claim = { claimKey: 'helm', subjectKind: 'character', subjectRef: 'Mara', field: 'occupation' };
  const passage = storeText('Salt', BOOK, 'hash').cite(BOOK);
  const rowId = enqueueCitationReview({ ...claim, ...passage, claim: 'Mara steered the ship.' }) ?? '';
  const dialog = vi.fn<DesktopWindow['ask']>().mockResolvedValue(1);
  getHandlerContext().window.ask = dialog;
  const ended: TaskRecord[] = [];
  subscribeTaskUpdates((task) => task.state !== 'running' && ended.push(task));

  expect(await ask(NOW, 'citations:rescan')).toMatchObject({ ran: false, reason: 'nothing-requested' });
  await ask(NOW, 'citations:disposition', { ids: [rowId], verdict: 'rescan_requested' });
  const preview = { provider: 'google', model, eligible: 1, alreadyScanned: 0 };
  expect(await ask(NOW, 'citations:rescanPreview')).toEqual(preview);
  expect([dialog.mock.calls, standIn.seen]).toEqual([[], []]);

  dialog.mockResolvedValueOnce(0);
  const declined = ask(NOW, 'citations:rescan');
  await expect(ask(NOW, 'citations:rescan')).rejects.toThrow('being read again already');
  expect(await declined).toMatchObject({ ran: false, reason: 'cancelled' });
  expect(standIn.questions).toEqual([]);

  standIn.reset({ answer: () => ({ error: 'out of order' }) });
  await expect(ask(NOW, 'citations:rescan')).rejects.toThrow('out of order');
  standIn.reset({ answer: () => ({ json: { answers: [] } }) });
  expect(await ask(NOW, 'citations:rescan')).toMatchObject({ ran: true, asked: 1, answered: 0 });

  standIn.reset({ answer: () => ({ json: { answers: [{ row_id: rowId, quote: 'Mara took the helm' }] } }) });
  dialog.mockImplementationOnce(() => ask(NOW, 'series:switch', glass.id).then(() => 1));
  expect(await ask(NOW, 'citations:rescan')).toMatchObject({ ran: true, asked: 1, placed: 1 });
  expect(main.pushes.map(([event]) => event)).not.toContain('writing:savedElsewhere');

  await ask(NOW, 'series:switch', salt.id);
  const [row] = await ask(NOW, 'citations:list', { state: 'all' });
  expect(row).toMatchObject({ claim: 'Mara steered the ship.', candidates: [{ quote: 'Mara took the helm' }] });
  expect(await ask(NOW, 'citations:rescanPreview')).toEqual({ ...preview, eligible: 0, alreadyScanned: 1 });
  const task = { kind: 'rescan', series: 'Salt', title: `Re-scan citations with ${model}`, cancellable: false };
  expect(ended).toMatchObject([
    { ...task, state: 'done', outcome: { count: 0 } },
    { ...task, state: 'cancelled' },
    { ...task, state: 'failed', error: expect.stringContaining('out of order') },
    { ...task, state: 'failed', error: expect.stringContaining('answered for none') },
    { ...task, state: 'done', stage: 'rescan', outcome: { count: 1, noun: 'passage' } },
  ]);
  const [nothingToRead, , , , read] = ended.map((one) => narrateTask(one, Date.now()).headline);
  expect(nothingToRead).toBe('That finished, but nothing new came out of it');
  expect(read).toMatch(/^The other model has read those passages.* 1 passage$/);
});

test('where no model is chosen, the preview says so and counts nothing', async () => {
  const { reason, ...preview } = await ask(NOW, 'citations:rescanPreview');
  expect(preview).toMatchObject({ model: '', eligible: 0, alreadyScanned: 0 });
  expect(reason).toBeTruthy();
  await expect(ask(NOW, 'citations:rescan')).rejects.toThrow(reason);
});

test('a Chinese quote that an earlier version refused is found at the next opening, and sought once', async () => {
  const glass = await ask(NOW, 'series:create', { name: 'Glass' });
  const salt = await ask(NOW, 'series:create', { name: 'Salt' });
  const passage = storeText('Salt', '八戒道：“哥哥，前面有座山。”', 'hash').cite('八戒道：“哥哥，前面有座山。”');
  const cite = (field: string, quote: string) =>
    upsertFact({
      subjectKind: 'character',
      subjectRef: '八戒',
      field,
      assertedValue: quote,
      origin: 'revealed',
      confidence: 'high',
      evidence: [{ ...passage, quote, locator: 'human_review' }],
    });
  async function openAgain(): Promise<unknown[]> {
    for (const { id } of [glass, salt]) await ask(NOW, 'series:switch', id);
    return (await ask(NOW, 'citations:list', { state: 'all' })).map(({ claim, state }) => [claim, state]);
  }
  cite('role', '哥哥前面有座山');
  expect(await openAgain()).toEqual([['哥哥前面有座山', 'open']]);
  // So an earlier version leaves a passage.
  getRawDatabase().exec(`
    INSERT INTO ingestion_chunks (id, document_id, ordinal, char_start, char_end, text, chunk_hash, words_hash)
    SELECT 'c', id, 0, 0, 1, '八', '', '' FROM documents`);
  expect(await openAgain()).toEqual([['哥哥前面有座山', 'recovered']]);
  cite('occupation', '前面有座山');
  expect(await openAgain()).toContainEqual(['前面有座山', 'open']);
});
