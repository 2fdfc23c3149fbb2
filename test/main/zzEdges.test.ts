import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChannelListener, ChannelName } from '../../src/shared/types/ipc';
import { getRawDatabase } from '../../src/main/db/database';
import * as desk from './ipc-handlers/desk';
const ask = (c: any, ...a: any[]): Promise<any> => (desk.ask as any)(1, c, ...a);
let d: Awaited<ReturnType<typeof desk.openDesk>>;
beforeEach(async () => { d = await desk.openDesk(); await ask('series:create', { name: 'The Salt Road' }); });
afterEach(() => d.close());
const log = (...a: unknown[]) => process.stdout.write(`@@ ${a.map((x) => (typeof x === 'string' ? x : JSON.stringify(x))).join(' ')}\n`);
const t = async (f: () => Promise<unknown>) => { try { return await f(); } catch (e) { return `THROWS ${(e as Error).message}`; } };
const q = (sql: string, ...p: unknown[]) => getRawDatabase().prepare(sql).raw().all(...p);

test('paths', async () => {
  const id = (await ask('book:ensure')).id;
  const o = { headingStyle: 'title', titlePage: false, format: 'text' };
  log(await t(() => ask('manuscript:export', id, null, o, '/nonexistent/dir/x.txt')));
  log(await t(() => ask('manuscript:export', id, null, o, d.folder)));
  log(await t(() => ask('manuscript:export', id, null, o, '/proc/x.txt')));
  log(await t(() => ask('manuscript:export', id, null, o, '/dev/full/x')));
  log(await t(async () => ask('series:export', (await ask('series:getActive')).id, '/proc/x')));
  log(await t(async () => ask('series:export', (await ask('series:getActive')).id, d.folder + '/series')));
  const s = await ask('series:getActive');
  log('delete open', await t(() => ask('series:delete', s.id)), await ask('series:getActive'), await t(() => ask('writing:getCharacters')), await t(() => ask('book:list')), await t(() => ask('search:query', 'x')), await t(() => ask('firstRun:status')), await t(() => ask('graphview:getWholeGraph')), await t(() => ask('lexicon:list')));
  log(await t(() => ask('writing:createCharacter', { name: 'x' })));
  log(await t(() => ask('series:create', { name: '' })), await t(() => ask('series:create', { name: '../../x' })), await t(() => ask('series:create', { name: 'CON' })));
});
