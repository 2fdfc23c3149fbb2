import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openWindow } from '../../desktop';

const folder = mkdtempSync(join(tmpdir(), 'closing-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const SAVES = 2000;

/** Stands where the browser would: its page saves again and again, and then the author closes it. */
const BROWSER = `#!${process.execPath}
const { readSync, writeSync } = require('node:fs');
const say = (message) => {
  const bytes = Buffer.from(JSON.stringify({ sessionId: 'page', ...message }) + '\\0');
  for (let at = 0; at < bytes.length; ) try { at += writeSync(4, bytes, at); } catch {}
};
const answers = {
  'Target.getTargets': { targetInfos: [{ type: 'page', targetId: 'page' }] },
  'Target.attachToTarget': { sessionId: 'page' },
  'Page.getFrameTree': { frameTree: { frame: { url: 'data:' } } },
};
const context = { name: 'bridge', uniqueId: 'one', origin: 'file://', auxData: { frameId: 'page' } };
const save = JSON.stringify({ command: 'answer', id: 1, args: [{ value: 'save' }, { value: 0 }] });
let heard = '';
const bytes = Buffer.alloc(1 << 20);
for (;;) {
  try { heard += bytes.toString('latin1', 0, readSync(3, bytes)); } catch { continue; }
  const messages = heard.split('\\0');
  heard = messages.pop();
  for (const { id, method, params } of messages.map((text) => JSON.parse(text))) {
    say({ id, result: answers[method] ?? {} });
    if (method === 'Page.navigate') say({ method: 'Runtime.executionContextCreated', params: { context } });
    if (method !== 'Runtime.evaluate' || params.expression.includes('screen.')) continue;
    for (let count = 0; count < ${SAVES}; count += 1) say({ method: 'Runtime.bindingCalled', params: { payload: save } });
    process.exit();
  }
}
`;

test.skipIf(process.platform === 'win32')(
  'a window counts as closed once all that its page asked for has arrived, and its questions are answered',
  async () => {
    const browser = join(folder, 'browser');
    writeFileSync(browser, BROWSER);
    chmodSync(browser, 0o755);
    let saves = 0;
    const window = openWindow({
      title: 'Test',
      width: 800,
      height: 600,
      minWidth: 800,
      minHeight: 600,
      backgroundColor: '#000000',
      page: 'file:///page.html',
      userDataFolder: folder,
      browser,
      isHidden: true,
      answer: () => {
        saves += 1;
      },
      isOwnPage: () => true,
      onForeignAddress: () => undefined,
    });
    const savesAtTheEnd = new Promise((resolve) => window.onClosed(() => resolve(saves)));
    const answered = new Promise((resolve) => {
      window.onDocument(() =>
        resolve(window.ask({ title: 'Go on?', message: '', buttons: ['Yes', 'No'], cancelButton: 1 })),
      );
    });
    expect(await savesAtTheEnd).toBe(SAVES);
    expect(await answered).toBe(1);
  },
);
