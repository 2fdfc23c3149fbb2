import { readFileSync } from 'node:fs';
import { afterEach, expect, test } from 'vitest';
import { withTemporaryFolder } from '../../../../src/main/runs/kit/series';
import { createLogger } from '../../../../src/main/services/app/logger';
import { __resetSessionLogForTest, installSessionLog } from '../../../../src/main/services/app/sessionLog';

afterEach(() => {
  __resetSessionLogForTest();
});

const noon = () => new Date('2026-08-08T12:00:00.000Z');

test('the session log keeps each console line once, with one time and one level', () =>
  withTemporaryFolder((folder) => {
    const { path } = installSessionLog(`${folder}/logs`, noon);
    expect(installSessionLog(`${folder}/elsewhere`).path).toBe(path);
    createLogger('Main').info('\u001b[32mready\u001b[0m', { series: 2 });
    console.warn('plain', undefined, new TypeError('no such page'));
    const [first, second] = readFileSync(path, 'utf8').split('\n');
    expect(first).toBe('[2026-08-08T12:00:00.000Z] [INFO] [Main] ready {"series":2}');
    expect(second).toBe('[2026-08-08T12:00:00.000Z] [WARN] plain  TypeError: no such page');
  }));

test('a full session log says so and grows no more, also after it was installed again', () =>
  withTemporaryFolder((folder) => {
    const { path, uninstall } = installSessionLog(folder, noon, 200);
    for (let line = 0; line < 3; line += 1) console.debug('———————————————'); // 45 bytes of text, 82 a line
    uninstall();
    installSessionLog(folder, noon, 200);
    console.log('one more');
    const lines = readFileSync(path, 'utf8').trimEnd().split('\n');
    expect(lines.map((line) => line.slice(27, 40))).toEqual([
      '[DEBUG] —————',
      '[DEBUG] —————',
      '[SESSION] log',
      '[SESSION] log',
    ]);
  }));
