import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';

/**
 * Hands things to the author's other programs. Addresses and paths travel as arguments of their own, never as part of a
 * command line, so that nothing in them is taken for a command.
 */
function run(program: string, args: string[], options: { isVerbatim?: boolean } = {}): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      detached: true,
      stdio: 'ignore',
      windowsVerbatimArguments: options.isVerbatim,
    });
    child.unref();
    child.on('error', (failure) => reject(new Error(`"${program}" could not be started (${failure.message}).`)));
    // The file manager of Windows ends with 1 even when all went well.
    child.on('exit', (code) => {
      if (code === 0 || program === 'explorer.exe') resolve();
      else reject(new Error(`"${program}" ended with code ${code}.`));
    });
  });
}

/** An opener fails at once or not at all; some stay for as long as the program that they opened. */
const OPENED_AFTER_MS = 3000;

function openWithSystem(target: string): Promise<void> {
  if (process.platform === 'darwin') return run('open', [target]);
  if (process.platform === 'win32') return run('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
  return Promise.race([run('xdg-open', [target]), wait(OPENED_AFTER_MS, undefined, { ref: false })]);
}

/** Opens an address in the author's browser or mail program; rejects with what went wrong. */
export const openAddress = (address: string): Promise<void> => openWithSystem(address);

/** Opens a folder in the file manager; rejects with what went wrong. */
export function openFolder(folder: string): Promise<void> {
  return process.platform === 'win32' ? run('explorer.exe', [folder]) : openWithSystem(folder);
}

/** Shows a file selected in its folder, or just the folder where the system can't select one. */
export async function showInFolder(file: string): Promise<void> {
  if (process.platform === 'darwin') return run('open', ['-R', file]);
  if (process.platform === 'win32') return run('explorer.exe', [`/select,"${file}"`], { isVerbatim: true });
  const address = pathToFileURL(file).href.replaceAll(',', '%2C'); // a comma would begin another file
  const call = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1', '/org/freedesktop/FileManager1'];
  const items = ['org.freedesktop.FileManager1.ShowItems', `array:string:${address}`, 'string:'];
  await run('dbus-send', [...call, ...items]).catch(() => openFolder(dirname(file)));
}
