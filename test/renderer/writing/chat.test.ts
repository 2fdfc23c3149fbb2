import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { listSectionsForBook } from '../../../src/main/db/queries/sections/sections';
import { putTypedChapter } from '../../../src/main/db/queries/sections/typedChapters';
import { emptyArc } from '../../../src/shared/records/blankRecords';
import { newMessage, planningOpener } from '../../../src/shared/writing/conversation';
import { heldBack } from '../kit';
import { openAt } from '../roomBackend';
import { seriesNamed } from '../standIn';

const OPTIONS = ['Ford', 'Bridge', 'Reject'];

test('a new chapter shows its chat while the ghostwriter still works, and its question waits on any page', async () => {
  const [working, sent, answers] = [heldBack(), [] as string[][], [] as unknown[][]];
  const { page, push, press, see } = await openAt('/writers-room', {
    'writing:getStoryArcs': () => [{ ...emptyArc, name: 'Flood' }],
    'writing:send': async (...message) => {
      sent.push(message);
      await working.until;
      return true as const;
    },
    'writing:approve': (...answer) => void answers.push(answer),
  });
  await page.getByRole('searchbox').waitFor();
  await press('+ New chapter');
  await see(planningOpener(2));
  await see('Assistant: idle');
  await push('writing:stateChanged', { state: 'thinking' });
  await see('Writing...');
  await see('Assistant: thinking');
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
  await push('writing:approval', { id: 'r', question: 'Drown her?', context: '', options: ['Yes', 'No'], sceneId });
  await press('No');
  await expect
    .poll(() => answers)
    .toEqual([
      ['q', true, 'Bridge: at night'],
      ['r', false, undefined],
    ]);

  working.arrive();
  await page.getByLabel('Message').fill('  Thanks ');
  await page.keyboard.press('Enter');
  await expect.poll(() => sent.at(-1)).toEqual([sceneId, 'Thanks']);
});

test('a message that is not sent stays in its box, on other pages too, and is given up only on purpose', async () => {
  const { page, push, press } = await openAt('/writers-room', { 'writing:send': () => undefined });
  await page.getByLabel('Chapter', { exact: true }).selectOption({ index: 1 });
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  const box = page.getByLabel('Message');
  await box.fill('Who is at the ford?');
  await press('Send');
  await expect.poll(() => box.inputValue()).toBe('Who is at the ford?');
  expect(await page.getByRole('article').count()).toBe(0);

  await page.getByRole('tab', { name: 'Write from the bible' }).click();
  await push('ready:navigate', '/search');
  await page.getByRole('heading', { name: 'Search' }).waitFor();
  await push('ready:navigate', '/writers-room');
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  expect(await box.inputValue()).toBe('Who is at the ford?');

  await push('ready:navigate', '/');
  await page.getByRole('main').getByRole('button', { name: 'The Salt Road' }).click();
  await press('+ New Series');
  await page.getByRole('dialog').getByText('“Your message to the ghostwriter”').waitFor();
  await press('Discard');
  await press('Cancel');

  await push('ready:navigate', '/writers-room');
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  await box.fill('And the tide?');
  await push('ready:navigate', '/');
  await press('Delete “Chapter 1: Harbour”');
  await press('Delete');
  await page.getByRole('main').getByText('No chapters yet.').waitFor();
  await page.getByRole('main').getByRole('button', { name: 'The Salt Road' }).click();
  await press('+ New Series');
  await page.getByLabel('Display name').waitFor();
});

test('she types on while the ghostwriter answers, and a message that failed comes back in front of that', async () => {
  const answers = [heldBack(), heldBack()];
  const [first, second] = answers;
  const { page, push, press } = await openAt('/writers-room', {
    'writing:send': async () => void (await answers.shift()?.until),
  });
  const openChat = () => page.getByRole('tab', { name: 'Chapter chat' }).click();
  async function fail(answer = heldBack()): Promise<string> {
    answer.arrive();
    await page.getByText('Writing...').waitFor({ state: 'detached' });
    await page.keyboard.type('!');
    return page.getByLabel('Message').inputValue();
  }
  await page.getByLabel('Chapter', { exact: true }).selectOption({ index: 1 });
  await openChat();
  await page.getByLabel('Message').fill('What next?');
  await press('Send');
  await push('writing:stateChanged', { state: 'thinking' });
  await page.getByText('Writing...').waitFor();
  await page.keyboard.type('And');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowLeft');
  expect(await fail(first)).toBe('What next?\nAn!d');

  await page.keyboard.press('Enter');
  await page.getByRole('tab').first().click();
  await openChat();
  await page.getByLabel('Message').pressSequentially('Or');
  expect(await fail(second)).toBe('What next?\nAn!d\nOr!');
});

test('a chapter shows no message of another, however late it arrives', async () => {
  const slow = heldBack();
  let about = 'About';
  const { page, push, see } = await openAt('/writers-room/slow', {
    'writing:getHistory': async (id) => {
      if (id === 'slow') await slow.until;
      return [newMessage('user', id, `${about} ${id}`)];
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

  // What the other chapter was answered may belong to this one too, which has taken its place.
  about = 'All about';
  await push('writing:stateChanged', { state: 'idle' });
  await see('All about quick');
});

test('a question that was left unanswered stands open in the stored conversation', async () => {
  const { push, page } = await openAt('/writers-room/left', {
    'writing:getHistory': (id) => [
      {
        ...newMessage('assistant', id, ''),
        toolCalls: [
          { id: 'a', name: 'query_world', input: { query: 'MATCH' }, status: 'completed' },
          { id: 'b', name: 'request_approval', input: { question: 'Ford or bridge?' }, status: 'pending' },
        ],
      },
    ],
  });
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  await page.getByText('Ford or bridge?', { exact: true }).waitFor();
  await page.getByText('Write yours as a message').waitFor();
  expect(await page.getByText('MATCH').count()).toBe(0);
  // Asked again by a ghostwriter who still waits, it has its own card.
  const question = { id: 'q', question: 'Which way?', context: '', options: OPTIONS, sceneId: 'left' };
  await push('writing:approval', question);
  await expect.poll(() => page.getByText('Ford or bridge?').count()).toBe(0);
});

test.each([
  { prose: 'its prose from an earlier version', body: 'Fog.', typed: '' },
  { prose: 'words that were typed and never saved', body: '', typed: 'Fog.' },
])('a chapter in planning with $prose is not cancelled', async ({ body, typed }) => {
  const { bookId, page, press } = await openAt('/writers-room');
  const [{ id = '' } = {}] = listSectionsForBook(bookId);
  getRawDatabase().prepare("UPDATE chapters SET writing_status = 'planning', body_text = ?").run(body);
  if (typed) putTypedChapter(id, { title: 'Harbour', intent: '', body: typed });
  await press('+ New chapter');
  await press('Cancel Planning');
  await press('Delete');
  await page.getByText('This chapter has prose').waitFor();
  expect(listSectionsForBook(bookId)).toMatchObject([{ id, body }]);
});

test('a message that was never sent waits for its own series, and not for a copy with the same chapters', async () => {
  const sending = heldBack();
  const [salt, copy] = [seriesNamed('The Salt Road'), seriesNamed('Copy')];
  let open = salt;
  const { page, push, press } = await openAt('/writers-room', {
    'series:getActive': () => open,
    'writing:send': async () => void (await sending.until),
  });
  const box = page.getByLabel('Message');
  async function chatIn(series: typeof salt): Promise<void> {
    open = series;
    await push('series:switched', series);
    await page.getByRole('tab', { name: 'Chapter chat' }).click();
    await page.getByLabel('Chapter', { exact: true }).selectOption({ index: 1 });
    await box.waitFor();
  }
  await chatIn(salt);
  await box.fill('Who is at the ford?');
  await press('Send');
  await chatIn(copy);
  await box.fill('Nobody');
  sending.arrive();
  await page.keyboard.type('!');
  expect(await box.inputValue()).toBe('Nobody!');
  await chatIn(salt);
  await expect.poll(() => box.inputValue()).toBe('Who is at the ford?');
});
