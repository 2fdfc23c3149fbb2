import { expect, test } from 'vitest';
import { listSectionsForBook } from '../../../src/main/db/queries/sections/sections';
import { recordRoute } from '../../../src/shared/app/links';
import type { SearchHit } from '../../../src/shared/types/knowledge/search';
import { heldBack } from '../kit';
import { openAt } from '../roomBackend';

test('one query searches every list, and ticks outlast it', async () => {
  const { page, press, see } = await openAt('/writers-room');
  const search = page.getByRole('searchbox');
  await search.fill('a');
  await see('5 match in 2 of 9 lists.');
  await page.getByLabel('Include Ada in the brief').click();
  await page.getByLabel('Include Cora in the brief').click({ modifiers: ['Shift'] });
  await search.fill('cor');
  await see('3 chosen · shift-click a box to select a range');
  await press('Clear these');
  await press('Select all 1 shown');
  await see('1 chosen · shift-click a box to select a range');

  await page.getByLabel('Lists shown').getByRole('button', { name: 'Characters' }).click();
  await see('Every list is switched off. Turn one back on below.');
  await search.fill('gold');
  await see('Nothing matches “gold”.');
  await search.fill('');
  await page.getByRole('region', { name: 'Props' }).waitFor();
  expect(await page.getByRole('region').getByRole('button', { expanded: true }).count()).toBe(0);
});

test('each search begins at the top of a list that was scrolled', async () => {
  const { page } = await openAt('/writers-room', {
    'writing:getRoles': () => Array.from({ length: 300 }, (_, at) => ({ name: `Sailor ${at}`, content: '' })),
  });
  await page.getByRole('region', { name: 'Roles' }).getByRole('button', { name: 'Roles 300' }).click();
  const place = (scrollTo?: number) =>
    page.getByRole('list', { name: 'Roles' }).evaluate((list, top) => {
      const box = list.parentElement as HTMLElement;
      if (top) box.scrollTop = top;
      return box.scrollTop;
    }, scrollTo);
  for (const query of ['s', 'sa', '']) {
    expect(await place(3000)).toBe(3000);
    await page.getByRole('searchbox').fill(query);
    await expect.poll(() => place()).toBe(0);
  }
});

test('a link waits for the graph, opens its record each time it is followed, and leaves the address', async () => {
  const link = `${recordRoute('reference', 'Tides: a table')}&keep=1`;
  const { page, push, press, see } = await openAt(link, { 'graph:getState': () => 'disconnected' });
  await page.getByRole('tab', { name: 'Chapter chat' }).click();
  await see('The knowledge base isn’t loaded yet.');
  // The page has its first answer by then, which would otherwise pass for later news.
  await page.getByText('The knowledge base isn’t loaded, so').waitFor();
  await push('neo4j:stateChanged', 'connected');
  for (const _ of ['waiting', 'again']) {
    await page.getByRole('dialog', { name: 'Tides: a table' }).waitFor();
    await page.waitForURL(/#\/writers-room\?keep=1$/);
    await page.keyboard.press('Escape');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await push('ready:navigate', link);
  }
  await press('Cancel');
  await push('ready:navigate', recordRoute('character_profile', 'ada'));
  await see(`Couldn't open character_profile "ada" — not found in this series.`);
});

test('a delete that fails says why and can be tried again', async () => {
  const { page, see } = await openAt('/writers-room', {
    'writing:deleteCharacter': () => Promise.reject(new Error('The disk is full.')),
  });
  await page.getByRole('searchbox').fill('bram');
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  const confirm = page.getByRole('dialog').getByRole('button', { name: 'Delete' });
  await confirm.click();
  await see('The disk is full.');
  expect(await confirm.isEnabled()).toBe(true);
});

test('a reading of the bible that was begun before a delete does not bring the record back', async () => {
  const slow = heldBack();
  let readings = 0;
  let roles = ['Cook', 'Mate'];
  const { page, push } = await openAt('/writers-room', {
    'writing:getRoles': () => roles.map((name) => ({ name, content: '' })),
    'writing:getEvents': async () => {
      readings += 1;
      if (readings === 2) await slow.until;
      return [];
    },
    'writing:deleteRole': (name) => {
      roles = roles.filter((other) => other !== name);
    },
  });
  const button = (name: string) => page.getByRole('region', { name: 'Roles' }).getByRole('button', { name });
  await button('Roles 2').click();
  await push('writing:draftSaved', { filename: 'harbour.md', episodeNumber: 1, version: 1, stage: 'draft' });
  await expect.poll(() => readings).toBe(2);
  await button('Delete').first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await button('Roles 1').waitFor();
  // Only a reading that was begun after the delete finds these too.
  roles.push('Pilot', 'Smith');
  slow.arrive();
  await button('Roles 3').waitFor();
});

test('after a delete by key the focus stays in the list, at its heading or in the search that found the last row', async () => {
  let roles = ['Cook', 'Mate', 'Pilot', 'Smith'];
  const { page } = await openAt('/writers-room', {
    'writing:getRoles': () => roles.map((name) => ({ name, content: '' })),
    'writing:deleteRole': (name) => {
      roles = roles.filter((other) => other !== name);
    },
  });
  const button = (name: string) => page.getByRole('region', { name: 'Roles' }).getByRole('button', { name });
  const confirm = () => page.getByRole('dialog').getByRole('button', { name: 'Delete' }).press('Enter');
  const search = page.getByRole('searchbox');
  await search.fill('smith');
  await button('Delete').press('Enter');
  await confirm();
  await search.and(page.locator(':focus')).waitFor();
  await search.fill('');

  await button('Roles 3').press('Enter');
  await button('Mate').focus();
  for (const next of ['Pilot', 'Cook', 'Roles 0']) {
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await confirm();
    await button(next).and(page.locator(':focus')).waitFor();
  }
});

test('a book has one chapter in planning, and one with prose can no longer be cancelled', async () => {
  const { bookId, page, push, press, see } = await openAt('/writers-room');
  const titles = () => listSectionsForBook(bookId).map(({ title }) => title);
  await press('+ New chapter');
  await see('✓ Characters (5)');
  await press('+ New chapter');
  await press('Cancel Planning');
  expect(titles()).toEqual(['Harbour', 'Chapter 2 (Planning)']);
  await press('Delete');
  await see('Select a chapter to start writing.');
  expect(titles()).toEqual(['Harbour']);

  await press('+ New chapter');
  await press('Open this chapter');
  await press('Edit');
  await page.getByLabel('Prose').fill('The tide was late.');
  await press('Save');
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor();
  await push('ready:navigate', '/writers-room');
  await see('drafting');
  expect(await page.getByRole('button', { name: 'Cancel Planning' }).count()).toBe(0);
});

test('the search shows only the newest answer, keeps it for the way back, and drops it with its series', async () => {
  const [slow, asked] = [heldBack(), [] as string[]];
  const { page, push, see } = await openAt('/search', {
    'search:query': async (query): Promise<SearchHit[]> => {
      asked.push(query);
      if (query === 'fog') await slow.until;
      return [{ entityType: 'prose', entityKey: query, title: `About ${query}`, snippet: '', rank: 0 }];
    },
  });
  const box = page.getByRole('textbox');
  await box.fill('fog');
  await expect.poll(() => asked).toEqual(['fog']);
  await box.fill('tide');
  await see('About tide');
  slow.arrive();

  await push('ready:navigate', '/writers-room');
  await see('Knowledge Base');
  await push('ready:navigate', '/search');
  await see('About tide');
  expect(asked).toEqual(['fog', 'tide']);

  await page.evaluate("taleweft.series.create({ name: 'Another' })");
  await expect.poll(() => asked).toEqual(['fog', 'tide', 'tide']);
});

test('a search that found more than it shows says so, and how to see the rest', async () => {
  const { page, see } = await openAt('/search', {
    'search:query': (query, { limit = 0, entityType } = {}): SearchHit[] => {
      const hit = { entityType: 'secret', entityKey: query, title: query, snippet: '', rank: 0 } as const;
      return Array(entityType ? 100 : limit).fill(hit);
    },
  });
  await page.getByRole('textbox').fill('fog');
  await see('100 results. There are more: choose a kind above to see them.');
  await page.getByText('Secret', { exact: true }).first().click();
  await see('100 results in Secret');
  expect(await page.getByText('There are more').count()).toBe(0);
});
