import { createHash } from 'node:crypto';
import { closeSync, constants, mkdirSync, openSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3';

/** How long the running application may take to show itself, or to end, before it counts as stuck. */
const PATIENCE_MS = 20_000;

const heldLocks: Database.Database[] = [];

/** A database's lock ends with its process, however that ends. What a process writes down outlives it. */
function takeFolder(folder: string): boolean {
  const lock = new Database(join(folder, 'running.lock'), { timeout: 0 });
  try {
    lock.pragma('journal_mode = memory');
    lock.exec('BEGIN EXCLUSIVE');
    return heldLocks.push(lock) > 0;
  } catch (failure) {
    lock.close();
    if ((failure as { code?: string }).code === 'SQLITE_BUSY') return false;
    throw failure;
  }
}

/** Keeps the application of a folder from starting while this process lives. False: it is running. */
export const lockUserData = (folder: string): boolean =>
  heldLocks.some(({ name }) => realpathSync(dirname(name)) === realpathSync(folder)) || takeFolder(folder);

/**
 * Runs `use` with the address at which the application of this folder listens. A socket's path may have some hundred
 * letters only, so on Linux it is reached through the open folder, however deep that lies.
 */
function withAddress<T>(folder: string, use: (address: string) => T): T {
  if (process.platform === 'win32') {
    return use(`\\\\.\\pipe\\${createHash('sha256').update(folder.toLowerCase()).digest('hex')}`);
  }
  if (process.platform !== 'linux') return use(join(folder, 'running'));
  const open = openSync(folder, constants.O_RDONLY | constants.O_DIRECTORY);
  try {
    return use(`/proc/self/fd/${open}/running`);
  } finally {
    closeSync(open);
  }
}

/** Asks the application that runs on this folder to come forward; false when it can't, or not yet. */
function callRunning(folder: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = withAddress(folder, (address) => connect(address));
    socket.setTimeout(PATIENCE_MS, () => socket.destroy());
    socket.on('data', () => resolve(true));
    socket.on('error', () => undefined);
    socket.on('close', () => resolve(false));
  });
}

function listen(folder: string, comeForward: () => boolean): Promise<void> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => undefined);
      socket.end(comeForward() ? 'here' : '');
    });
    server.on('error', reject);
    server.on('listening', () => {
      server.unref();
      resolve();
    });
    withAddress(folder, (address) => server.listen(address));
  });
}

/**
 * Makes this process the one application of a user-data folder. False: another one is, and it has come forward. Two of
 * them on one series would each keep their own picture of it. One whose `comeForward` says no is about to end, and the
 * next takes its place then.
 */
export async function becomeOnlyApplication(folder: string, comeForward: () => boolean): Promise<boolean> {
  const deadline = Date.now() + PATIENCE_MS;
  try {
    mkdirSync(folder, { recursive: true });
    while (!takeFolder(folder)) {
      if (await callRunning(folder)) return false;
      if (Date.now() > deadline) {
        throw new Error(
          'The application is already running but does not answer. If a run without a window is at work on your series, wait for it. Otherwise end it with the system’s task manager, then start again.',
        );
      }
      await wait(50);
    }
    rmSync(join(folder, 'running'), { force: true }); // of one that was killed
    await listen(folder, comeForward);
    return true;
  } catch (failure) {
    if (!(failure as NodeJS.ErrnoException).code) throw failure;
    throw new Error(
      `The folder "${folder}" can't be written (${(failure as Error).message}). Make it writable or free some space, then start again.`,
    );
  }
}
