import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { BundleImportPreview, FollowedShelf, ShelfEntry } from '../../../src/shared/types/exchange/exchange';
import type { ReadableImportPreview } from '../../../src/shared/types/exchange/readable';
import { type Answers, openPage } from '../kit';
import { emptyShelf, seriesNamed, standIn } from '../standIn';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** The settings of an installation that has the series "Saga". `arrive` adds another, as an import does. */
async function openSettings(answers: (arrive: (name?: string) => ReturnType<typeof seriesNamed>) => Answers) {
  const saga = seriesNamed('Saga');
  const installation = { ...emptyShelf(), series: [saga], open: saga };
  function arrive(name = '') {
    const series = seriesNamed(name);
    installation.series = [...installation.series, series];
    return series;
  }
  const { page } = await openPage(standIn(installation, { 'shelves:list': () => [], ...answers(arrive) }));
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  return { page, installation };
}

test('a readable file with a problem is held back; a sound one needs a free name and opens where its surprises wait', async () => {
  const sound: ReadableImportPreview = {
    readable: true,
    file: '/saga.md',
    fileBytes: 2048,
    series: 'saga',
    description: '',
    exportedAt: 'some day',
    madeBy: '',
    counts: [],
    problems: [],
    needsUpdate: false,
    surprises: [{ what: 'missing', label: 'Characters', name: 'Ivo', lines: [3, 9] }],
  };
  const picked = [{ cancelled: true } as const, { ...sound, problems: ['Line 4: Broken.'] }, sound];
  const { page, installation } = await openSettings((arrive) => ({
    'series:previewBundle': () => picked.shift() ?? sound,
    'series:importReadable': (_, name) => ({ series: arrive(name), queued: 1, records: 1200, unplaced: [] }),
  }));

  await button(page, 'Import a series…').click();
  await button(page, 'Import a series…').click();
  await page.getByText('Fix this line and try again:').waitFor();
  expect(await button(page, 'Import').isDisabled()).toBe(true);
  await button(page, 'Cancel').click();

  await page.setViewportSize({ width: 1280, height: 320 });
  await button(page, 'Import a series…').click();
  await page.getByText('“Ivo” is named (lines 3, 9) but has no record of its own: a new one?').waitFor();
  const name = page.getByLabel('Name of the new series');
  const topOf = async (text: string) => Number((await page.getByText(text).boundingBox())?.y);
  const titleTop = await topOf('Import a readable file');
  expect(await topOf('2 KB. It arrives as a new series;'), 'stands in view first').toBeGreaterThan(titleTop);
  expect(await name.inputValue()).toBe('saga (imported)');
  await name.fill(' SAGA ');
  await page.getByText('You already have a series with that name.').waitFor();
  await name.press('Enter');
  await name.fill(' Saga II ');
  await name.press('Enter');
  await page.getByText('Imported “Saga II”: 1,200 records.').waitFor();
  expect(installation.open.name).toBe('Saga');

  await button(page, 'Open it in Ingestion Review').click();
  await page.waitForURL(/#\/ingestion$/);
  expect(installation.open.name).toBe('Saga II');
});

const texts = [{ title: 'Book One', contentHash: 'abc', bytes: 9 }];
const listed = { name: 'Saga, read', models: ['small'], texts, savedAt: '', bytes: 9, sha256: '' };

const preview: BundleImportPreview = {
  file: '/tmp/copy',
  fileBytes: 9,
  proposedSlug: 'saga-imported',
  slugChanged: true,
  manifest: {
    formatVersion: 1,
    appVersion: '1.0.0',
    exportedAt: '2026-01-01T10:00:00.000Z',
    series: { name: 'Saga', slug: 'saga', description: '' },
    entries: [],
    tables: [],
    counts: { character_profiles: 2 },
    collection: { ...listed, license: 'Commercial', reads: [], savedBy: '1.0.0' },
  },
};

test.each([
  ['taken here', 'saga', 1],
  ['free, but older than its name', 'first-draft', 0],
])('the author hears of another folder only when the one of the bundle is %s', async (_, slug, notes) => {
  const { collection: _none, ...manifest } = preview.manifest;
  const sent = { ...preview, manifest: { ...manifest, series: { name: 'Saga!', slug, description: '' } } };
  const { page } = await openSettings(() => ({ 'series:previewBundle': () => sent }));
  await button(page, 'Import a series…').click();
  await button(page, 'Import').waitFor();
  expect(await page.getByText('already exists here').count()).toBe(notes);
});

test('a bundle of a series that has a namesake here is offered a name of its own', async () => {
  const { collection: _none, ...manifest } = preview.manifest;
  const { page } = await openSettings((arrive) => ({
    'series:previewBundle': () => ({ ...preview, manifest }),
    'series:importBundle': (_, name = 'Saga') => {
      return { series: arrive(name), slugChanged: false, originalSlug: 'saga', counts: {}, leftOut: 0 };
    },
  }));
  for (const name of ['Saga (imported)', 'Saga (imported 2)']) {
    await button(page, 'Import a series…').click();
    await button(page, 'Import').click();
    await page.getByText(`Imported “${name}”.`).waitFor();
    await button(page, 'Close').click();
  }
});

test('a collection of a book that is already held installs under a new name, and its copy is discarded', async () => {
  const shelf: FollowedShelf = { id: 'club', address: '/club', kind: 'folder', addedAt: '' };
  const entry: ShelfEntry = { ...listed, file: 'saga', mit: true, licenseListed: 'MIT', licenseAsWritten: null };
  const holders = ['Saga'];
  const have = { byHash: { abc: holders }, unread: [] };
  const discarded: string[] = [];
  const entries = [{ ...entry, file: 'forged', texts: [] }, entry];
  const { page } = await openSettings((arrive) => ({
    'shelves:list': () => [shelf],
    'shelves:open': () => ({ shelf, read: { ok: true, entries, unreadable: [] }, have }),
    'shelves:fetch': (_, file) =>
      file === 'saga' ? { ok: true, file: preview.file, licenseListed: 'MIT' } : { ok: false, problem: 'Wrong size.' },
    'shelves:discard': (file) => void discarded.push(file),
    'series:previewBundle': () => preview,
    'series:alreadyHave': () => have,
    'series:importBundle': (_, name = 'unnamed') => {
      holders.push(name);
      return { series: arrive(name), slugChanged: true, originalSlug: 'saga', counts: {}, leftOut: 2 };
    },
  }));

  await button(page, 'Open').click();
  await button(page, 'Install…').first().click();
  await page.getByText('Wrong size.').waitFor();
  await button(page, 'Install…').last().click();
  await page.getByText('The shelf lists this as MIT, but the file itself says Commercial.').waitFor();
  await button(page, 'Install with new name').click();
  await page.getByText('Installed “Saga (small)” (filed as “saga-small-”). 2 damaged records left out.').waitFor();
  await button(page, 'Close').click();
  await page.getByText('You already have this book: “Saga”, “Saga (small)”.').waitFor();
  expect(discarded).toEqual([preview.file]);
});

test('a collection is saved only with a licence, and a cancelled file dialog leaves the form as it was', async () => {
  let asked = 0;
  const { page } = await openSettings(() => ({
    'series:readOfSeries': () => ({ models: [], reads: [], texts }),
    'series:saveCollection': (_, name, license) =>
      asked++ === 0
        ? { cancelled: true }
        : {
            destFile: '/saga.kelmocollection',
            bytes: 9,
            settings: { ...listed, name, license, reads: [], savedBy: '' },
            indexEntry: { ...listed, file: 'saga #1.kelmocollection', license: 'MIT' },
          },
  }));
  await button(page, 'Save as a collection…').click();
  await page.getByText('so this collection names no model. It holds 1 text.').waitFor();
  expect(await button(page, 'Save…').isDisabled()).toBe(true);
  await page.getByRole('radio', { name: /^MIT/ }).click();
  await page.getByLabel('Name', { exact: true }).fill(' For the club ');
  await button(page, 'Save…').click();
  await button(page, 'Save…').click();
  await page.getByText('“For the club” (MIT) is saved, 9 B, to /saga.kelmocollection.').waitFor();
  expect(JSON.parse(await page.getByLabel('The entry').inputValue())).toMatchObject({
    file: 'saga #1.kelmocollection',
  });
  await page.getByText('No shelf can offer a file of this name.').waitFor();
});
