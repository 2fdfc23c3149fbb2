import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DesktopWindow } from '../../../desktop/types';
import { closeDatabase } from '../../../src/main/db/database';
import { closeRegistry, initRegistry } from '../../../src/main/db/registry';
import { registerIpcHandlers } from '../../../src/main/ipc-handlers';
import { answer } from '../../../src/main/ipc-handlers/frame';
import { GraphClient } from '../../../src/main/services/graph/GraphClient';
import type { ChannelListener, ChannelName } from '../../../src/shared/types/ipc';

/** Asks as a page does that has heard of so many switches since it was loaded. */
export const ask = <N extends ChannelName>(
  switchesSeen: number,
  channel: N,
  ...args: Parameters<ChannelListener<N>>
): Promise<Awaited<ReturnType<ChannelListener<N>>>> =>
  answer({ channel, args, mark: switchesSeen }) as Promise<Awaited<ReturnType<ChannelListener<N>>>>;

/** Asks as a page does that shows the first series which the test opened. */
export const askFirstSeries = <N extends ChannelName>(channel: N, ...args: Parameters<ChannelListener<N>>) =>
  ask(1, channel, ...args);

/** The main process with a window that nobody draws, and user data of its own. */
export async function openHandlerContext() {
  const folder = mkdtempSync(join(tmpdir(), 'handlers-'));
  initRegistry(join(folder, 'registry.db'));
  const graphClient = new GraphClient();
  await graphClient.open();
  await graphClient.initSchema();
  const pushes: [event: string, about: unknown][] = [];
  let beginDocument = (): void => {};
  const afterLoading: (() => void)[] = [];
  const window: Partial<DesktopWindow> = {
    send: (event, about) => void pushes.push([event, about]),
    onLoaded(listener) {
      afterLoading.push(listener);
      return () => {};
    },
    onDocument(listener) {
      beginDocument = listener;
      return () => {};
    },
  };
  registerIpcHandlers({
    window: window as DesktopWindow,
    graphClient,
    userDataFolder: folder,
  });
  return {
    folder,
    graphClient,
    /** What the page was told, in that order. */
    pushes,
    reload() {
      beginDocument();
      for (const listener of afterLoading) listener();
    },
    async close() {
      await graphClient.close();
      closeDatabase();
      closeRegistry();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
