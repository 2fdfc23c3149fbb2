import { createHash } from 'node:crypto';
import { closeSync, constants, mkdirSync, openSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';

/** How long the running application may take to show itself before it counts as stuck. */
const PATIENCE_MS = 10_000;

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

/** Asks the application that runs on this folder to come forward; false when none does. */
function callRunning(folder: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket: Socket = withAddress(folder, (address) => connect(address));
    socket.setTimeout(PATIENCE_MS, () => {
      socket.destroy();
      reject(
        new Error(
          'The application is already running but does not answer. End it with the system’s task manager, then start again.',
        ),
      );
    });
    socket.on('data', () => {
      socket.end();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

function listen(folder: string, onSecondStart: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => undefined);
      onSecondStart();
      socket.end('here');
    });
    server.on('error', (failure: NodeJS.ErrnoException) => {
      if (failure.code === 'EADDRINUSE') resolve(false);
      else reject(failure);
    });
    server.on('listening', () => {
      server.unref();
      resolve(true);
    });
    withAddress(folder, (address) => server.listen(address));
  });
}

/**
 * Makes this process the one application of a user-data folder. False: another one is, and it has been told to come
 * forward. Two of them on one series would each keep their own picture of it.
 */
export async function becomeOnlyApplication(folder: string, onSecondStart: () => void): Promise<boolean> {
  const trace = join(folder, 'running');
  try {
    mkdirSync(folder, { recursive: true });
    for (;;) {
      if (await listen(folder, onSecondStart)) return true;
      const left = statSync(trace, { throwIfNoEntry: false });
      if (await callRunning(folder)) return false;
      // It was killed and couldn't tidy up. A trace newer than the one that was called belongs to somebody else.
      if (left && statSync(trace, { throwIfNoEntry: false })?.ctimeMs === left.ctimeMs) rmSync(trace, { force: true });
    }
  } catch (failure) {
    if (!(failure as NodeJS.ErrnoException).code) throw failure;
    throw new Error(
      `The folder "${folder}" can't be written (${(failure as Error).message}). Make it writable or free some space, then start again.`,
    );
  }
}
