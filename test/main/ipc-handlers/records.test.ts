import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChannelListener, ChannelName } from '../../../src/shared/types/ipc';
import * as context from './handlerContext';

/** What the page asks while it shows the one series. */
const ask = <N extends ChannelName>(channel: N, ...args: Parameters<ChannelListener<N>>) =>
  context.ask(1, channel, ...args);

let close: () => Promise<void>;
beforeEach(async () => {
  ({ close } = await context.openHandlerContext());
  await ask('series:create', { name: 'The Salt Road' });
});
afterEach(() => close());

const savesOf = async (ref: string) =>
  (await ask('history:listFor', { kind: 'character', ref })).entries.map(
    ({ act, source, changedFields }) => `${act ?? source}: ${changedFields}`,
  );

test('saves that come together are each kept, and a deleted record is none of the one made in its place', async () => {
  await ask('writing:createCharacter', { name: 'Hobb' });
  await ask('writing:createCharacter', { name: 'Mara', occupation: 'pilot' });
  await Promise.all([
    ask('writing:updateCharacter', 'Hobb', { age: '50' }),
    ask('writing:updateCharacter', 'Hobb', { build: 'slight' }),
    ask('writing:addCharacterRelationship', 'Mara', 'Hobb', 'KNOWS'),
  ]);
  expect(await savesOf('Hobb')).toEqual(['yours: name,inCanon', 'yours: age', 'yours: build', 'yours: relationships']);

  await Promise.all([
    ask('writing:deleteCharacter', 'Mara'),
    ask('writing:createCharacter', { name: 'Mara', role: 'queen' }),
  ]);
  expect(await savesOf('Mara')).toEqual(['yours: name,role,inCanon']);
  const [deleted] = await ask('history:listDeleted');
  const name = await ask('history:bringBack', { kind: 'character', ref: deleted?.ref ?? '' });
  expect(await ask('writing:getCharacterRelationships', 'Hobb')).toEqual([{ from: name, to: 'Hobb', type: 'KNOWS' }]);
});

test('what the author leaves empty in a record takes back nothing that the story tells of the name', async () => {
  await ask('writing:createCharacter', { name: 'Mara', occupation: 'pilot' });
  await ask('writing:deleteCharacter', 'Mara');
  await ask('writing:createCharacter', { name: 'Mara', role: 'queen' });
  await ask('writing:updateCharacter', 'Mara', { role: 'regent', occupation: '' });
  const { facts } = await ask('bible:assembleFacts', 'character', 'Mara');
  expect(facts.map(({ assertedValue }) => assertedValue)).toEqual(['pilot', 'regent']);
  const replaced = (await ask('bible:retconLedger')).rows.map(({ supersededValue }) => supersededValue);
  expect(replaced).toEqual(['queen']);
});
