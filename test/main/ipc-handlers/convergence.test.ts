import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { countOf } from '../../../src/main/runs/kit/verdicts';
import { who } from '../../../src/main/runs/map/movementFixtures';
import type { EventParticipant } from '../../../src/shared/types/timeline/timeline';
import { ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;

beforeAll(async () => {
  context = await openHandlerContext();
  await ask(0, 'series:create', { name: 'The Salt Road', description: '' });
});
afterAll(() => context.close());

async function sceneWith(title: string, ...participants: EventParticipant[]): Promise<string> {
  for (const { entityRef: name } of participants) {
    await ask(1, 'writing:createCharacter', { name, occupation: 'pilot' });
  }
  return (await ask(1, 'timeline:createEvent', { title, seqIndex: 1, participants })).id;
}

const nodesNamed = async (name: string) =>
  (await context.graphClient.query('MATCH (c:Character {name: $name}) RETURN c.name', { name })).length;

test('the graph follows a mint and its undo, and a version that is brought back has its reason again', async () => {
  const version = 'Ada (converged at Ball)';
  const scene = await sceneWith('Ball', who('Ada'), who('Ben', 'mentioned'));
  const { mintId, minted, skipped } = await ask(1, 'mint:convergence', scene);
  expect([minted, skipped]).toMatchObject([[{ ref: version }], [{ entityRef: 'Ben' }]]);
  expect(await nodesNamed(version)).toBe(1);

  await ask(1, 'variants:setReason', 'character', version, 'She never danced again.');
  await ask(1, 'mint:undo', mintId);
  expect(await nodesNamed(version)).toBe(0);
  const { entries } = await ask(1, 'history:listFor', { kind: 'character', ref: 'Ada' });
  expect(entries.map(({ snapshot }) => snapshot.realities)).toEqual([[], [version], []]);
  await ask(1, 'history:bringBack', { kind: 'character', ref: version });
  expect(await ask(1, 'variants:reasons', 'character', [version])).toMatchObject({
    [version]: { reason: 'She never danced again.' },
  });
});

test('a version whose copied field the author has rewritten outlives the undo', async () => {
  const version = 'Cy (converged at Duel)';
  const { mintId } = await ask(1, 'mint:convergence', await sceneWith('Duel', who('Cy')));
  await ask(1, 'writing:updateCharacter', version, { occupation: 'smuggler' });
  expect(await ask(1, 'mint:undo', mintId)).toMatchObject({ rowsRemoved: 0, retained: [{ ref: version }] });
});

test('a mint that fails at its last write leaves nothing', async () => {
  const scene = await sceneWith('Trial', who('Di'));
  const rows = () =>
    ['character_profiles', 'bible_facts', 'entity_variants', 'story_events', 'record_saves'].map(countOf);
  const before = rows();
  getRawDatabase().exec(
    "CREATE TRIGGER full BEFORE INSERT ON variant_mints BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
  onTestFinished(() => void getRawDatabase().exec('DROP TRIGGER full'));
  await expect(ask(1, 'mint:convergence', scene)).rejects.toThrow('disk full');
  expect([rows(), await nodesNamed('Di (converged at Trial)')]).toEqual([before, 0]);
});

test('a scene variant that had to be made again is the one that the undo removes', async () => {
  const scene = await sceneWith('Wake', who('Eve'));
  await ask(1, 'timeline:deleteEvent', (await ask(1, 'mint:convergence', scene)).variantEventId);
  const { mintId, variantEventId } = await ask(1, 'mint:convergence', scene);
  expect(await ask(1, 'mint:undo', mintId)).toMatchObject({ sceneRemoved: true });
  expect(await ask(1, 'timeline:getEvent', variantEventId)).toBeNull();
});

test('a meeting that the author has written outlives the undo, among the originals', async () => {
  const source = await sceneWith('Feast', who('Fay'), who('Gil'), who('Hal'));
  const { mintId, variantEventId } = await ask(1, 'mint:convergence', source);
  const version = (name: string) => who(`${name} (converged at Feast)`);
  const participants = [version('Fay'), version('Gil'), version('Hal'), who('Hal')];
  await ask(1, 'timeline:updateEvent', variantEventId, { description: 'Nobody eats.', participants });
  await ask(1, 'writing:updateCharacter', version('Gil').entityRef, { occupation: 'smuggler' });
  await ask(1, 'writing:deleteCharacter', 'Fay');

  expect(await ask(1, 'mint:undo', mintId)).toMatchObject({
    rowsRemoved: 2,
    sceneRemoved: false,
    retained: [{ ref: version('Gil').entityRef }, { kind: 'event', ref: 'Feast (the convergence)' }],
  });
  const kept = await ask(1, 'timeline:getEvent', variantEventId);
  expect(kept).toMatchObject({ description: 'Nobody eats.', participants: [who('Fay'), version('Gil'), who('Hal')] });
  expect(await ask(1, 'variants:reasons', 'event', [variantEventId])).toEqual({});
});
