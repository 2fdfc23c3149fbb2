import { EMPTY_CHARACTER } from '../../src/shared/records/blankRecords';
import { backendWith } from './bookBackend';
import { type Answers, openPage } from './kit';

const none = () => [];
/** What the room's lists hold. */
export const BIBLE: Answers = {
  'graph:getState': () => 'connected',
  'writing:getSeriesBible': () => null,
  'writing:getCharacters': () =>
    ['Ada', 'Bram', 'Cora', 'Dara', 'Emmet'].map((name) => ({ ...EMPTY_CHARACTER, name, coreMotivation: 'gold' })),
  'writing:getReferences': () => [{ name: 'Tides: a table', content: '' }],
  'writing:getReference': (name) => ({ name, content: 'High at noon.' }),
  'writing:getLocations': none,
  'writing:getProps': none,
  'writing:getStoryArcs': none,
  'writing:getSecrets': none,
  'writing:getEvents': none,
  'writing:getDrafts': none,
  'writing:getRoles': none,
  'writing:getHistory': none,
  'history:listDeleted': none,
};

/** A page of a series with one chapter and a small bible. */
export async function openAt(route: string, more: Answers = {}) {
  const { bookId, answers } = backendWith({ Harbour: 'Fog.' }, { ...BIBLE, ...more });
  const { page, push } = await openPage(answers);
  await page.getByRole('main').getByRole('listitem').first().waitFor();
  // The real page has it; one that is served without TLS, as here, doesn't.
  await page.evaluate('void (crypto.randomUUID = () => String(Math.random()))');
  await push('ready:navigate', route);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  return { bookId, page, push, press, see: (text: string) => page.getByText(text, { exact: true }).waitFor() };
}
