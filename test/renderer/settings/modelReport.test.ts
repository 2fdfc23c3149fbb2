import { expect, test } from 'vitest';
import type { SeenModel } from '../../../src/main/db/queries/ai/modelsSeen';
import { buildModelReport } from '../../../src/main/services/ingestion/modelReport';
import type { CrossSeriesRead } from '../../../src/shared/types/ingestion/readHistory';
import { openPage } from '../kit';
import { emptyShelf, standIn } from '../standIn';

const seen = (provider: SeenModel['provider'], modelId: string, firstSeen: string, retiredSince?: string) => ({
  provider,
  modelId,
  firstSeen,
  lastListed: '2026-03-01',
  retiredSince: retiredSince ?? null,
  created: firstSeen,
  methods: null,
});
const ROSTER = [
  seen('anthropic', 'claude-sonnet-4-5', '2026-01-01'),
  seen('anthropic', 'claude-sonnet-4-6', '2026-03-01'),
  seen('ollama', 'gone:7b', '2026-01-01', '2026-03-02'),
];
const READ: CrossSeriesRead = {
  contentHash: 'h',
  title: 'The Salt Road',
  series: ['Salt'],
  provider: 'anthropic',
  model: 'claude-sonnet-4-5',
  firstReadAt: '2026-01-05',
  lastReadAt: '2026-01-05',
};

test('what is new stays new through a check, and a search opens the groups', async () => {
  const looks = ['2026-02-01'];
  const { page } = await openPage(
    standIn(emptyShelf(), {
      'models:report': (since) => buildModelReport(ROSTER, [READ], since ?? looks.at(-1) ?? null),
      'models:reportSeen': (at) => void looks.push(at ?? ''),
      'models:list'(provider) {
        if (provider === 'google') throw new Error('The line is down.');
        return { ok: provider === 'anthropic', detail: 'It is not running.', models: [] };
      },
    }),
  );
  await page.getByRole('button', { name: 'Settings' }).click();
  const section = page.getByRole('region', { name: 'Models', exact: true });
  await section.getByRole('button', { name: 'Check for new models' }).click();
  await section
    .getByText(/: checked\.\s.*not checked\. The line is down\.\s.*not checked\. It is not running\./)
    .waitFor();

  await section.getByRole('searchbox').fill(' SALT ');
  await section.getByText('The Salt Road was read by claude-sonnet-4-5; newer: claude-sonnet-4-6 (in Salt,').waitFor();
  const headers = await section.getByRole('button', { expanded: true }).allInnerTexts();
  expect(headers.map((text) => text.split(/\)\s+/).at(-1))).toEqual([
    '2 listed · 1 new · 1 match',
    'none seen yet',
    '0 listed · 1 removed · 0 match',
  ]);
  expect(await section.getByText('Nothing matches.').count()).toBe(1);
  expect(looks).toHaveLength(2);
});
