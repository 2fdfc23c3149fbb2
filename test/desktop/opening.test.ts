import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openFolder, showInFolder } from '../../desktop';

const folder = mkdtempSync(join(tmpdir(), 'opening-'));
const { PATH } = process.env;

/** Stands where the system's own program would, and notes each argument on a line. */
function standIn(name: string, code: number): void {
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/${name}.log'\nexit ${code}\n`);
  chmodSync(join(folder, name), 0o755);
}
const argumentsOf = (name: string) =>
  readFileSync(join(folder, `${name}.log`), 'utf8')
    .trim()
    .split('\n');

beforeAll(() => {
  process.env.PATH = `${folder}:${PATH}`;
});
afterAll(() => {
  process.env.PATH = PATH;
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')(
  'a path is one argument, whatever it holds, and a failure is told',
  async () => {
    const path = "/books/Mara, Jo & 'Sea' $(date); x";
    standIn('xdg-open', 0);
    await openFolder(path);
    expect(argumentsOf('xdg-open')).toEqual([path]);

    standIn('dbus-send', 0);
    await showInFolder(`${path}/map.png`);
    expect(argumentsOf('dbus-send')).toContain(
      "array:string:file:///books/Mara%2C%20Jo%20&%20'Sea'%20$(date);%20x/map.png",
    );
    standIn('dbus-send', 1);
    await showInFolder('/books/map.png');
    expect(argumentsOf('xdg-open')).toEqual(['/books']);

    standIn('xdg-open', 3);
    await expect(openFolder(path)).rejects.toThrow('"xdg-open" ended with code 3.');
  },
);
