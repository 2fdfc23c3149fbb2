import { expect, test } from 'vitest';
import { RETENTION_DEFAULTS, type SeriesCensus } from '../../../src/shared/types/upkeep/storage';
import { type Answers, heldBack, openPage } from '../kit';
import { emptyShelf, seriesNamed, standIn } from '../standIn';

const salt = seriesNamed('Salt');

const measured = (changes: Partial<SeriesCensus>): SeriesCensus => ({
  ...salt,
  seriesId: salt.id,
  exists: true,
  error: '',
  dbBytes: 0,
  walBytes: 0,
  shmBytes: 0,
  mediaBytes: 0,
  screenwritersBytes: 0,
  strayFiles: [],
  totalBytes: 0,
  classesAvailable: true,
  classesUnavailableReason: '',
  classes: [],
  unclassified: [],
  unaccountedBytes: 0,
  pruneCount: 0,
  lastPrunedAt: null,
  ...changes,
});

async function openStorage(changes: Partial<SeriesCensus>, answers: Answers) {
  const totals = { seriesTotal: 0, registryBytes: 0, logBytes: 0, logFileCount: 0, totalBytes: 0 };
  const { page } = await openPage(
    standIn(
      { ...emptyShelf(), series: [salt], open: salt },
      { 'storage:census': () => ({ ...totals, series: [measured(changes)] }), ...answers },
    ),
  );
  await page.getByRole('button', { name: 'Settings' }).click();
  return page;
}

test('stray files go only after a yes, and a reclaim that lost rows says so', async () => {
  const census = { strayFiles: [{ path: '/salt/old.db', bytes: 1024 }] };
  const removed: string[][] = [];
  const sizes = { bytesBefore: 0, bytesAfter: 0, bytesReclaimed: 0 };
  const page = await openStorage(census, {
    'storage:removeStrays': (_, paths) => {
      removed.push(paths);
      census.strayFiles = [];
      return { action: 'remove-strays', ...sizes, rowCountsMatch: true, rowCountMismatches: [], detail: 'Gone.' };
    },
    'storage:compact': () => {
      const rowCountMismatches = [{ table: 'chapters', before: 3, after: 2 }];
      return { action: 'compact', ...sizes, rowCountsMatch: false, rowCountMismatches, detail: 'Changed.' };
    },
  });
  const strays = page.getByRole('button', { name: 'Delete these files…' });
  for (const answer of ['Cancel', 'Delete']) {
    await strays.click();
    await page.getByRole('dialog').getByRole('button', { name: answer }).click();
  }
  await strays.waitFor({ state: 'detached' });
  expect(removed).toEqual([['/salt/old.db']]);

  await page.getByRole('button', { name: 'Compact' }).click();
  await page.getByText('✗ Changed. (chapters 3→2)').waitFor();
});

test('while a file is rewritten, the other pages say what they wait for, and its end is told on the way back', async () => {
  const rewriting = heldBack();
  const page = await openStorage({}, { 'storage:compact': () => rewriting.until.then(() => Promise.reject('Full.')) });
  await page.getByRole('button', { name: 'Compact' }).click();
  await page.getByRole('button', { name: 'Dashboard' }).click();
  const reason = page.getByText('Working on the file of “Salt”.');
  await reason.waitFor();
  rewriting.arrive();
  await reason.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByText('Full.').waitFor();
});

test('a prune counts first and asks second', async () => {
  const policy = 'thin-observations';
  const census = { pruneCount: 0 };
  const page = await openStorage(census, {
    'storage:policies': () => [{ policy, ...RETENTION_DEFAULTS[policy] }],
    'storage:prune': (_id, _policy, dryRun) => {
      if (!dryRun) census.pruneCount += 1;
      const counts = { scanned: 370, deleted: 5, kept: 365, refused: 4, bytesBefore: 0, bytesAfter: 0 };
      return { policy, dryRun, ...counts, refusals: [{ reason: 'paid-cache', count: 4, examples: [] }], recordId: '' };
    },
  });
  const count = page.getByRole('button', { name: 'Count what this would remove' });
  const remove = page.getByRole('button', { name: 'Remove 5' });
  await count.waitFor();
  expect(await remove.count()).toBe(0);
  await count.click();
  await page.getByText('4 never touched — reading work you have already paid for.').waitFor();
  await remove.click();
  expect(census.pruneCount).toBe(0);
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
  await page.getByText('Pruned 1×').waitFor();
  expect(await remove.count()).toBe(0);
});
