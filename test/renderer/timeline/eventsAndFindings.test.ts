import { afterAll, beforeAll, expect, test } from 'vitest';
import { at, plantPlace, plantScene, who } from '../../../src/main/runs/map/movementFixtures';
import type { SpatialFinding } from '../../../src/shared/types/audits/audit';
import { CHANNELS } from '../../../src/shared/types/ipc';
import { ask, openHandlerContext } from '../../main/ipc-handlers/handlerContext';
import { faultsOf } from '../faultsOf';
import { openGallery } from '../gallery/openGallery';
import type { Answers } from '../kit';
import { listenTo } from '../listenTo';

let context: Awaited<ReturnType<typeof openHandlerContext>>;

beforeAll(async () => {
  context = await openHandlerContext();
  await ask(0, 'series:create', { name: 'The Salt Road', description: '' });
  await ask(1, 'timeline:mintCharacters', ['Mara', 'Ned']);
  plantPlace('Dover', [51, 1]);
  plantPlace('Lima', [-12, -77]);
  const cast = [who('Mara'), who('Ned'), who('the crew'), who('the captain'), who('Dobbin')];
  plantScene(1, [...cast, at('Dover')], {
    id: 'derived:sceneprofile:quay',
    timeAnchor: '1805-06-12',
    anchorKind: 'absolute_date',
  });
  plantScene(2, [...cast, at('Lima')], { timeAnchor: '1805-06-13', anchorKind: 'absolute_date' });
});
afterAll(() => context.close());

/** An exhibit on the program's own handlers, but for `instead`. */
async function open(show: string, panels = '', instead: Answers = {}) {
  const real = Object.keys(CHANNELS).map((channel) => [
    channel,
    (...args: []) => ask(1, channel as 'task:list', ...args),
  ]);
  const page = await openGallery(show, { panels }, { ...Object.fromEntries(real), ...instead });
  return {
    page,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    sees: (text: string) => page.getByText(text).first().waitFor(),
  };
}

const eventsTitled = async (title: string) =>
  (await ask(1, 'timeline:assemble')).events.filter((event) => event.title === title);

test('typing outlasts the playhead, and each write is told in the History and undone in turn', async () => {
  const { page, button, sees } = await open('events');
  const position = page.getByLabel('Position');
  await button('Play on').click();
  await page.getByLabel('Title').fill(' Ball ');
  await button('Play on').click();
  await page.getByLabel('Name to add').selectOption('Mara');
  await button('Add').click();
  await page.getByLabel('Time anchor').fill('1805-06-14');
  await button('Create scene').click();
  await button('Edit').click();
  expect(await eventsTitled('Ball')).toMatchObject([
    { seqIndex: 20, uncertain: true, anchorKind: 'absolute_date', participants: [{ entityRef: 'Mara' }] },
  ]);

  await position.fill('');
  expect(await button('Save changes').isDisabled()).toBe(true);
  await position.fill('45');
  await button('Play on').click();
  await button('Save changes').click();
  await button('Undo edit "Ball"').waitFor();
  await button('Edit').click();
  await button('History (2)').click();
  await sees('Position: 20 → 45');
  expect(await faultsOf(page, 'editor')).toEqual([]);

  const heard = await listenTo(page);
  await heard();
  await button('Undo edit "Ball"').click();
  await button('Undo create "Ball"').waitFor();
  expect((await heard()).join(' ')).toContain('Now at: Undo create "Ball".');
  expect(await eventsTitled('Ball')).toMatchObject([{ seqIndex: 20 }]);
  await button('Undo create "Ball"').click();
  await button('Undo create "Ball"').waitFor({ state: 'detached' });
  expect(await eventsTitled('Ball')).toEqual([]);
});

test('a step that is refused leaves the way to the earlier ones', async () => {
  const { page, button, sees } = await open('events');
  await page.getByLabel('Title').fill('Duel');
  await button('Create scene').click();
  await button('Edit').click();
  await page.getByLabel('Title').fill('Duel at dawn');
  await button('Save changes').click();
  await button('Undo edit "Duel at dawn"').waitFor();
  const [duel] = await eventsTitled('Duel at dawn');
  await ask(1, 'timeline:setReveal', duel?.id ?? '', 3);
  await button('Undo edit "Duel at dawn"').click();
  await sees('has changed since that edit');
  await button('Undo create "Duel"').waitFor();
});

test('a refused write keeps the form, and one that only could not be read back closes it', async () => {
  let writes = 0;
  const { page, button, sees } = await open('events', '', {
    'timeline:createEvent': () =>
      writes++ === 0 ? Promise.reject(new Error('The disk is full.')) : { id: 'mine', volatile: false },
    'timeline:getEvent': () => Promise.reject(new Error('The series is locked.')),
  });
  await page.getByLabel('Title').fill('Trial');
  await button('Create scene').click();
  await sees('The disk is full.');
  await button('Create scene').click();
  await sees('The change was saved, but could not be read back: The series is locked.');
  expect(await page.getByLabel('Title').count()).toBe(0);
});

test('a movement finding is counted by what explains it, set aside under its own name and put back', async () => {
  const audit = await ask(1, 'map:audit');
  const found = audit.findings.find(({ entityRef }) => entityRef === 'Mara') as SpatialFinding;
  const crossVariant = { cause: 'variant-events' as const, refs: [], note: 'Two realities.' };
  const findings = [
    found,
    { ...found, id: 'variant', title: 'A variant', crossVariant },
    { ...found, id: 'aboard', title: 'Aboard', crossVariant, sameVessel: { frameId: 'gull', frameName: 'Gull' } },
  ];
  const { page, button, sees } = await open('audits', 'continuity', {
    'map:audit': () => ({ ...audit, findings }),
    'timeline:markNamedOnly': () => Promise.reject(new Error('Error: Cannot mark a character only named: it is gone.')),
  });
  await sees('2 findings · 1 explained');
  await sees('Across variants · 1');
  await sees('One vessel, drawn twice · 1');
  const card = page.getByRole('article', { name: found.title });
  await card.getByRole('button', { name: 'Mara is only named here' }).click();
  expect(await card.getByRole('alert').innerText()).toBe('Cannot mark a character only named: it is gone.');
  expect(await faultsOf(page, 'continuity')).toEqual([]);

  await card.getByRole('button', { name: 'Intended' }).click();
  await sees('1 finding · 1 set aside · 1 explained');
  await button('Not relevant — 1 finding you have set aside').click();
  await sees('Mara: Dover (scene 1) → Lima (scene 2) — intended');
  await button('Put back').click();
  await card.waitFor();
});

test('exposure findings are ordered by place, and narrowed to the selection', async () => {
  const finding = (title: string, subjectRef: string, chapterNumber?: number) =>
    ({
      id: title,
      kind: 'face-before-link',
      title,
      detail: '',
      subjectKind: 'character',
      subjectRef,
      chapterNumber,
    }) as const;
  const findings = [
    finding('Nowhere', 'Mara'),
    finding('Late', 'Ned', 10),
    { ...finding('Early', 'Ned', 2), relatedRef: 'Mara' },
    { ...finding('In the next book', 'Ned', 1), bookNumber: 2 },
  ];
  const audit = await ask(1, 'disclosure:exposureAudit');
  const { page, button } = await open('audits', 'exposure', {
    'disclosure:exposureAudit': () => ({ ...audit, findings }),
  });
  const titles = () => page.getByRole('article').evaluateAll((cards) => cards.map(({ ariaLabel }) => ariaLabel));
  await page.getByRole('radio', { name: 'By place in the book' }).click();
  expect(await titles()).toEqual(['Early', 'Late', 'In the next book', 'Nowhere']);
  await button('Selection only · 2').click();
  expect(await titles()).toEqual(['Early', 'Nowhere']);
});

test('a name without a profile is approved and undone, set aside, linked, or given one', async () => {
  const { page, button, sees } = await open('audits', 'together');
  const tick = (name: string) => page.getByRole('checkbox', { name: `Select ${name}`, exact: true }).check();
  await page.getByLabel('Make Dobbin a group or a mount').selectOption('mount');
  await tick('Dobbin');
  await button('Approve 1 selected').click();
  await page.getByText('a mount', { exact: true }).waitFor();
  await button('undo').click();
  await button('undo').waitFor({ state: 'detached' });

  await tick('the crew');
  await button('Not a group').click();
  await button('Not a group — 1 you have set aside').waitFor();

  const captain = page.getByRole('listitem').filter({ has: page.getByLabel('Make the captain a group or a mount') });
  await captain.getByRole('button', { name: 'Link to a character…' }).click();
  await button('Ned').click();
  expect(await faultsOf(page, 'proposals')).toEqual([]);
  await button('Link “the captain” to Ned').click();
  await captain.waitFor({ state: 'detached' });
  expect(await ask(1, 'writing:getCharacter', 'Ned')).toMatchObject({ aliases: ['the captain'] });

  await tick('Dobbin');
  await button('Create profiles for 1 selected').click();
  await sees('Created 1 profile: Dobbin.');
});

test('a vessel that is one already can’t be ticked, and a failed promotion leaves the panel usable', async () => {
  const vessel = (name: string, alreadyPromoted: boolean) => ({
    name,
    alreadyPromoted,
    placeRow: null,
    eventIds: [],
    eventCount: 1,
    datedEventCount: 0,
    refSpellings: [name],
    linkedRefs: [],
    reachablePorts: [],
    manuscriptMentions: 0,
    manuscriptSample: '',
    sources: [],
    entityKindMismatch: false,
  });
  const { button, sees } = await open('audits', 'vessels', {
    'map:vesselProposals': () => ({
      proposals: [vessel('Gull', true), vessel('Tern', false)],
      unnamed: [],
      sentence: '',
    }),
    'map:promoteVessels': (names) => Promise.reject(new Error(`No room for ${names.join()}.`)),
  });
  await button('Select all').click();
  await button('Make 1 a vessel').click();
  await sees('No room for Tern.');
  await button('Make a vessel').waitFor();
});
