import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const root = join(import.meta.dirname, '../..');
const canPackage = !spawnSync('dpkg-shlibdeps', ['--version']).error;

test.runIf(canPackage)('the installer holds a program that runs with nothing of the checkout', () => {
  const folder = mkdtempSync(join(tmpdir(), 'taleweft-installed-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // To compress it would take longer than all the rest.
  const building = `
    const { buildDeb } = await import('./scripts/package/deb.mjs');
    console.log(buildDeb(process.argv[1], ['-Znone']));`;
  const installer = execFileSync(process.execPath, ['--input-type=module', '-e', building, folder], {
    cwd: root,
    encoding: 'utf8',
  }).trim();
  execFileSync('dpkg-deb', ['--extract', installer, folder]);

  const home = join(folder, 'opt/taleweft');
  const node = join(home, 'node/node');
  const options = { cwd: home, env: { HOME: folder, PATH: '/usr/bin:/bin' }, encoding: 'utf8' } as const;
  const report = spawnSync(join(home, 'troubleshoot-taleweft.sh'), [node, 'out/main/index.js'], options).stdout;
  expect(report).toContain(`Working · Where your writing is kept · ${folder}/.config/taleweft `);
  expect(report).toContain('Working · The database · ');
  expect(report).toContain('Working · The graph engine · ');

  const documents = join(folder, 'usr/share/doc/taleweft');
  const pages = readdirSync(documents, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.md'));
  const links = pages.flatMap((page) =>
    [...readFileSync(join(documents, page), 'utf8').matchAll(/\]\((?!\w+:)([^)#]+)/g)].map(([, to = '']) =>
      join(documents, dirname(page), to),
    ),
  );
  const licenses = readFileSync(join(documents, 'copyright'), 'utf8').match(/(?<=^ {2}\/)\S+/gm) ?? [];
  const places = licenses.map((place) => join(place.startsWith('usr/share/common-licenses') ? '/' : folder, place));
  expect([...links, ...places].filter((place) => !existsSync(place))).toEqual([]);
  expect([links.length, licenses.length].every(Boolean)).toBe(true);

  // Some packages are loaded only when a picture is added or a model is asked.
  const imported = readdirSync(join(home, 'out/main')).flatMap((file) => {
    const code = readFileSync(join(home, 'out/main', file), 'utf8');
    return [...code.matchAll(/(?:^import .*from |\bimport\()"([@\w][\w@/.-]*)"/gm)].map((match) => match[1]);
  });
  expect(imported).toContain('sharp');
  const loading = `for (const name of ${JSON.stringify([...new Set(imported)])}) await import(name)`;
  expect(spawnSync(node, ['--input-type=module', '-e', loading], options).stderr).toBe('');
});
