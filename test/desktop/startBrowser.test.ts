import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { WindowSettings } from '../../desktop';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

test.runIf(process.getuid)("an ordinary user's browser keeps its sandbox and shows no bar about its options", () =>
  withTemporaryFolder(async (folder) => {
    vi.spyOn(process, 'getuid').mockReturnValue(1000);
    const { startBrowser } = await import('../../desktop/startBrowser');
    const browser = join(folder, 'browser');
    writeFileSync(browser, '#!/bin/sh\necho "$@" > "$0.options"\nexit 1\n', { mode: 0o755 });
    const settings = { browser, userDataFolder: folder, page: 'file:///page.html', isHidden: true } as WindowSettings;
    await expect(startBrowser(settings, () => {})).rejects.toThrow('could not start');
    const options = readFileSync(`${browser}.options`, 'utf8');
    expect(options).toContain('--test-type');
    expect(options).not.toContain('--no-sandbox');
  }),
);
