import type { DesktopWindow } from '../../desktop';
import { onHandlerFailure } from './ipc-handlers/frame';

const SETTLED_MS = 6000;

/** Records every request that fails, and ends the process with what it saw once the page has had time to ask. */
export function reportFailuresOf(window: DesktopWindow): void {
  const failures: string[] = [];
  onHandlerFailure((channel, message) => failures.push(`FIRST_RUN_WINDOW_THROW ${channel} — ${message}`));

  async function report(): Promise<void> {
    for (const failure of failures) console.log(failure);
    console.log(failures.length === 0 ? 'FIRST_RUN_WINDOW_OK 0' : `FIRST_RUN_WINDOW_FAIL ${failures.length}`);
    await window.close();
    process.exit(failures.length === 0 ? 0 : 1);
  }
  window.onLoaded(() => setTimeout(() => void report(), SETTLED_MS));
}
