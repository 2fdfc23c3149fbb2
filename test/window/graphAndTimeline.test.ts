/*
 * Drives one running window through the knowledge graph, the timeline and the exposure audit, over
 * a small book that writeBook puts straight into the database. The tests share that window and its
 * data and depend on their order: the timeline test undoes its events before the next one counts
 * them, and the last one starts on the page its predecessor left open. Marks on the timeline
 * canvas are not elements, so findMark locates them by hovering, and the click and drag helpers
 * work from the coordinates it returns.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { inserter } from '../../bench/kit/longSeries';
import { startOnSeries } from '../../bench/kit/startOnSeries';
import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { EVENT_ROW_Y } from '../../src/shared/timeline/layout/viewport';
import { type Application, newFolder } from './kit';

const SCENES = [
  { name: 'The quay', chapter: 0, people: ['Mara', 'Ivo'] },
  { name: 'The storm', chapter: 1, people: ['Mara'] },
  { name: 'The wreck', chapter: 1, people: ['Mara', 'Oda'] },
];
/**
 * Where each name's quote starts in the content. These must be multiples of 6, the length of
 * "Salt. ", or the quoted "Salt." would not match the text. Mara at 0 and Ivo at 6 fall in the
 * first chapter, Oda at 402 (67 × 6) in the second, which starts at 300. So the graph has 2 nodes
 * as of the first chapter and 3 as of the second.
 */
const FIRST_MET_AT = { Mara: 0, Ivo: 6, Oda: 402 };

/** A book of two chapters, as its reading leaves it. */
function writeBook(dbPath: string): void {
  initDatabase(dbPath);
  const raw = getRawDatabase();
  const insert = inserter(raw);
  // No book is inserted here, so its row has to exist already.
  const book_id = raw.prepare('SELECT id FROM books').pluck().get() as string;
  const [document_id, content] = ['salt', 'Salt. '.repeat(100)];
  insert('documents', { id: document_id, title: 'Salt', content, content_hash: 'salt', codepoint_length: 600 });
  for (const [at, title] of ['Ashore', 'At sea'].entries()) {
    const span = { document_id, char_start: at * 300, char_end: at * 300 + 300 };
    insert('chapters', { id: `chapter ${at}`, book_id, number: at + 1, title, ...span });
  }
  for (const [at, { name, chapter, people }] of SCENES.entries()) {
    // Scenes start 50 characters apart and are 40 long, shifted by 300 per chapter to stay inside
    // it: 0–40, 350–390 and 400–440. Oda's quote at 402 thus lies in the wreck, the scene she
    // takes part in.
    const span = { document_id, char_start: at * 50 + chapter * 300, char_end: at * 50 + chapter * 300 + 40 };
    insert('scene_profiles', { name, participants: JSON.stringify(people), chapter_id: `chapter ${chapter}`, ...span });
  }
  const whole = { document_id, char_start: 0, char_end: content.length };
  insert('ingestion_chunks', { id: 'all', ...whole, ordinal: 0, text: content, chunk_hash: 'all' });
  for (const [name, char_start] of Object.entries(FIRST_MET_AT)) {
    insert('character_profiles', { name, secrets: name === 'Mara' ? 'She sank the Petrel.' : '' });
    const claim = { subject_kind: 'character', subject_ref: name, field: 'occupation', asserted_value: 'salter' };
    const quote = { document_id, chunk_id: 'all', quote: 'Salt.', char_start, char_end: char_start + 5 };
    insert('bible_facts', { id: name, ...claim, origin: 'revealed' });
    insert('bible_fact_evidence', { id: name, fact_id: name, ...quote });
  }
  closeDatabase();
}

let application: Application;
let page: Page;

beforeAll(async () => {
  application = await startOnSeries(newFolder(), writeBook);
  ({ page } = application);
  await page.setViewportSize({ width: 1400, height: 900 });
  await page.getByText('connected', { exact: true }).waitFor();
});
afterAll(() => application.close());

/**
 * Takes the last match, so a dialog's button wins over one of the same name that stands earlier in
 * the document.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const see = (text: string | RegExp) => page.getByText(text).first().waitFor();
const field = (name: string) => page.getByRole('main').getByLabel(name, { exact: true });
const inspected = (title: string) =>
  page.getByLabel('Inspector').getByRole('heading', { name: title, exact: true }).waitFor();
const storedTitles = () =>
  page.evaluate(async () => (await taleweft.timeline.assemble()).events.map(({ title }) => title));

/** Runs the pointer along the row of events, as an author does who looks for a title. */
function findMark(title: string): Promise<{ x: number; y: number }> {
  return page.locator('main canvas').evaluate(
    (canvas: HTMLElement, [wanted, rowY]) => {
      const { left, right, top } = canvas.getBoundingClientRect();
      const hits: number[] = [];
      for (let clientX = left; clientX < right; clientX += 1) {
        canvas.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY: top + rowY }));
        // The title is read right after the dispatch, without a wait, so the canvas has to set it
        // while it handles the move.
        if (canvas.title === wanted) hits.push(clientX);
      }
      // Takes the middle hit: for 100 to 104 that is index 2, so 102. Without a hit x is -1 rather
      // than an error, which lets a test check that an event is not drawn.
      return { x: hits[Math.floor(hits.length / 2)] ?? -1, y: top + rowY };
    },
    [title, EVENT_ROW_Y] as const,
  );
}

async function clickMark(title: string): Promise<void> {
  const { x, y } = await findMark(title);
  await page.mouse.click(x, y);
}

/**
 * Leaves the button pressed, so the caller has to release it. A dx of 120 arrives as four moves of
 * 30.
 */
async function holdAndMove({ x, y }: { x: number; y: number }, dx: number): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx, y, { steps: 4 });
}

async function dragBy(from: { x: number; y: number }, dx: number): Promise<void> {
  await holdAndMove(from, dx);
  await page.mouse.up();
}

const graphOf = (nodes: string) => page.getByRole('img', { name: `The knowledge graph: ${nodes}`, exact: true });

async function findNode(name: string): Promise<void> {
  await field('Find a node').click();
  await page.getByRole('option', { name, exact: true }).click();
}

test('an author draws a tie in the graph, filters and arranges it, reads it as of a chapter, and audits it', async () => {
  await press(/^Knowledge Graph/);
  await graphOf('3 nodes').and(page.locator('[aria-busy=false]')).waitFor();
  await press('⇄ Connect…');
  await findNode('Mara');
  await findNode('Ivo');
  await press(/Mara .*friend.* Ivo/i);
  await see('Stored: ');
  await press('⇄ Connect mode');
  await press('Reload');
  await see('1 finding');

  // With Mara tied to Ivo, this choice leaves those two and drops Oda. Index 0 brings her back,
  // which the steps below need.
  await field('Which nodes to draw').selectOption({ index: 1 });
  await graphOf('2 nodes').waitFor();
  await field('Which nodes to draw').selectOption({ index: 0 });

  // The one whom nothing ties is brought to the middle, and is dragged away from there.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await press('Investigate');
  await page.getByLabel('Inspector', { exact: true }).getByText('Oda', { exact: true }).first().waitFor();
  const stage = (await graphOf('3 nodes').boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  // The drag starts in the middle of the image, where Oda now stands. The warning about 1 node
  // placed by hand proves that it caught her; a miss would leave nothing to discard.
  await dragBy({ x: stage.x + stage.width / 2, y: stage.y + stage.height / 2 }, 80);
  await press('Re-run layout');
  await see('This discards 1 node you placed by hand');
  await press('Cancel');
  await press('Not relevant');
  await see('No structural gaps found');

  await field('Chapter').selectOption('chapter 0');
  await graphOf('2 nodes').waitFor();
  await field('Chapter').selectOption('chapter 1');
  await graphOf('3 nodes').waitFor();
});

test('an author derives the timeline, reads it by chapter, makes, edits and undoes events, and audits it', async () => {
  await press(/^Timeline/);
  await press('Derive timeline');
  await see('3 of 3 told by here');

  await field('Chapter').selectOption('chapter 0');
  await see('1 shown · 1 of 3 told by here');
  await inspected('The quay');
  expect((await findMark('The storm')).x).toBe(-1);
  await field('Chapter').selectOption({ label: 'All chapters (no filter)' });
  await see('3 of 3 told by here');

  await press('Pin to this event');
  await see('Attached (1)');
  // The field takes the chapter's number, counted from 1, so 2 means the one with the id "chapter
  // 1". The quay was the one scene told in the first chapter; once it is revealed later, 0 of 3
  // are told by there.
  await field('Reveal chapter (syuzhet)').fill('2');
  await press('Set');
  await field('Chapter').selectOption('chapter 0');
  await see('0 shown · 0 of 3 told by here');

  // What was pinned and dragged is there at the next visit.
  await press('Dashboard');
  await press(/^Timeline/);
  await dragBy(await findMark('The storm'), 120);
  const dropped = await findMark('The storm');
  await press('Dashboard');
  await press(/^Timeline/);
  await see('told by here');
  expect(await findMark('The storm')).toEqual(dropped);
  await press('Reset arrangement');
  await page.getByRole('dialog').getByRole('button', { name: 'Reset' }).click();
  // Dividing by 10 and rounding accepts a way back of 115 to just under 125 pixels, around the 120
  // of the drag.
  await expect.poll(async () => Math.round((dropped.x - (await findMark('The storm')).x) / 10)).toBe(12);
  await clickMark('The quay');
  await see('Attached (1)');

  // The first click after a pan counts, also when it waits behind the release on a busy page. A zoom outlasts a save.
  const storm = await findMark('The storm');
  // So far below the row of events there is no mark to catch, so the drag moves the view instead
  // of an event.
  await holdAndMove({ x: storm.x, y: storm.y + 250 }, 30);
  // The calls are sent without waiting for one another, so the new press follows the release at
  // once. The quay was being inspected until now; the prompt to click an event shows that this
  // click cleared it.
  await Promise.all([page.mouse.up(), page.mouse.down(), page.mouse.up()]);
  await see('Click an event on the timeline to inspect it.');
  const panned = await findMark('The quay');
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, 150);
  await page.keyboard.up('Control');
  // Waits until the zoom has visibly moved the mark, so that the position read next is the zoomed
  // one. It is compared again after the new scene is saved.
  await expect.poll(async () => (await findMark('The quay')).x).toBeGreaterThan(panned.x + 50);
  const zoomed = await findMark('The quay');

  await press('New scene');
  await field('Title').fill('The inquest');
  await field('Position').fill('33');
  await field('Time anchor').fill('12-01-04');
  // The same input passes as words here and is refused once the kind asks for a date.
  await page.getByText('“12-01-04” is kept as words').waitFor();
  await field('Anchor kind').selectOption('absolute date');
  await page.getByText('“12-01-04” can’t be read as a date').waitFor();
  await field('Time anchor').fill('1805-01-01');
  await press('Create scene');
  await inspected('The inquest');
  expect(await findMark('The quay')).toEqual(zoomed);

  // A click elsewhere asks before it takes an edit away.
  await clickMark('The wreck');
  await press('Edit scene');
  await field('Time anchor').fill('1805-06-12');
  await field('Anchor kind').selectOption('absolute date');
  await clickMark('The quay');
  await press('Keep typing');
  // Keeping on typing left the wreck open with its edit, so this second click asks again. Saving
  // then goes on to the event that was clicked.
  await clickMark('The quay');
  await press('Save');
  await inspected('The quay');

  await page.getByRole('tab', { name: 'Audit' }).click();
  // Rests on both saved forms: 1805-01-01 for the inquest and 1805-06-12 for the wreck.
  await see(/The inquest.* dated before .*The wreck/);
  await press('Investigate');
  await inspected('The inquest');
  await press('Not relevant');
  await see('Board clear');
  expect(await page.getByRole('tab', { name: 'Audit' }).innerText(), 'nothing waits any more').toBe('Audit');
  await page.getByRole('tab', { name: 'Exposure' }).click();
  await see('Over 0 persona links');

  await press('Delete scene');
  await press('Delete');
  // Undo runs backwards through the delete, the edit and the creation. Each button names the step
  // that is next, so a step too many or too few would leave it unfound.
  await press('Undo delete "The inquest"');
  await inspected('The inquest');
  await press('Undo edit "The wreck"');
  await press('Undo create "The inquest"');
  await expect.poll(storedTitles).toEqual(SCENES.map(({ name }) => name));
});

test('a scene gets a second reality, and one where two versions meet fractures and is mended', async () => {
  await page.evaluate(async () => {
    const { key } = await taleweft.writing.createCharacterVariant('Ivo', 'older', { copyFields: true });
    const participants = ['Ivo', key].map((entityRef) => ({ entityKind: 'character' as const, entityRef, role: null }));
    await taleweft.timeline.createEvent({ title: 'The mirror', seqIndex: 100, participants });
  });
  // The scene was made through the API, so the timeline is left and opened afresh to show it.
  await press('Dashboard');
  await press(/^Timeline/);
  await dragBy(await findMark('The mirror'), -60);
  await clickMark('The mirror');
  await press(/Character variants converged here.*Ivo ×2/);
  await press('Fracture the universe');
  await see('Minted 2 variants + this scene.');
  await press('OK');
  await press('Undo this convergence');
  await see('Character variants converged here');

  await press('New variant of this scene');
  await page.getByLabel('Label for this reality').fill('unbroken');
  await page.keyboard.press('Enter');
  await inspected('The mirror (unbroken)');
  const drawnAt = await page.evaluate(async () => {
    const [{ events }, layout] = await Promise.all([taleweft.timeline.assemble(), taleweft.timeline.getLayout()]);
    return events.filter(({ title }) => title.startsWith('The mirror')).map(({ id }) => layout[id]);
  });
  // The expected value is built from the result itself: exactly two entries, the first a number
  // and the second equal to it. [340, 340] passes, while [undefined, undefined] fails, and so
  // would a third entry left over from the undone fracture.
  expect(drawnAt, 'a new reality stands where its scene was dragged to').toEqual([expect.any(Number), drawnAt[0]]);
  await press('◆ Reality');
  await page.getByRole('region', { name: 'Realities' }).getByRole('button', { name: 'The mirror' }).click();
  // Five are the book's three scenes, the mirror and its unbroken variant, which is the one in
  // another reality.
  await see('5 events · 1 in another reality');
  await see('Click an event on the timeline to inspect it.');
});

test('a finding of the exposure audit leads to a search for its subject', async () => {
  // writeBook uses each name as the id of its fact. Oda's quote lies in the second chapter, but
  // here the audience recognizes the fact in the first.
  await page.evaluate(() =>
    taleweft.disclosure.set({
      factId: 'Oda',
      knower: { kind: 'audience', ref: '' },
      eventKind: 'recognized',
      position: { rung: 'chapter', ref: 'chapter 0' },
    }),
  );
  await page.getByRole('tab', { name: 'Exposure' }).click();
  await press('Find “Oda”');
  await expect.poll(() => field('Search').inputValue()).toBe('Oda');
});
