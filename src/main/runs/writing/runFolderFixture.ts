import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { wordCount } from '../../../shared/sections/sectionDivergence';

export const FIXTURE_MODEL = 'fixture-model:latest';

interface FixtureSite {
  series: string;
  book: string;
  sectionTitle: string;
}

/**
 * A run as an earlier version left it, written without the application's own writer. Of its three generations the first
 * has prose, the second was refused, and the file of the third is gone. Answers the name of the first one's file.
 */
export function writeFixtureRun(root: string, runId: string, site: FixtureSite, prose: string): string {
  const file = '01-last-chapter-r1-fixture.md';
  const lines = [
    `<!-- 31-04 writing run ${runId} -->`,
    `<!-- ${site.series} / ${site.book} / target "${site.sectionTitle}" -->`,
    '<!-- depth=last unit=chapter rep=1 -->',
    `\n# ${site.book} — chapter (last, rep 1)`,
    '\n_Written by a local model. A PROPOSAL, not canon. Nothing here has been ingested._',
    `\n---\n${prose}\n`,
  ];
  const call = (rep: number, name: string | null, wordsWritten: number) => ({
    depth: 'last',
    unit: 'chapter',
    rep,
    outputTruncated: false,
    durationMs: 4200,
    error: null,
    file: name,
    verdict: { wordsWritten, targetWords: 2500, deliveryRatio: wordsWritten / 2500, noProse: name === null },
  });
  const manifest = {
    runId,
    model: FIXTURE_MODEL,
    temperature: 0.8,
    numCtx: 32768,
    wallMs: 12345,
    instruction: 'Write the next chapter.',
    site: { ...site, sections: 3, order: 'spine' },
    calls: [
      call(1, file, wordCount(prose)),
      { ...call(2, null, 0), probe: true },
      { ...call(3, '03-gone.md', 10), outputTruncated: true, error: 'deleted for the fixture' },
    ],
  };
  mkdirSync(join(root, runId), { recursive: true });
  writeFileSync(join(root, runId, file), lines.join('\n'));
  writeFileSync(join(root, runId, 'run.json'), JSON.stringify(manifest));
  return file;
}
