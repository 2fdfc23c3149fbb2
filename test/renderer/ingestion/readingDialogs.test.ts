import { expect, test } from 'vitest';
import type { RunProviderRequest } from '../../../src/shared/types/ai/ai';
import type { PacketPlan } from '../../../src/shared/types/ingestion/packet';
import { faultsOf } from '../faultsOf';
import { openGallery } from '../gallery/openGallery';
import { type Answers, heldBack } from '../kit';
import { FIRST_READING, NEVER_READ, readBy } from '../readingFixtures';

async function openDialog(name: string, answers: Answers = {}) {
  const page = await openGallery('reading', {}, answers);
  const button = (label: string) => page.getByRole('button', { name: label, exact: true });
  await button(name).click();
  return {
    page,
    button,
    see: (text: string) => page.getByText(text).waitFor(),
    async handedBack() {
      await page.getByRole('dialog').waitFor({ state: 'detached' });
      return JSON.parse(await page.locator('output').innerText());
    },
  };
}

test('the source question waits for a kind and a name, and hands back nothing that it hides', async () => {
  const { page, button, see, handedBack } = await openDialog('source');
  await page.getByLabel('Queue my own material').check();
  expect(await button('Read this file').isDisabled()).toBe(true);
  await page.getByLabel('What is this material?').selectOption('notes');
  await page.getByRole('radio', { name: 'A named person' }).click();
  await see('The name was found at the top of the text');
  await page.getByLabel('The person’s name').fill('  ');
  expect(await button('Read this file').isDisabled()).toBe(true);
  await page.getByLabel('The person’s name').fill(' Jo March ');
  await page.keyboard.press('Escape');
  await button('Read this file').click();
  expect(await handedBack()).toEqual([
    { hand: 'third_party', materialKind: 'notes', canonDefaultOff: false, who: { who: 'person', whoName: 'Jo March' } },
  ]);
});

const SAVED = { triage: 'small', extraction: 'middle', escalation: 'large' };
const MODELS: Answers = {
  'models:get': () => ({ tiers: SAVED, suggestions: null }),
  'models:list': () => ({ ok: true, detail: '', models: ['large', 'middle', 'small'] }),
};

test('models picked without a provider are the ones priced and run, and a failed pricing can be tried again', async () => {
  const priced: (RunProviderRequest | null)[] = [];
  const { page, button, see, handedBack } = await openDialog('price', {
    ...MODELS,
    'ingestion:preflight': (_file, force, run) => {
      if (force) throw new Error('The file is gone.');
      priced.push(run ?? null);
      const chapters = { found: 4, isSure: false, unusuallyLong: ['Salt'], leaving: [] };
      return { ...FIRST_READING, chapters, extractionModel: run?.tiers?.extraction ?? 'middle' };
    },
  });
  const start = button('Start the run — this spends money');
  await button('Use different models for this run…').click();
  await page.getByLabel('Reading — does the deep read').selectOption('small');
  const choice = { provider: 'anthropic', tiers: { ...SAVED, extraction: 'small' } };
  await expect.poll(() => priced).toEqual([null, choice]);
  await see('Source:');
  await see('Taleweft finds 4 chapters in this text, and may have missed some. Unusually long: “Salt”.');
  expect(await faultsOf(page, 'the price sheet')).toEqual([]);

  await page.getByLabel('Re-read everything').press('Space');
  await see('Could not price this run: The file is gone.');
  expect(await start.isDisabled()).toBe(true);
  await page.keyboard.press('Space');
  await start.click();
  expect(await handedBack()).toEqual([false, null, choice]);
});

test('a local model costs nothing, and gets no list of models that was asked of another provider', async () => {
  const listing = heldBack();
  const { page, button, see, handedBack } = await openDialog('price', {
    ...MODELS,
    'models:list': () => listing.until.then(() => ({ ok: true, detail: '', models: ['large'] })),
    'ingestion:preflight': (_file, _force, run) => ({
      ...FIRST_READING,
      provider: run?.provider ?? null,
      providerLabel: run?.provider ?? null,
      readerModels: ['small', 'large:cloud'],
    }),
  });
  await see('No AI chosen yet');
  expect(await button('Choose who reads it first').isDisabled()).toBe(true);
  await page.getByLabel('Who reads it').selectOption('anthropic');
  await button('Use different models for this run…').click();
  await page.getByLabel('Who reads it').selectOption('ollama');
  listing.arrive();
  await see('Read by ollama');
  await see('runs on Ollama’s servers');
  await button('Start the run (nothing to pay for)').click();
  expect(await handedBack()).toEqual([false, null, { provider: 'ollama' }]);
});

test('packets keep their cut and their replies while answers come in', async () => {
  const planAt = (textTokens: number, note: string): PacketPlan => ({
    documentId: 'doc',
    documentTitle: 'Salt',
    totalTokens: 9000,
    passages: 2,
    chapters: 0,
    history: NEVER_READ,
    budget: { textTokens, known: true, note },
    packets: [1, 2].map((index) => ({
      index,
      labels: [`P${index}`],
      textTokens,
      chapters: [],
      splitChapter: false,
      isAnswered: index === 2,
    })),
  });
  const sizes: unknown[] = [];
  const report = {
    readable: true,
    passagesRead: 1,
    itemsFound: 2,
    missing: [],
    strangers: [],
    unreadItems: 0,
    unknownKinds: [],
  };
  const { page, button, see, handedBack } = await openDialog('packets', {
    'packet:prepare': () => planAt(5000, 'sized for the model'),
    'packet:view': (_id, model, size) => {
      sizes.push(size);
      return {
        ...planAt(size ?? 4000, 'as you set it'),
        history: { ...NEVER_READ, lines: [readBy(model, { route: 'pasted' })] },
      };
    },
    'packet:save': (_id, _index, _model, size) => {
      sizes.push(size);
      return { destFile: '/home/ada/packet.md', bytes: 1 };
    },
    'packet:accept': (_id, index, _reply, _source, _model, size, isConfirmed) => {
      sizes.push(size);
      if (index === 2 && !isConfirmed) return { report, isDoubtful: true };
      return { report, runId: 'run', candidatesCreated: 2 };
    },
  });
  await page.getByLabel('Which AI will read it?').fill(' chatty ');
  await page.keyboard.press('Enter');
  await page.getByLabel('Packet 2', { exact: true }).getByText('Answered').waitFor();
  await page.getByLabel('The reply to packet 1').fill('{"P1":{}}');
  await page.getByLabel('The reply to packet 2').fill('{"P2":{}}');
  await button('Read this answer').first().click();
  await see('Read 1 passage: 2 findings, now 2 proposals waiting in Ingestion Review.');
  await see('chatty (as you named it)');
  await button('Save…').last().click();
  await see('Saved to /home/ada/packet.md');
  await see('about 5,000 per packet: sized for the model.');
  expect(await page.getByLabel('The reply to packet 2').inputValue()).toBe('{"P2":{}}');
  expect(sizes).toEqual([5000, 5000, 5000]);
  expect(await faultsOf(page, 'packets')).toEqual([]);
  await button('Read this answer').last().click();
  await see('it may belong to another text');
  await button('It belongs here: read it').click();
  await page.getByText('Read 1 passage: 2 findings').nth(1).waitFor();
  await button('Done, show the proposals').click();
  expect(await handedBack()).toEqual([true]);
});

test('a text that the search hides stays picked', async () => {
  const texts = Array.from({ length: 21 }, (_, at) => ({
    documentId: `doc ${at}`,
    title: `Night ${at}`,
    kind: 'prose',
    words: at,
    addedAt: '2031-03-04',
    history: NEVER_READ,
    news: [],
    isEarlierDraft: at === 20,
  }));
  const { page, see, button, handedBack } = await openDialog('again', { 'documents:stored': () => texts });
  await see('Prose · 20 words · added 2031-03-04 · earlier draft');
  expect(await button('See the cost first').isDisabled()).toBe(true);
  await page.getByLabel('Sort').selectOption('longest');
  await page.getByRole('radio').first().click();
  await page.getByRole('searchbox').fill('NIGHT 7');
  await expect.poll(() => page.getByRole('radio').count()).toBe(1);
  await button('See the cost first').click();
  expect(await handedBack()).toEqual(['paid', 'Night 20']);
});
