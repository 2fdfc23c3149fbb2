import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { findBrowser } from '../../desktop/findBrowser';
import { openReadOnlyDatabase } from '../../src/main/db/database';
import { Dialogs, newFolder, startApplication, startProgram } from './kit';

const folder = newFolder();
const blocked = join(folder, 'file');
writeFileSync(blocked, '');
const damaged = join(folder, 'damaged');
mkdirSync(damaged);
writeFileSync(join(damaged, 'taleweft-registry.db'), 'no database at all, '.repeat(100));
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** Starts the real browser and notes its process. */
function notedBrowser(name: string) {
  const [program, note] = [join(folder, name), join(folder, `${name}.pid`)];
  writeFileSync(program, `#!/bin/sh\necho $$ > '${note}'\nexec '${findBrowser()}' "$@"\n`);
  chmodSync(program, 0o755);
  return { environment: { KELMO_BROWSER: program }, pid: () => Number(readFileSync(note, 'utf8')) };
}

describe.concurrent('the application and its window', () => {
  test('a second start brings the window forward and ends; one that follows a close waits for its end', async () => {
    const browser = notedBrowser('closed');
    const first = await startApplication(browser);
    const second = startProgram({ userDataFolder: first.userDataFolder });
    expect(await second.ended).toBe(0);
    expect(second.output()).toContain('already running');
    expect(isRunning(first.pid)).toBe(true);

    await first.page.close();
    const next = await startApplication({ userDataFolder: first.userDataFolder });
    expect(await first.ended).toBe(0);
    expect(isRunning(browser.pid())).toBe(false);
    await next.close();
  });

  test('neither outlives the other, and the application starts again', async () => {
    const browser = notedBrowser('killed');
    const first = await startApplication(browser);
    process.kill(first.pid, 'SIGKILL');
    // Its browser has to be gone for another one to come up on the same folder.
    const second = await startApplication({ ...browser, userDataFolder: first.userDataFolder });

    process.kill(browser.pid(), 'SIGKILL');
    expect(await second.ended).toBe(1);
    expect(second.output()).toContain('The browser that showed the window has ended unexpectedly.');
  });

  test('what was being saved at the end is kept, and a story that got damaged keeps nobody out', async () => {
    const { page, userDataFolder, ended } = await startApplication();
    await page.evaluate("taleweft.series.create({ name: 'Salt' })");
    await page.evaluate(
      "for (let at = 0; at < 20; at += 1) taleweft.writing.createCharacter({ name: 'Sailor ' + at })",
    );
    await page.close();
    await ended;
    const file = join(userDataFolder, 'series', 'salt', 'taleweft.db');
    const series = openReadOnlyDatabase(file);
    expect(series.prepare('SELECT count(*) FROM record_saves').pluck().get()).toBe(20);
    series.close();

    writeFileSync(file, 'no database at all, '.repeat(100));
    const second = await startApplication({ userDataFolder });
    const dialogs = await Dialogs.of(second.page);
    expect(await dialogs.title()).toContain('Your last story did not open');
    await dialogs.press('OK');
    await second.page.getByRole('button', { name: 'No Series' }).click();
    await second.page.getByRole('button', { name: '+ New Series' }).waitFor();
    await second.close();
  });

  test.each([
    { moment: 'the named browser is missing', KELMO_BROWSER: '/nowhere', says: 'could not be found. Name the program' },
    { moment: 'the browser ends at once', KELMO_BROWSER: '/bin/false', says: 'install another one, then start again.' },
    { moment: 'there is no screen', KELMO_HIDDEN_WINDOW: '', DISPLAY: '', WAYLAND_DISPLAY: '', says: 'xvfb-run' },
    {
      moment: 'the list of stories is damaged',
      userDataFolder: damaged,
      says: 'The list of your stories could not be',
    },
    { moment: 'the data folder cannot be made', userDataFolder: join(blocked, 'data'), says: 'Make it writable' },
  ])('a start ends in one sentence when $moment', async ({ moment, says, userDataFolder, ...environment }) => {
    const program = startProgram({ userDataFolder: userDataFolder ?? join(folder, moment), environment });
    expect(await program.ended, program.output()).toBe(1);
    expect(program.output()).toContain(says);
  });
});
