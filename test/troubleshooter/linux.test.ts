/*
 * Runs the Linux troubleshooter script against a fake browser and checks what it reports. Each
 * case writes a small shell script into a temporary folder, names it in an environment variable
 * and matches the report on standard output. The verdict must come from starting the browser,
 * since both fakes exist and are executable.
 */
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

// The first fake fails when its profile folder lies under a name that begins with a dot, so the
// script has to offer it a visible one. The second fails at every start, and its error text must
// appear in the report.
test.runIf(process.platform === 'linux').each([
  {
    browser: 'that may write into no hidden folder',
    script: `case "$*" in *--user-data-dir=*/.*) exit 1 ;; esac\necho '<p>It draws</p>'`,
    says: /^ {2}Working · The browser that shows the window · /m,
  },
  {
    browser: 'that is there and broken',
    script: 'echo "a library is missing" >&2\nexit 127',
    says: /^ {2}Not working · The browser that shows the window · .* did not start.*\n.*a library is missing$/m,
  },
])('the troubleshooter starts a browser $browser before it judges it', ({ script, says }) =>
  withTemporaryFolder((folder) => {
    const browser = join(folder, 'browser');
    // The shebang line and the executable mode let the script start this file like a real program.
    writeFileSync(browser, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    const env = { ...process.env, KELMO_BROWSER: browser };
    const tool = ['troubleshooter/linux/troubleshoot-taleweft.sh', join(folder, 'nothing')];
    expect(spawnSync('bash', tool, { env, encoding: 'utf8' }).stdout).toMatch(says);
  }),
);
