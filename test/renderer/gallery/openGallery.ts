import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { type Answers, openPage } from '../kit';

export const EXHIBITS = readdirSync(join(import.meta.dirname, 'exhibits')).map((file) => basename(file, '.tsx'));

let built: Promise<string> | undefined;

async function buildGallery(): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'gallery-'));
  process.once('exit', () => rmSync(outDir, { recursive: true }));
  await build({
    configFile: false,
    root: import.meta.dirname,
    logLevel: 'error',
    plugins: [tailwindcss()],
    // Under a test runner React would be built with its slow checks, unlike the page that ships.
    define: { 'process.env.NODE_ENV': '"production"' },
    oxc: { jsx: { development: false } },
    build: { outDir, emptyOutDir: true },
  });
  return outDir;
}

/** One file of `exhibits/` in a real browser. `asked` goes into the address: `theme`, `scale`, and what the exhibit reads. */
export async function openGallery(
  show: string,
  asked: Record<string, string> = {},
  answers: Answers = {},
): Promise<Page> {
  built ??= buildGallery();
  const address = `/?${new URLSearchParams({ show, ...asked })}`;
  const { page } = await openPage(() => answers, undefined, await built, address);
  await page.getByRole('main').waitFor();
  return page;
}
