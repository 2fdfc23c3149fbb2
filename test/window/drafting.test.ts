/*
 * Takes an author through the interface from an empty installation to a chapter written by a
 * model, and checks both what the pages show and what the provider was asked. Each test starts its
 * own provider, whose answer function tells the kinds of question apart and replies from a script.
 * The first test is one long path on which each step uses what the earlier ones left: the approved
 * plan feeds the brief, the brief feeds the draft, and the draft becomes text that later questions
 * carry along. The second holds an answer back to catch the window while it is writing.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type Question, type Reply, STAND_IN_KEYS } from '../../src/main/runs/kit/standIn';
import type { AiProvider } from '../../src/shared/ai/constants';
import { DEFAULT_BRIEF_OPTIONS } from '../../src/shared/types/writing/brief';
import { isTriage, readPassage } from '../main/ipc-handlers/passageReader';
import { Dialogs, startApplication } from './kit';
import { startProviders } from './providers';

/**
 * Set into a regular expression unescaped further down, so characters with a special meaning there
 * would change what is matched.
 */
const REQUEST = 'Bring Mara to the ford at night.';
/**
 * The tag is there on purpose: the run's page must show it as written, and as markup it would
 * vanish from the text. The line break matters too, since the first line alone is looked for
 * later.
 */
const SCENE = `Mara came down to the ford after dark, and the water stood higher than she had ever seen it. <b>Nobody</b>
had crossed since the flood. She took off her boots, tied them round her neck, and felt for the first stone.`;

const ask = (question: string): Reply => ({ toolCalls: [{ name: 'request_approval', input: { question } }] });
const PLAN = {
  workingTitle: 'The Ford',
  logline: 'Mara crosses in the dark.',
  sections: [],
  characterArcs: [],
  characterRoles: { Mara: 'main' },
};

/** The ghostwriter's turns, in order. */
const PLANNING: Reply[] = [
  ask('Shall Mara drown?'),
  ask('Shall she cross at night?'),
  { toolCalls: [{ name: 'generate_chapter_brief', input: PLAN }] },
  { text: 'The plan is among your drafts.' },
];

/**
 * Questions are told apart by what they carry: a chat offers the approval tool, and a request to
 * write opens with a fixed heading.
 */
const isChat = ({ tools }: Question): boolean => tools.includes('request_approval');
const isWriting = ({ user }: Question): boolean => user.startsWith('THE WORLD SO FAR');

test.each<{ provider: AiProvider; model: string }>([
  { provider: 'anthropic', model: 'claude-sonnet-4-6' },
  { provider: 'google', model: 'gemini-2.5-flash' },
  { provider: 'ollama', model: 'qwen2.5:7b' },
])(
  'with $provider an author plans a chapter, exports its brief, has it drafted and makes a chapter of the draft',
  async ({ provider, model }) => {
    // A copy for each provider, because the answers below take turns off its front. Sharing
    // PLANNING would leave nothing for the second provider.
    const turns = [...PLANNING];
    const { standIn, environment, stop } = await startProviders({
      localModels: { 'qwen2.5:7b': { context: 131_072, capabilities: ['completion', 'tools'] } },
      answer(question) {
        // The chat is recognised first and uses up one turn for each question. A question beyond
        // the script gets an error, so that an unexpected extra call shows. Readings that are
        // neither chat, writing nor triage find nothing.
        if (isChat(question)) return turns.shift() ?? { error: 'The conversation was over.' };
        if (isWriting(question)) return { text: SCENE };
        return isTriage(question) ? readPassage(question) : { json: { items: [], confidence: 'high' } };
      },
    });
    onTestFinished(stop);
    const keys = { ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic, GEMINI_API_KEY: STAND_IN_KEYS.google };
    const application = await startApplication({ environment: { ...environment, ...keys } });
    const { page, userDataFolder } = application;
    const dialogs = await Dialogs.of(page);
    const main = page.getByRole('main');
    const press = (name: string) => main.getByRole('button', { name, exact: true }).click();
    const see = (words: string | RegExp) => main.getByText(words).first().waitFor();
    const goTo = (name: string) =>
      page.getByRole('navigation', { name: 'Pages' }).getByRole('button', { name }).click();
    // Called after each step that sends something to the model. A local model costs nothing, so no
    // dialog is expected there; with the others the dialog must appear, and its button usually
    // names the model.
    async function pay(button = `Send to ${model}`): Promise<void> {
      if (provider === 'ollama') return;
      expect(await dialogs.title()).toBe('This run is billed');
      await dialogs.press(button);
    }

    await press('Create your first story');
    await page.keyboard.type('The Salt Road');
    await page.keyboard.press('Enter');
    await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
    await page.evaluate(
      async ({ provider, model }) => {
        // One model for the three tiers, so that the button of the billing dialog carries the same
        // name whichever tier is used.
        await taleweft.models.set(provider, { triage: model, extraction: model, escalation: model });
        await taleweft.ingestProvider.set(provider);
        await taleweft.writing.createCharacter({ name: 'Mara', occupation: 'pilot' });
        await taleweft.writing.createLocation({ name: 'The Ford' });
      },
      { provider, model },
    );

    await goTo("Writer's Room");
    // Waits until the page counts the character that was created behind its back.
    await main.getByRole('region', { name: 'Characters' }).getByText('1', { exact: true }).waitFor();
    await press('+ New chapter');
    await pay();
    await see('Shall Mara drown?');
    await main.getByPlaceholder('Add a note (optional)...').fill('She has to live.');
    await press('Reject');
    await see('Shall she cross at night?');
    await press('Approve');
    await see('The plan is among your drafts.');
    // The first chat question, asked before any decision, is skipped. The second carries the
    // refusal and the third the approval.
    const [, afterNo, afterYes] = standIn.questions.filter(isChat).map(({ body }) => JSON.stringify(body));
    expect(afterNo).toContain('She has to live.');
    // The decision may lie in the body as JSON within JSON, with escaped quotes between word and
    // value. \W+ passes over such characters, so approved\":true matches as well as approved:
    // true.
    expect(afterNo).not.toMatch(/approved\W+true/);
    expect(afterYes).toMatch(/approved\W+true/);

    await main.getByRole('tab', { name: 'Write from the bible' }).click();
    for (const [kind, name] of Object.entries({ Characters: 'Mara', Locations: 'The Ford' })) {
      await press(`${kind} (0 of 1 checked)`);
      await main.getByRole('checkbox', { name, exact: true }).check();
    }
    await see('1 characters · 1 locations in the cast');
    await main.getByLabel('What should this piece do').fill(REQUEST);
    const file = join(userDataFolder, 'notes.md');
    await press('Export the notes…');
    await dialogs.typePath(file);
    await see(`Written to ${file}`);
    const notes = readFileSync(file, 'utf8');
    // The s flag lets .* run across lines, so this also checks the order: title, logline from the
    // plan, the character's occupation, then the length asked for.
    expect(notes).toMatch(
      /^# Brief — The Ford\n.*Mara crosses in the dark\..*occupation\*\*: pilot.*about 1200 words/s,
    );
    expect(notes.endsWith(`## WHAT TO WRITE\n\n${REQUEST}\n`)).toBe(true);

    await press('Write the text');
    await pay();
    await see(/^\d+ words written, against 1,200 asked for\./);
    // Exactly one request to write was sent, with the character's entry in it and the author's own
    // words at its very end.
    expect(standIn.questions.filter(isWriting).map(({ user }) => user)).toEqual([
      expect.stringMatching(new RegExp(`#### Mara.*${REQUEST}$`, 's')),
    ]);

    await goTo('Writing Runs');
    await see('<b>Nobody</b>');
    await press('Read this into my bible');
    await pay('Send it');
    await see(/^Read in — /);
    await press('Make this a chapter');
    await see(/^Now a chapter — /);
    const bodies = await page.evaluate(async () => {
      const roster = await taleweft.roster.list((await taleweft.book.ensure()).id);
      return Promise.all(roster.map(async ({ chapterId }) => (await taleweft.section.get(chapterId))?.body.trim()));
    });
    // The planned chapter is still empty, and the draft stands beside it as a second entry until
    // it is chosen as the version in the book.
    expect(bodies).toEqual(['', SCENE]);

    await page.getByRole('button', { name: /variant — written by/ }).click();
    await press('Make this the version in the book');
    await main.getByRole('heading', { name: 'Chapter 1: The Ford' }).waitFor();
    await goTo("Writer's Room");
    await main.getByLabel('What should this piece do').fill('Go on from there.');
    await press('Write the text');
    await pay();
    await see(/^\d+ words written, against/);
    // The chosen version now counts as the story so far, so its first line has to appear in the
    // next request.
    expect(standIn.questions.findLast(isWriting)?.user).toContain(SCENE.split('\n')[0]);
    await main.getByRole('tab', { name: 'Chapter chat' }).click();
    await see('The plan is among your drafts.');
    // The four planned turns are used up by now, so the reply has to be added before the message
    // is sent.
    turns.push({ text: 'She has crossed.' });
    await main.getByLabel('Message').fill('What comes next?');
    await press('Send');
    await pay();
    await see('She has crossed.');
    // The last chat question must carry the saved plan in its system text and the author's earlier
    // note in its body, although other pages were visited in between.
    const { system, body } = standIn.questions.findLast(isChat) ?? {};
    expect(system).toContain('ch01-chapter-plan.md');
    expect(JSON.stringify(body)).toContain('She has to live.');
    await application.close();
  },
);

test('the window asks before it closes over a scene that is being written, and a scene that she waits for is kept', async () => {
  let arrive = (_: Reply): void => undefined;
  // The executor runs at once, so arrive is the real resolver before anyone can call it. Until
  // then the provider keeps the question open.
  const scene = new Promise<Reply>((resolve) => (arrive = resolve));
  const { standIn, environment, stop } = await startProviders({ answer: () => scene });
  onTestFinished(stop);
  const application = await startApplication({ environment });
  const { page } = application;
  const dialogs = await Dialogs.of(page);
  // Without runBeforeUnload the driver would close the page without letting it ask.
  const closeWindow = () => page.close({ runBeforeUnload: true });

  await page.getByRole('main').getByRole('button', { name: 'Create your first story', exact: true }).click();
  await page.keyboard.type('The Salt Road');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
  // Not awaited here, because the promise settles only after arrive has been called below.
  const written = page.evaluate(
    async ({ model, options }) => {
      await taleweft.models.set('ollama', { triage: model, extraction: model, escalation: model });
      await taleweft.ingestProvider.set('ollama');
      const { id } = await taleweft.chapter.createNext({ title: 'The Ford' });
      return taleweft.writing.generate(id, null, options, 'Bring Mara to the ford.');
    },
    { model: 'qwen2.5:7b', options: DEFAULT_BRIEF_OPTIONS },
  );
  // Once the provider has the question, the writing is surely under way and closing has something
  // to interrupt.
  await expect.poll(() => standIn.questions.length).toBe(1);
  await closeWindow();
  expect(await dialogs.title()).toBe('Close before this is done?');
  await dialogs.press('Keep it open');
  await dialogs.closed();
  arrive({ text: SCENE });
  expect(await written).toMatchObject({ ok: true, file: expect.any(String) });
  // With the scene finished, the same close asks nothing, and the process ends with code 0.
  await closeWindow();
  expect(await application.ended).toBe(0);
  await application.close();
});
