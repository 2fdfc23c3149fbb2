/*
 * Checks that stored writing runs can be found, listed and read, and that the page showing them is
 * wired into the app. The first group resolves the run root under different settings. The second
 * builds a fixture run in a temporary folder, reads it in several ways, and proves by fingerprint
 * that reading changed nothing. The last group searches source text and renders no page, so
 * rewording the code it looks at can fail a check though the behaviour is the same.
 */
import { mkdirSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { NAV_ENTRIES } from '../../../shared/types/app/navChrome';
import { getInstallation } from '../../services/app/installation';
import {
  isSafeRunId,
  listWritingRuns,
  RUN_ROOT_DIRNAME,
  readWritingGeneration,
  resolveRunRoot,
} from '../../services/writing/runs/writingRuns';
import { withVariables } from '../kit/gateEnvNeutral';
import { pairs, type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryFolder } from '../kit/series';
import { findModule } from '../kit/sourceText';
import { allHold, matches } from '../kit/verdicts';
import { redCountClosing } from './redCountClosing';
import { FIXTURE_MODEL, writeFixtureRun } from './runFolderFixture';

const RUN_ID = '2026-08-30T00-00-00-000Z';
const SITE = { series: 'Fixture', book: 'Fixture Book', sectionTitle: 'A Chapter' };
const PROSE = 'First paragraph.\n\nSecond paragraph.';
/**
 * Ids that climb out of the root, contain a separator or name a drive, and one of 200 characters.
 */
const UNSAFE_IDS = ['../escape', '..', 'a/b', 'C:\\Windows', '', 'x'.repeat(200)];

/**
 * Sorted, because the order of a directory listing isn't guaranteed. Folders are listed as well,
 * so an added or removed entry shows up along with a changed size or time.
 */
const fingerprint = (folder: string): string =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .sort()
    .map((name) => {
      const { size, mtimeMs } = statSync(join(folder, name));
      return `${name}:${size}:${mtimeMs}`;
    })
    .join('\n');

async function checkRoot({ ok }: Recorder): Promise<void> {
  const { userDataFolder } = getInstallation();
  // Called without an argument it passes undefined, which stands for the variable being unset.
  const rootWith = (KELMO_WRITING_RUN_OUT?: string) =>
    withVariables({ KELMO_WRITING_RUN_OUT }, () => resolveRunRoot(userDataFolder));
  // The folder name is spelled out and not taken from RUN_ROOT_DIRNAME, so changing that constant
  // fails the first check.
  const usual = { root: join(userDataFolder, 'writing-runs'), source: 'userData' };
  // A value of blanks alone has to behave like no value.
  ok(
    `1. unset ⇒ the root is <userData>/${RUN_ROOT_DIRNAME} and the source is 'userData'`,
    ...allHold(matches(await rootWith(), usual), matches(await rootWith('  '), usual)),
  );
  ok(
    "2. set ⇒ the override wins and the source is 'env'",
    ...matches(await rootWith('D:/somewhere/else'), { root: 'D:/somewhere/else', source: 'env' }),
  );
}

function checkListing({ ok }: Recorder, root: string): void {
  const { exists, runs } = listWritingRuns(root);
  // Looked up by id, so the checks don't depend on the order of the listing.
  const [run, stranger] = [RUN_ID, 'not-a-run'].map((id) => runs.find(({ runId }) => runId === id));
  ok('3. the root exists and both directories are reported', exists && runs.length === 2, pairs({ exists, runs }));
  ok('4. the fixture run is readable', run?.readable === true, run);
  // Narrows the type for the checks inside. If the run isn't readable, check 4 has already failed
  // and checks 5 to 7 are left out.
  if (run?.readable) {
    ok(
      '5. the manifest facts are carried through unchanged (model, site, window)',
      ...allHold(matches(run, { model: FIXTURE_MODEL, numCtx: 32768 }), matches(run.site, SITE)),
    );
    // The figures overlap: 2 with prose and 1 refused make up the 3 generations, while truncated
    // and errored mark some of the same three.
    ok(
      '6. the counts separate prose, refusal, truncation and error (3 · 2 · 1 · 1 · 1)',
      ...matches(run.counts, { generations: 3, withProse: 2, refused: 1, truncated: 1, errored: 1 }),
    );
    // Zero would claim a measured delivery of nothing; null says that there was nothing to
    // measure.
    ok(
      '7. ★ a refused generation reports a NULL delivery ratio, never a zero',
      ...matches(run.generations[1], { refused: true, deliveryRatio: null }),
    );
  }
  ok(
    '8. ★ a directory with no run.json is returned WITH A REASON, not silently skipped',
    stranger?.readable === false && stranger.reason !== '',
    stranger ?? 'it was skipped',
  );
}

function checkGenerations({ ok }: Recorder, root: string): void {
  const { body, header, missing } = readWritingGeneration(root, RUN_ID, 0);
  ok(
    "9. the prose comes back with the run's HTML-comment header split off",
    missing === null && body === PROSE && header.includes('<!--'),
    pairs({ missing, body }),
  );
  ok(
    "10. the header is RETURNED rather than discarded — it is the run's own record",
    header.includes('depth=last') && header.includes('PROPOSAL, not canon'),
  );
  // The fixture has generations 0 to 2: number 1 has no prose, number 2 names a file that isn't
  // there, and 99 is out of range. Each case needs its own sentence, so a reader can tell them
  // apart.
  const refusals = [
    ['11. ★ a refusal says the model returned nothing — not "file not found"', 1, /no prose/],
    ['12. ★ a file recorded but absent says exactly that, and names the file', 2, /03-gone\.md.*no longer on disk/],
    ['13. an out-of-range generation reports how many there are', 99, /3 generations; there is no #99/],
  ] as const;
  for (const [label, callIndex, sentence] of refusals) {
    const said = readWritingGeneration(root, RUN_ID, callIndex).missing;
    // A null answer is tested as an empty text, which matches none of the patterns, so the check
    // fails instead of passing by accident.
    ok(label, sentence.test(said ?? ''), said);
  }
  // Collects the ids that get past either barrier. Both isSafeRunId and the reader itself must
  // refuse an id; a reader that returned prose has no `missing` text and would count as admitting
  // it.
  const admitted = UNSAFE_IDS.filter(
    (id) => isSafeRunId(id) || !readWritingGeneration(root, id, 0).missing?.includes('not a directory name'),
  );
  ok(`14. ★ every path-escaping run id is refused (${UNSAFE_IDS.length} forms)`, admitted.length === 0, admitted);
}

function checkReading(recorder: Recorder, root: string): void {
  writeFixtureRun(root, RUN_ID, SITE, PROSE);
  mkdirSync(join(root, 'not-a-run'));
  // Taken after the fixture and the stray folder exist and before the first read, so any later
  // difference comes from reading.
  const before = fingerprint(root);
  checkListing(recorder, root);
  checkGenerations(recorder, root);
  const absent = join(root, 'does-not-exist');
  recorder.ok(
    '15. a root that does not exist returns empty + the path, and does not throw',
    ...matches(listWritingRuns(absent), { root: absent, exists: false, runs: [] }),
  );
  // Comes after every read, the one of the absent root included. That path lies inside the
  // fixture's root, so a read that created it would show here.
  recorder.ok(
    '16. ★ the reads wrote NOTHING — names, sizes and mtimes are identical',
    fingerprint(root) === before,
    'the fixture changed under a read',
  );
}

function checkSource({ ok }: Recorder): void {
  const sourceOf = (...names: string[]) => names.map((name) => findModule(name).text).join('\n');
  const page = sourceOf('WritingRunsPage', 'components/writing/runs');
  const prose = sourceOf('prose/Prose');
  // If the constant isn't found the face is empty, and check 21 fails because font-serif is
  // missing.
  const face = /READING_FACE =\s*'([^']*)'/.exec(prose)?.[1] ?? '';
  ok('17. ★ /writing-runs is ROUTED', sourceOf('pages/OtherPages').includes("'/writing-runs': <WritingRunsPage"));
  const inNavTable = NAV_ENTRIES.some(({ route }) => route === '/writing-runs');
  const railRendersFromTable = /navigate\([^)]*entry\.route/.test(sourceOf('layout/Sidebar'));
  // Both halves are needed: a table entry that the sidebar doesn't navigate from, or a sidebar
  // drawn from a table without the entry, leaves the page out of reach.
  ok(
    '18. ★ the Sidebar NAVIGATES to it — dead-by-wiring and dead-by-data are different deaths (31-06a)',
    inNavTable && railRendersFromTable,
    pairs({ inNavTable, railRendersFromTable }),
  );
  ok(
    '19. ★ the empty state names the resolved root and the rule that produced it',
    /No writing runs found[\s\S]*\{root\}[\s\S]*KELMO_WRITING_RUN_OUT/.test(sourceOf('WritingRunsPage')),
  );
  ok(
    "20. ★ the reader uses ChapterPage's reading face",
    [page, sourceOf('chapter/SectionView')].every((source) => source.includes('<Prose ')),
  );
  ok(
    '21. ★ the reading face carries no monospace and no 11px chrome size',
    face.includes('font-serif') && !/font-mono|text-\[0\.6875rem\]|text-xs/.test(face),
    face,
  );
  // String.raw keeps the backslashes, so this looks for the pattern as it is typed in the source
  // and not for real line breaks.
  ok(
    '22. the prose is split into paragraphs, not dumped into a <pre>',
    prose.includes(String.raw`\n\s*\n`) && !/<pre\b/.test(page + prose),
  );
  ok(
    '23. ★ neither the store nor the page resolves anything against process.cwd()',
    !(sourceOf('runs/writingRuns') + page).includes('process.cwd('),
  );
  // Matches the exact text in runWritingRun, so renaming its userDataDir variable fails this
  // check.
  ok(
    '24. ★ the writer adopted the same resolver — one root, not two',
    sourceOf('runs/writing/writingRun').includes('resolveRunRoot(userDataDir)'),
  );
  // The pattern wants a word starting with accept, promote or ratif right before a colon, an
  // equals sign or a bracket. acceptDraft( would fail the check, while the word "accept" in a
  // sentence does not.
  ok(
    '25. ★★ the surface INGESTS as a proposal and does not accept, promote or ratify anything',
    !/\b(?:accept|promote|ratif)\w*\s*[:=(]|\/ratify/i.test(page) &&
      page.includes('runFunnel(null, { generation })') &&
      page.includes('"/ingestion"'),
    'the page must ingest through the generation door, send the author to the review queue, and accept nothing',
  );
}

export const runWritingRunsSmoke = () =>
  selfCheck(
    {
      name: 'WRITING_RUNS',
      banner: "WRITING_RUNS smoke — the reading surface for the local model's prose (31-07)",
      closing: redCountClosing(
        '  the prose 31-04 generated is readable in the app, and reading it in proposes without blessing',
      ),
    },
    async (recorder) => {
      await checkRoot(recorder);
      // Only the reading checks get the temporary folder, so the fixture stays out of the
      // installation's own run root.
      await withTemporaryFolder((root) => checkReading(recorder, root));
      checkSource(recorder);
    },
  );
