import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { logsFolder } from '../../../services/app/installation';
import { createLogger } from '../../../services/app/logger';
import { __resetSessionLogForTest, installSessionLog, SESSION_LOG_MAX_BYTES } from '../../../services/app/sessionLog';
import type { Recorder } from '../../kit/selfCheck';

/** What a new session log in that folder keeps of what `print` says. */
function keptOf(folder: string, print: () => void, maxBytes?: number): string {
  const { path } = installSessionLog(folder, () => new Date('2026-08-08T12:00:00Z'), maxBytes);
  try {
    print();
  } finally {
    __resetSessionLogForTest();
  }
  return readFileSync(path, 'utf8');
}

export function checkSessionLogs({ ok }: Recorder): void {
  const kept = keptOf(logsFolder(), () => {
    console.info('LoggingSmoke session-sink probe \u001b[32mgreen\u001b[0m');
    installSessionLog(logsFolder());
    console.info('double');
    createLogger('StampProbe').info('a line through createLogger');
  });
  const sessions = readdirSync(logsFolder()).filter((name) => name.startsWith('session-'));
  ok('M3 3b what is printed reaches the session log, without colours', kept.includes('session-sink probe green\n'));
  ok('8c installing it again opens no second file', sessions.length === 1);
  ok('8d and keeps no line twice', kept.split('double').length === 2);
  ok(
    "11b a logger's line has one time, one level and the module's name",
    kept.endsWith('\n[2026-08-08T12:00:00.000Z] [INFO] [StampProbe] a line through createLogger\n'),
  );

  function overflow(): void {
    for (let line = 0; line < 50; line += 1) console.info(`overflow line ${line} ${'x'.repeat(40)}`);
  }
  const capped = keptOf(join(logsFolder(), '../cap-probe'), overflow, 200);
  ok('8b the session log has a cap', SESSION_LOG_MAX_BYTES > 0);
  ok('8f it stops there', capped.match(/overflow line \d+/g)?.join() === 'overflow line 0,overflow line 1');
  ok('8g with a last line that says so', /capped at 200 bytes.*\n$/.test(capped));
}
