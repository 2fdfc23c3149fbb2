/*
 * Tests the character editor in a running application, above all what happens to unsaved choices
 * and to saves that fail. One application serves the whole run, and every test gets a new series
 * with the same three characters. Tests act through the editor's dialog but prepare data and check
 * results through the application's own interface in the page. This shows what was really stored,
 * not just what the editor displays.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Application, startApplication } from './kit';

let application: Application;
let page: Page;

beforeAll(async () => {
  application = await startApplication();
  page = application.page;
});
afterAll(() => application.close());

// The values are chosen to clash. Mara and The Heron differ in build and occupation, The Heron
// alone has an age, and Tom Reed has none of these, which the absorb and disown tests count on.
beforeEach(async ({ task }) => {
  // The function runs inside the page and cannot see variables of the test, so the name is handed
  // over as an argument.
  await page.evaluate(async (name) => {
    await taleweft.series.create({ name });
    await taleweft.writing.createCharacter({ name: 'Mara', build: 'slight', occupation: 'pilot' });
    await taleweft.writing.createCharacter({ name: 'Tom Reed' });
    await taleweft.writing.createCharacter({ name: 'The Heron', build: 'tall', occupation: 'thief', age: '40' });
  }, task.id);
  // The series and characters were made behind the window's back, so the page is loaded afresh to
  // show them.
  await page.reload();
});

const editor = () => page.getByRole('dialog', { name: /^Edit: / });
/**
 * Takes the last match, as the same label can occur more than once in the editor.
 */
const press = (name: string) => editor().getByRole('button', { name, exact: true }).last().click();
const fill = (name: string, text: string) => editor().getByRole('textbox', { name, exact: true }).fill(text);
const see = (text: string | RegExp) => editor().getByText(text).first().waitFor();
const goTo = (tab: string) => editor().getByRole('tab', { name: tab }).click();
const closed = () => editor().waitFor({ state: 'detached' });

async function edit(name: string, tab = 'basic'): Promise<void> {
  // Changing just the fragment of the address opens the record without loading the page again.
  await page.evaluate((link) => location.assign(link), `#/writers-room?open=character_profile:${name}&tab=${tab}`);
  await editor().waitFor();
}

async function choose(label: string | RegExp, name: string): Promise<void> {
  await editor().getByRole('combobox', { name: label }).click();
  // The options are sought in the whole page, not within the editor.
  await page.getByRole('option', { name, exact: true }).click();
}

async function addTie(typed: string, sentence: string): Promise<void> {
  await fill('A tie with', typed);
  await editor().getByLabel('How they are tied').selectOption({ label: sentence });
  await press('Add tie');
}

/**
 * Reads the saved state past the editor, so edits that still wait for the Save do not appear in
 * it.
 */
const stored = (name: string) =>
  page.evaluate(
    async (name) => ({
      record: await taleweft.writing.getCharacter(name),
      skills: await taleweft.writing.getCharacterSkills(name),
      ties: await taleweft.writing.getCharacterRelationships(name),
      faces: await taleweft.writing.listPersonas(name),
    }),
    name,
  );

test('skills and ties wait for the Save, and making the other character costs no typing', async () => {
  await edit('Mara');
  await fill('Age', '31');
  await editor().getByLabel('Gender').selectOption('FEMALE');
  await goTo('Ties');
  // The typed “tom-reed” is resolved to the existing Tom Reed. That is why the second attempt,
  // spelled differently, is refused as already listed.
  await addTie('tom-reed', 'Mara is the Mother of Tom Reed');
  await see('→ Tom Reed (Mother) not saved yet');
  await addTie('Tom Reed', 'Mara is the Mother of Tom Reed');
  await see('That relationship is already listed.');
  await fill('A tie with', 'Una');
  await press('Create “Una” and add the tie');
  await see('→ Una');
  await goTo('Skills');
  await fill('Skill', 'Sailing');
  await press('Add skill');
  await fill('Skill', 'Typed, never added');
  // Una has been created by now, but Mara's own age, skills and ties are still untouched.
  expect(await stored('Mara')).toMatchObject({ record: { age: '' }, skills: [], ties: [] });

  await press('Save');
  await closed();
  const { record, skills, ties } = await stored('Mara');
  expect(record).toMatchObject({ age: '31', gender: 'FEMALE' });
  // A skill left in the field without pressing the button is saved as well.
  expect(skills.map(({ name }) => name)).toEqual(['Sailing', 'Typed, never added']);
  // Mother is stored as the general type PARENT_OF, and Una's tie, for which no sentence was
  // chosen, as KNOWS. Sorting frees the check from the stored order.
  expect(ties.map(({ to, type }) => `${type} ${to}`).sort()).toEqual(['KNOWS Una', 'PARENT_OF Tom Reed']);
});

test('a Save that fails after its rename can be tried again, with the ties under the new name', async () => {
  await page.evaluate(() => taleweft.writing.addCharacterRelationship('Mara', 'Tom Reed', 'KNOWS', { since: 'May' }));
  await edit('Mara');
  await fill('Name', 'Mara Voss');
  await goTo('Ties');
  await press('Details');
  await fill('How it feels', 'wary');
  await addTie('The Heron', 'Mara is the Friend of The Heron');
  // The deletion happens while the editor still lists the tie, so the Save renames Mara first and
  // then fails on the missing character.
  await page.evaluate(() => taleweft.writing.deleteCharacter('The Heron'));
  await press('Save');
  await see('no character named "The Heron"');

  await press('Remove “The Heron (Friend)”');
  await press('Save');
  await closed();
  // The second Save has to work from the new name. The old detail “May” survives beside the new
  // “wary”, and the tie is neither lost nor doubled.
  expect((await stored('Mara Voss')).ties).toEqual([
    { from: 'Mara Voss', to: 'Tom Reed', type: 'KNOWS', since: 'May', dynamic: 'wary' },
  ]);
});

test('a tie whose type has left the vocabulary is told from its start, and refuses no Save', async () => {
  await page.evaluate(async () => {
    const { row } = await taleweft.writing.addRelationshipType('Godparent');
    await taleweft.writing.addCharacterRelationship('Tom Reed', 'Mara', row.type, { since: 'May' });
    // The type is removed while a tie still uses it, so the editor must show and save a tie whose
    // type it no longer offers.
    await taleweft.writing.removeRelationshipType(row.type);
  });
  await edit('Mara');
  await fill('Occupation', 'Pilot');
  await goTo('Ties');
  // The tie begins at Tom Reed, so it is worded from his side even in Mara's editor.
  await see('← Tom Reed is the godparent of Mara');
  await press('Details');
  await fill('Since when', 'June');
  await press('Save');
  await closed();
  const { record, ties } = await stored('Mara');
  expect([record?.occupation, ties[0]?.since]).toEqual(['Pilot', 'June']);
});

test('an absorb forgets its choices with the other name, and takes only the fields that were chosen', async () => {
  await edit('Mara');
  await press('Same character, another name…');
  await choose('The other name:', 'Tom Reed');
  await editor().getByRole('radio', { name: '“Mara”', exact: true }).click();
  // Changing the other name must drop the survivor picked for Tom Reed, so the editor asks for it
  // again.
  await choose('The other name:', 'The Heron');
  await see('Choose which name survives');
  await editor().getByRole('radio', { name: 'renames this record' }).click();
  await editor().getByRole('radio', { name: '“thief”' }).click();
  // The two disagreements are build and occupation. Age does not count, because Mara has none.
  await see('taking 1 of 2 disagreeing fields from “The Heron”');
  await press('Yes — one character named “The Heron”');
  await closed();
  // Occupation was chosen from The Heron, while build was left alone and stays Mara's, although
  // the surviving name is The Heron's.
  expect((await stored('The Heron')).record).toMatchObject({ aliases: ['Mara'], build: 'slight', occupation: 'thief' });
});

test('a disown needs a reason, and moves only the fields ticked for the record that is chosen last', async () => {
  await edit('The Heron');
  await press('This record is not a person…');
  // Spaces alone are no reason, so the button stays disabled.
  await fill('Why is this not a person?', '  ');
  expect(await editor().getByRole('button', { name: 'Say why first' }).isDisabled()).toBe(true);
  await fill('Why is this not a person?', 'A bird.');
  await choose(/^Keep any of its fields/, 'Tom Reed');
  await editor().getByRole('checkbox', { name: /^age/ }).check();
  // Age was ticked for Tom Reed. Switching to Mara must forget that tick, which is why her age is
  // still empty at the end.
  await choose(/^Keep any of its fields/, 'Mara');
  await editor()
    .getByRole('checkbox', { name: /^build/ })
    .check();
  // The one replaced value is build, where “tall” takes the place of “slight”.
  await see('and 1 you are keeping replaces a value already on “Mara”.');
  await press('Yes — “The Heron” is not a person');
  await closed();
  expect((await stored('Mara')).record).toMatchObject({ build: 'tall', age: '', occupation: 'pilot' });
  expect((await stored('The Heron')).record).toBeNull();
});

test('a face or a variant that is joined through a third is not reported as unlinked', async () => {
  // Both links form chains: Mara to The Heron to Tom Reed, and Mara to young to old. The ends have
  // no direct link to Mara.
  await page.evaluate(async () => {
    await taleweft.writing.linkPersona('Mara', 'The Heron');
    await taleweft.writing.linkPersona('The Heron', 'Tom Reed');
    await taleweft.writing.createCharacterVariant('Mara', 'young', { copyFields: false });
    // The variant of a variant is named after the base character, so it becomes “Mara (old)”.
    await taleweft.writing.createCharacterVariant('Mara (young)', 'old', { copyFields: false });
  });
  async function unlink(member: string, verb: string): Promise<void> {
    const row = editor().getByRole('group', { name: member, exact: true });
    // The first click asks for confirmation and the second, on a button with the same verb, gives
    // it.
    await row.getByRole('button', { name: verb }).click();
    await row.getByRole('button', { name: verb }).click();
  }
  await edit('Mara', 'personas');
  await unlink('Tom Reed', 'Withdraw');
  await see('“Tom Reed” is still joined to “Mara” through “The Heron”.');
  // The refused withdrawal leaves its question open, so it is cancelled before the next one.
  await editor().getByRole('tabpanel').getByRole('button', { name: 'Cancel' }).click();
  await unlink('The Heron', 'Withdraw');
  await see('“The Heron” is no longer recorded as a face of this person.');
  // Tom Reed was joined through The Heron alone, so withdrawing The Heron leaves Mara with no
  // faces at all.
  expect((await stored('Mara')).faces).toEqual([]);

  await goTo('Variants');
  await unlink('Mara (old)', 'Unlink');
  await see('“Mara (old)” is still joined to “Mara” through “Mara (young)”.');
});
