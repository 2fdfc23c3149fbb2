import { afterAll, beforeAll, expect, test } from 'vitest';
import { at, plantPlace, plantScene, who } from '../../../src/main/runs/map/movementFixtures';
import { CHANNELS } from '../../../src/shared/types/ipc';
import { ask, openHandlerContext } from '../../main/ipc-handlers/handlerContext';
import { openGallery } from '../gallery/openGallery';

let context: Awaited<ReturnType<typeof openHandlerContext>>;

beforeAll(async () => {
  context = await openHandlerContext();
  await ask(0, 'series:create', { name: 'The Salt Road', description: '' });
  for (const [index, name] of ['Harbour', 'Tor', 'Weir'].entries()) plantPlace(name, [index, index]);
  const dated = (timeAnchor: string) => ({ timeAnchor, anchorKind: 'absolute_date' as const });
  plantScene(10, [who('Ann'), who('Bo'), at('Harbour')], { uncertain: true });
  plantScene(20, [who('Ann'), at('Harbour')], dated('1872-10-02'));
  plantScene(30, [who('Ann'), who('Bo'), at('Weir')], dated('1872-10-09'));
});
afterAll(() => context.close());

async function open(asked: Record<string, string> = {}) {
  const real = Object.keys(CHANNELS).map((channel) => [
    channel,
    (...args: []) => ask(1, channel as 'task:list', ...args),
  ]);
  const page = await openGallery('playback', asked, Object.fromEntries(real));
  await page.getByText('3 events').waitFor();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const position = async () => Number(await page.getByRole('slider').inputValue());
  return { page, button, position };
}

const castOf = async (eventId: string) =>
  (await ask(1, 'timeline:getEvent', eventId))?.participants.map(({ entityRef }) => entityRef).sort();

test('the story plays without drawing its page again, stops at its end and then starts over', async () => {
  const { page, button, position } = await open({ scene: 'Scene 20' });
  await page.getByText('Scrubbed to “Scene 20” — 2 movers on the globe.').waitFor();
  expect(await position()).toBe(20);
  await button('story time').click();
  await button('▶ Play').click();
  await page.getByText('Play: story time').waitFor();
  const renders = () => page.getByRole('heading', { level: 1 }).getAttribute('data-renders');
  const before = await renders();
  await expect.poll(position, { timeout: 10_000 }).toBeGreaterThan(20.5);
  expect(await renders()).toBe(before);

  await page.getByRole('slider').fill('29.9');
  await button('▶ Play').click();
  await page.getByText('scene 3/3').waitFor();
  await button('▶ Play').click();
  expect(await position()).toBeLessThan(20);
  expect((await ask(1, 'appearance:get')).sweepAxis).toBe('story-time');
});

test('a drop between scenes makes a new stop there, and the character that the bible lacks', async () => {
  const { page, button } = await open();
  await page.getByRole('slider').fill('25');
  await button('Drop Ann').click();
  await button('Tor').click();
  await button('Create scene').click();
  await page.getByText('Tor — Ann at Tor').waitFor();
  expect((await ask(1, 'timeline:participantOptions')).character).toEqual(['Ann']);
  await button('Undo create "Ann at Tor"').click();
  await page.getByText('3 events').waitFor();
});

test('a drop moves a stop, other writes leave the open form alone, and the last one to leave takes the scene along', async () => {
  const { page, button } = await open();
  await button('Drop Ann').click();
  await button('Tor').click();
  await page.getByLabel('Title').fill('Up the tor');
  await button('Confirm').click();
  await button('Undo edit "Scene 10"').waitFor();
  expect(await page.getByLabel('Title').inputValue()).toBe('Up the tor');
  await button('Save changes').click();
  await page.getByText('Tor — Up the tor').waitFor();
  expect(await page.getByLabel('Title').count()).toBe(0);
  expect((await ask(1, 'timeline:getEvent', 's10'))?.uncertain).toBe(false);

  await button('Remove Ann').click();
  await page.getByText('Ann has no stop at this scene.').waitFor();
  expect(await castOf('s10')).toEqual(['Bo', 'Tor']);
  await button('Click the stack').click();
  await button('Bo').click();
  await button('Move Bo…').click();
  await page.keyboard.press('Escape');
  await button('Move Bo…').waitFor();
  await button('Remove Bo').click();
  await button('Undo delete "Up the tor"').waitFor();
  expect(await castOf('s10')).toBeUndefined();
});
