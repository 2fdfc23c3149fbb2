/*
 * Starts a local server with a page that fails on purpose, walks it with walkRenderer and checks
 * that each fault is filed under the route that caused it. The page, the bridge script and the
 * header policy each contribute faults of their own to the one result compared at the end.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { walkRenderer } from '../../../src/main/runs/app/rendererWalk';
import { withTemporaryFolder } from '../../../src/main/runs/kit/series';

/** The application's own page is clean, so the self-check never sees the walk hear these. */
const FAULTY_PAGE = `<!doctype html><body><script>
  onhashchange = () => {
    if (location.hash === '#/search') console.error('Refused to  play');
    if (location.hash === '#/map') fetch('late').then(() => console.error('Refused to\\nplay'));
    if (location.hash === '#/graph') throw new Error('No graph');
  };
  onkeydown = ({ ctrlKey, key }) => ctrlKey && key === 'n' && document.body.setAttribute('role', 'dialog');
</script>`;

test('a walk files what goes wrong under the step that caused it, also when it comes late', () =>
  withTemporaryFolder(async (folder) => {
    // Every address gets the same page, but '/late' answers after 500 ms, so the error that waits
    // for it comes well after the step to '/map'.
    const server = createServer(({ url }, response) => {
      setTimeout(() => response.setHeader('Content-Type', 'text/html').end(FAULTY_PAGE), url === '/late' ? 500 : 0);
    });
    // Port 0 lets the system choose a free port, which address() can tell once the server is
    // listening.
    await once(server.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void server.close());
    const bridge = join(folder, 'bridge.js');
    // Throws while loading, which must show up as preloadError and bridge -1 without stopping the
    // walk.
    writeFileSync(bridge, 'throw new Error("No bridge")');

    const walk = await walkRenderer({
      target: `HTTP://127.0.0.1:${(server.address() as AddressInfo).port}/`,
      preferences: { bridge, sandbox: false },
      headerPolicy: "img-src 'self' data:",
    });
    // The two 'Refused to play' messages differ in white space, a double space and a line break,
    // and must be joined into one entry with both routes. The policy admits data: images but not
    // kelmo-media, hence the second violation.
    expect(walk).toMatchObject({
      bridge: -1,
      preloadError: `${bridge}: Error: No bridge`,
      dialogOpen: true,
      styleApplied: true,
      dataImg: true,
      mediaNotRefused: false,
      violations: [
        { message: 'Refused to play', routes: ['/search', '/map'] },
        { message: expect.stringContaining('kelmo-media') },
      ],
      errors: [{ message: 'Uncaught Error: No graph', routes: ['/graph'] }],
    });
  }));
