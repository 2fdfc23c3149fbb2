import { afterAll, expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { listSectionsForBook } from '../../../src/main/db/queries/sections/sections';
import { emptyArc } from '../../../src/shared/records/blankRecords';
import { newMessage, planningOpener } from '../../../src/shared/writing/conversation';
import { closeBrowser, heldBack } from '../kit';
import { openAt } from '../roomBackend';

afterAll(closeBrowser);

const OPTIONS = ['Ford', 'Bridge', 'Reject'];

test('a new chapter shows its chat while the ghostwriter still works, and its question waits on any page', async () => {
  const [working, sent, answers] = [heldBack(), [] as string[][], [] as unknown[][]];
  const { page, push, press, see } = await openAt('/writers-room', {
    'writing:getStoryArcs': () => [{ ...emptyArc, name: 'Flood' }],
    'writing:send': (...message) => {
      sent.push(message);
      return working.until;
    },
    'writing:approve': (...answer) => void answers.push(answer),
  });
  await page.getByRole('searchbox').waitFor();
  await press('+ New chapter');
  await see(planningOpener(2));
  await see('Writing...');
  const sceneId = sent[0]?.[0] as string;

  await push('ready:navigate', '/search');
  await push('writing:message', { ...newMessage('assistant', sceneId, '<b>Ideas</b>'), modelId: 'qwen3:8b' });
  for (const status of ['executing', 'failed'] as const) {
    await push('writing:toolCall', { id: 'a', name: 'query_world', input: {}, status, error: 'No.', sceneId });
  }
  await push('writing:approval', { id: 'q', question: 'Which way?', context: '', options: OPTIONS, sceneId });
  await push('ready:navigate', '/writers-room');
  await see('<b>Ideas</b>');
  await press('failed query_world');
  await see('Error: No.');
  await page.getByLabel('Note').fill('at night');
  await press('Bridge');
  await expect.poll(() => page.getByText('Which way?').count()).toBe(0);
  expect(answers).toEqual([['q', true, 'Bridge: at night']]);

  working.arrive();
  await page.getByLabel('Message').fill('  Thanks ');
  await page.keyboard.press('Enter');
  await expect.poll(() => sent.at(-1)).toEqual([sceneId, 'Thanks']);
});

test('a chapter shows no message of another, however late it arrives', async () => {
  const slow = heldBack();
  const { page, push, see } = await openAt('/writers-room/slow', {
    'writing:getHistory': async (id) => {
      if (id === 'slow') await slow.until;
      return [newMessage('user', id, `About ${id}`)];
    },
  });
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  await push('ready:navigate', '/writers-room/quick');
  await see('About quick');
  slow.arrive();
  await push('writing:message', newMessage('assistant', 'slow', 'More about slow'));
  await push('writing:message', newMessage('assistant', 'quick', 'More about quick'));
  await see('More about quick');
  expect(await page.getByRole('article').count()).toBe(2);
});

test('a chapter that an earlier version left in planning with its prose is not cancelled', async () => {
  const { bookId, page, press } = await openAt('/writers-room');
  getRawDatabase().exec("UPDATE chapters SET writing_status = 'planning'");
  await press('+ New chapter');
  await press('Cancel Planning');
  await press('Delete');
  await page.getByText('This chapter has prose').waitFor();
  expect(listSectionsForBook(bookId)).toMatchObject([{ body: 'Fog.' }]);
});
