import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { WindowSettings } from '../../desktop';
import { findBrowser } from '../../desktop/findBrowser';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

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

test.runIf(process.platform === 'linux')(
  'a browser that came as a snap starts, though it may write into no hidden folder',
  () =>
    withTemporaryFolder(async (home) => {
      vi.stubEnv('HOME', home);
      const { startBrowser } = await import('../../desktop/startBrowser');
      const refusal = `case "$*" in *--user-data-dir=*/.*) echo "Permission denied" >&2; exit 1 ;; esac`;
      mkdirSync(join(home, 'bin'));
      writeFileSync(join(home, 'bin/snap'), `#!/bin/sh\n${refusal}\nexec "${findBrowser()}" "$@"\n`, { mode: 0o755 });
      const browser = join(home, 'bin/chromium');
      symlinkSync('snap', browser);
      const userDataFolder = join(home, '.config/taleweft');
      const settings = {
        browser,
        userDataFolder,
        page: 'file:///page.html',
        isHidden: true,
        sandbox: false,
      } as WindowSettings;
      const started = await startBrowser(settings, () => {});
      await started.stop();
      expect(started.profileFolder.startsWith(join(home, 'snap/chromium/common/'))).toBe(true);
    }),
);
