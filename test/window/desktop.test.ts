/*
 * Drives one real window, opened directly through the desktop layer with a small page and bridge
 * written to a temporary folder. Page code calls through the bridge into the answers table, while
 * the tests call the window from outside and press its dialogs through the driver. The tests share
 * this window and page and run in order, so elements, focus and listeners that one leaves behind
 * are there for the next until a reload. The arrays of foreign addresses, pending questions and
 * agreements are replaced before each test.
 */
import { mkdirSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type DesktopWindow, openWindow } from '../../desktop';
import { cspMetaTag, PACKAGED_CSP } from '../../src/shared/app/csp';
import { Dialogs, DRIVEN, drivePage, newFolder } from './kit';

const folder = newFolder();
const address = pathToFileURL(join(folder, 'page.html')).href;
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * Size of the long answer in UTF-8 bytes. The repeated pair takes 4 + 2 = 6 bytes, so it is
 * repeated 20,000,000 times. In JavaScript the pair has a length of 3, which makes 60,000,000, or
 * LONG / 2, the length that the test expects.
 */
const LONG = 120_000_000;

/**
 * The page's side of the bridge script written in beforeAll, which must keep the same shape. There
 * the loose arguments of ask are gathered into one array, and hear is bound to the channel 'told'.
 * The function that hear returns ends the listening.
 */
interface Asker {
  ask(...args: unknown[]): Promise<unknown>;
  hear(listener: (...args: unknown[]) => void): () => void;
}
declare const asker: Asker;

let window: DesktopWindow;
let page: Page;
let dialogs: Dialogs;
let foreign: string[] = [];
let questionsBeforeLeaving: string[] = [];
let agreed: string[] = [];

const answers: Record<string, (...args: unknown[]) => unknown> = {
  // JSON.stringify gives undefined for undefined, so the word 'absent' keeps a missing value apart
  // from null, which becomes the string 'null'.
  describe: (...args) => args.map((value) => (value === undefined ? 'absent' : JSON.stringify(value))),
  lengthy: () => 'a'.repeat(1_000_000),
  absent: () => undefined,
  null: () => null,
  fail: () => {
    throw new Error('There is no such chapter.');
  },
  // The first message goes out before the answer exists, and the second is queued to go out once
  // this function has returned. That gives the order before, answer, after, which the slow
  // transfer of the answer must not upset.
  long() {
    window.send('told', 'before');
    setImmediate(() => window.send('told', 'after'));
    return '😀é'.repeat(LONG / 6);
  },
};

beforeAll(async () => {
  writeFileSync(
    join(folder, 'page.html'),
    `<!doctype html><html><head>${cspMetaTag(PACKAGED_CSP)}<script type="module" src="./page.js"></script></head>
     <body><img id="picture" src="kelmo-media://one"><a id="out" href="https://example.org/" target="_blank">out</a>
     <dialog><input></dialog></body></html>`,
  );
  // Asks as soon as the page's own script runs, so the bridge has to be in place before that. The
  // answer is not used.
  writeFileSync(join(folder, 'page.js'), 'asker.ask("describe");');
  const bridge = join(folder, 'bridge.js');
  writeFileSync(
    bridge,
    `const { ask, expose, hear } = require('desktop-bridge');
     expose('asker', { ask: (channel, ...args) => ask(channel, args), hear: (listener) => hear('told', listener) });`,
  );
  mkdirSync(join(folder, 'data'));
  window = openWindow({
    ...DRIVEN,
    title: 'Test',
    width: 1300,
    height: 900,
    minWidth: 800,
    minHeight: 600,
    backgroundColor: '#0f1117',
    page: address,
    bridge,
    userDataFolder: join(folder, 'data'),
    schemes: { 'kelmo-media': async () => ({ type: 'image/png', body: Buffer.from(PIXEL, 'base64') }) },
    answer: ({ channel, args }) => answers[channel]?.(...args),
    // The query and the fragment are cut off before comparing, so the page's address followed by
    // ?a=1 or #b still counts as its own.
    isOwnPage: (asked) => asked.split(/[?#]/)[0] === address,
    onForeignAddress: (asked) => foreign.push(asked),
  });
  // Two independent askers. Each looks into questionsBeforeLeaving at the moment of leaving, so a
  // test switches one on by adding its title and off by removing it; null means that it has
  // nothing to ask. The second callback notes the title when leaving is agreed to.
  for (const title of ['Discard it?', 'Stop it?']) {
    const question = { title, message: '', detail: `${title} `, buttons: ['Keep', 'Leave'] };
    window.beforeLeaving(
      () => (questionsBeforeLeaving.includes(title) ? question : null),
      () => agreed.push(title),
    );
  }
  // The driver finds the window through its data folder, so the window has to be opened first.
  page = await drivePage(join(folder, 'data'));
  dialogs = await Dialogs.of(page);
});

afterAll(async () => {
  // The window is closed first, because it still uses files in the folder that is deleted next.
  await window.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

beforeEach(() => {
  // Fresh arrays rather than emptied ones. The callbacks given to the window read these variables
  // when they are called, so they see the new arrays.
  foreign = [];
  questionsBeforeLeaving = [];
  agreed = [];
});

test('absent and null stay apart, and a failure arrives as its sentence', async () => {
  // The comparisons with undefined and null are made within the page, so that the driver's own way
  // of carrying results cannot blur the difference.
  const heard = await page.evaluate(async () => [
    await asker.ask('describe', 1, undefined, null, [null]),
    (await asker.ask('absent')) === undefined,
    (await asker.ask('null')) === null,
    await asker.ask('fail').catch((failure) => failure.message),
  ]);
  expect(heard).toEqual([
    ['1', 'absent', 'null', '[null]'],
    true,
    true,
    "Error invoking remote method 'fail': Error: There is no such chapter.",
  ]);
});

test('a frame within the page is given nothing, and takes nothing from the page', async () => {
  const heard = await page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    // Asks for an own property of the frame's global object, which is where the page itself finds
    // the bridge. The two questions after it show that the page's bridge works both while the
    // frame is there and after it is gone.
    const given = Object.hasOwn(frame.contentWindow as object, 'asker');
    const answer = await asker.ask('describe', 'still here');
    frame.remove();
    return [given, answer, await asker.ask('describe')];
  });
  expect(heard).toEqual([false, ['"still here"'], []]);
});

test('a very long answer arrives whole, between what was told before and after it', async () => {
  const order = await page.evaluate(async () => {
    const arrived: unknown[] = [];
    const told = new Promise<void>((resolve) => {
      const stop = asker.hear((what) => {
        arrived.push(what);
        // Stops listening at the last message, and by the same call settles the promise awaited
        // below.
        if (what === 'after') resolve(stop());
      });
    });
    const answer = (await asker.ask('long')) as string;
    // A character that was cut in two would have arrived as two others.
    arrived.push(answer.length, answer.replaceAll('😀é', ''));
    // The second message may still be on its way when the answer is there, so the list is returned
    // only after it.
    await told;
    return arrived;
  });
  expect(order).toEqual(['before', LONG / 2, '', 'after']);
});

test('a long answer arrives also when the disk takes nothing more', async () => {
  const inTheWay = join(folder, 'data', 'window', 'letter');
  // A folder under this name makes it impossible to write a file there. Both calls are strict as
  // well: mkdirSync throws if a letter from an earlier answer still lies there, and rmdirSync
  // throws if the folder is not empty.
  mkdirSync(inTheWay);
  expect(await page.evaluate(() => asker.ask('lengthy').then((answer) => (answer as string).length))).toBe(1_000_000);
  rmdirSync(inTheWay);
});

test('the menu of the browser stands beside no text, and in a field it helps to spell', async () => {
  const shown = await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement('textarea'));
    // dispatchEvent returns false when a listener has prevented the default, so false means that
    // no menu would open and true that the browser's menu may.
    const asked = [document.body, field].map((place) =>
      place.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true })),
    );
    field.remove();
    return asked;
  });
  expect(shown).toEqual([false, true]);
});

test('a word can be looked for on the page, while keys of a browser do nothing', async () => {
  const passes = (key: string) =>
    page.evaluate((key) => {
      // Here too false means that the key was held back: Ctrl+F and Ctrl+G reach the browser,
      // Ctrl+P does not.
      const press = new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true });
      return document.body.dispatchEvent(press);
    }, key);
  expect(await Promise.all(['f', 'g', 'p'].map(passes))).toEqual([true, true, false]);
});

test('the window stays on its page and loads nothing from elsewhere', async () => {
  const loaded = await page.evaluate(async () => {
    // fetch rejects only when no response comes at all. A response with an error status would
    // therefore count as not refused.
    const isRefused = (asked: string) =>
      fetch(asked).then(
        () => false,
        () => true,
      );
    const refused = [await isRefused('https://example.org/'), await isRefused('../data/window/Local State')];
    // A picture that could not be loaded has a natural width of 0, so 1 shows that the window's
    // own scheme delivered it.
    return [...refused, (document.getElementById('picture') as HTMLImageElement).naturalWidth];
  });
  expect(loaded).toEqual([true, true, 1]);

  // Three ways out of the page: a link to a new tab, open() and a change of location. Each has to
  // end in onForeignAddress, in this order, with the page still at its address and no second page
  // opened.
  await page.click('#out');
  await page.evaluate(() => {
    open('mailto:someone@example.org');
    location.href = 'https://example.org/elsewhere';
  });
  await expect
    .poll(() => foreign)
    .toEqual(['https://example.org/', 'mailto:someone@example.org', 'https://example.org/elsewhere']);
  expect(page.url()).toBe(address);
  expect(page.context().pages()).toHaveLength(1);
});

test('whoever is still typing answers no question by it', async () => {
  await page.evaluate(() => document.body.appendChild(document.createElement('textarea')).focus());
  const asked = window.ask({ title: 'Send it?', message: 'It costs a little.', buttons: ['Cancel', 'Send'] });
  await dialogs.title();
  // The text holds spaces, and a space presses a button that has the focus. Had the dialog taken
  // the keys, it would have been answered here, before Send is pressed.
  await page.keyboard.type('and then ');
  await dialogs.press('Send');
  // The answer is the index of the button, so Send, the second, gives 1.
  expect(await asked).toBe(1);
});

test('a dialog lies above a modal of the page, which hears nothing of it', async () => {
  await page.evaluate(() => {
    const modal = document.querySelector('dialog') as HTMLDialogElement;
    modal.showModal();
    const heard: string[] = [];
    Object.assign(globalThis, { heard });
    // Listeners on the document in the capture phase hear an event before any element below it
    // does, so whatever gets through to the page ends up in this list.
    for (const type of ['keydown', 'pointerdown', 'click', 'focusin', 'focusout', 'input']) {
      document.addEventListener(type, () => heard.push(type), true);
    }
  });
  const question = { title: 'Read it again?', message: 'It costs a little.', buttons: ['Cancel', 'Read'] };
  const pressed = window.ask(question);
  expect(await dialogs.title()).toBe('Read it again?');
  // A click made by script must not answer the question, and not even this one may reach the
  // listeners above. The dialog has to be still open for the real press that follows.
  await page.evaluate(() => {
    document.documentElement.lastElementChild?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  await dialogs.press('Read');
  expect(await pressed).toBe(1);

  // Escape answers with the index given as cancelButton. With 1 the result differs from that of
  // the first button.
  const closed = window.ask({ ...question, cancelButton: 1 });
  await dialogs.title();
  await page.keyboard.press('Escape');
  expect(await closed).toBe(1);
  expect(await page.evaluate(() => (globalThis as unknown as { heard: string[] }).heard)).toEqual([]);
  // Escape would also close a modal of the page, so this one being open shows that the key went to
  // the upper dialog alone.
  expect(await page.evaluate(() => document.querySelector('dialog')?.open)).toBe(true);
});

test('files are chosen by name, and one that exists is replaced only when the author agrees', async () => {
  writeFileSync(join(folder, 'map.png'), '');
  writeFileSync(join(folder, 'Vol. 2.png'), '');
  const opened = window.chooseFiles({ title: 'Add pictures', filters: [{ name: 'Pictures', extensions: ['png'] }] });
  await dialogs.title();
  await page.keyboard.type(join(folder, 'map.png'));
  await page.keyboard.press('Enter');
  expect(await opened).toEqual([join(folder, 'map.png')]);

  // The dot in the proposed name must not be taken for the start of an extension: 'Vol. 2' becomes
  // 'Vol. 2.png'. That file exists already, which brings up the question about replacing it.
  const saved = window.chooseSaveFile({
    title: 'Save the map',
    proposedName: 'Vol. 2',
    filter: { name: 'Pictures', extensions: ['png'] },
  });
  await dialogs.title();
  await page.keyboard.press('Enter');
  await dialogs.press('Replace');
  expect(await saved).toBe(join(folder, 'Vol. 2.png'));

  const given = window.chooseFolder({});
  await dialogs.title();
  await page.keyboard.press('Escape');
  // Cancelling gives null rather than an empty path.
  expect(await given).toBeNull();
});

test('the author is asked before a reload or a close, and may stay', async () => {
  questionsBeforeLeaving = ['Discard it?'];
  const documents: string[] = [];
  const forget = window.onLoaded(() => documents.push('loaded'));
  await page.keyboard.press('Control+r');
  await dialogs.press('Keep');
  // Waits until the dialog is gone, so that the next step cannot find and press the old one.
  await dialogs.closed();
  // The window's own button, the system's keys and the browser's menu end in this.
  await page.close({ runBeforeUnload: true });
  await dialogs.press('Keep');
  await dialogs.closed();
  // Two askers make one question.
  questionsBeforeLeaving.push('Stop it?');
  await page.keyboard.press('Control+r');
  // When both ask, the later asker gives the title, and the text of the earlier one stands in the
  // same dialog.
  await expect.poll(() => dialogs.title()).toBe('Stop it?');
  expect(await dialogs.text()).toContain('Discard it?');
  await dialogs.press('Keep');
  await dialogs.closed();
  // After three refusals no document was loaded, and no asker was told that leaving was agreed to.
  expect([documents, agreed]).toEqual([[], []]);

  questionsBeforeLeaving.pop();
  await page.keyboard.press('Control+r');
  await dialogs.press('Leave');
  await expect.poll(() => documents).toEqual(['loaded']);
  forget();
  // The test's own driver may hear of the new document a moment later.
  await expect.poll(() => page.evaluate(() => asker.ask('describe', 'again'))).toEqual(['"again"']);
});

test('a reload brings back the page that the program came with, though an upgrade has replaced its files', async () => {
  writeFileSync(join(folder, 'page.html'), '<!doctype html><p>A newer page</p>');
  rmSync(join(folder, 'page.js'));
  // The listener is set up before the key is pressed, since the array is built from left to right.
  // Otherwise a quick reload could be missed.
  const [loaded] = await Promise.all([
    new Promise<string>((resolve) => {
      const forget = window.onLoaded(() => {
        forget();
        resolve('loaded');
      });
    }),
    page.keyboard.press('Control+r'),
  ]);
  expect(loaded).toBe('loaded');
  await expect.poll(() => page.evaluate(() => document.getElementById('out')?.textContent)).toBe('out');
});

test('a page that crashes is opened again', async () => {
  const session = await page.context().newCDPSession(page);
  // The crash can leave this command without a proper reply, so it is not awaited. Nothing is
  // awaited between it and the listeners below either, which therefore stand before any event can
  // arrive.
  session.send('Page.crash').catch(() => undefined);
  const loaded = await new Promise<string>((resolve) => {
    const forget = window.onLoaded(() => resolve('loaded'));
    // A window that closes instead of recovering makes the test fail at once, rather than at its
    // time limit.
    window.onClosed(() => resolve('closed'));
    return forget;
  });
  expect(loaded).toBe('loaded');
});
