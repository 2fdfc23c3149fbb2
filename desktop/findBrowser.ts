import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import browsers from './browsers.json';

const WHAT_SERVES = 'Google Chrome, Microsoft Edge, Chromium or Brave';

function foldersWithBrowsers(): string[] {
  const { env, platform } = process;
  if (platform === 'darwin') return ['/Applications', join(homedir(), 'Applications')];
  if (platform === 'win32') {
    return [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((folder) => folder !== undefined);
  }
  return [...(env.PATH ?? '').split(delimiter), '/usr/bin', '/usr/local/bin', '/opt/google/chrome', '/snap/bin'];
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The program file of the browser that `chosenPath` names, or of the first one found on this computer. */
export function findBrowser(chosenPath?: string): string {
  if (chosenPath) {
    if (canRun(chosenPath)) return chosenPath;
    throw new Error(
      `The browser "${chosenPath}" could not be found. Name the program file of ${WHAT_SERVES}, or name none at all.`,
    );
  }
  const names = browsers[process.platform as keyof typeof browsers] ?? browsers.linux;
  const folders = foldersWithBrowsers();
  const program = names.flatMap((name) => folders.map((folder) => join(folder, name))).find(canRun);
  if (program) return program;
  throw new Error(`No browser was found to show the window in. Install ${WHAT_SERVES}, then start again.`);
}
