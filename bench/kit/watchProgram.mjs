// Loaded into the built program before it starts. Ten times a second it prints the longest hold of the main loop since
// the line before, and the memory of the process. A signal has the collector come, which else comes when it likes.
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { isMainThread } from 'node:worker_threads';

let [turned, printed, holdMs] = [performance.now(), 0, 0];

function look() {
  const now = performance.now();
  holdMs = Math.max(holdMs, now - turned);
  turned = now;
  if (now - printed < 100) return;
  process.stdout.write(`watched ${holdMs} ${process.memoryUsage.rss()}\n`);
  [printed, holdMs] = [now, 0];
}

if (isMainThread) {
  setInterval(look, 2).unref();
  setFlagsFromString('--expose-gc');
  process.on('SIGUSR2', runInNewContext('() => gc()'));
}
