import { readFile } from 'node:fs/promises';
import type { BrowserPage } from '../browserPage';

/** How far Linux has shut a process in; null for one that has ended. */
async function confinementOf(pid: number): Promise<{ namespaces: number; filters: number } | null> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8').catch(() => null);
  if (status === null) return null;
  const field = (name: string) => new RegExp(`^${name}:\\s*(.+)$`, 'm').exec(status)?.[1];
  // An older kernel doesn't count the filters on system calls, and only says whether there are any.
  return {
    namespaces: field('NSpid')?.split(/\s+/).length ?? 1,
    filters: Number(field('Seccomp_filters') ?? field('Seccomp')),
  };
}

/** Whether the browser's pages really run in its sandbox, whatever it was asked for. */
export async function arePagesSandboxed(page: BrowserPage): Promise<boolean> {
  if (process.platform !== 'linux') {
    // The other systems show no such thing, and there the browser doesn't run without it unless it is told to.
    const { commandLine } = await page.browserCommand('SystemInfo.getInfo');
    return !commandLine.includes('--no-sandbox');
  }
  const { processInfo } = await page.browserCommand('SystemInfo.getProcessInfo');
  const pids = (processInfo as { type: string; id: number }[]).filter(({ type }) => type === 'renderer');
  const pages = (await Promise.all(pids.map(({ id }) => confinementOf(id)))).filter((found) => found !== null);
  // A container shuts everything in, so only what a page has beyond this process counts.
  const self = await confinementOf(process.pid);
  if (!self) return false;
  // A spare process that is just starting has its namespace already, but no filter yet.
  return (
    pages.every(({ namespaces }) => namespaces > self.namespaces) && pages.some(({ filters }) => filters > self.filters)
  );
}
