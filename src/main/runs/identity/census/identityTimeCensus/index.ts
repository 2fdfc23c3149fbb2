/*
 * Runs the time census in two stages. The first seeds a fixture inside its own empty series,
 * prints the census of it and holds the figures against values worked out by hand; the second
 * prints the same report for series files listed in an environment variable. Only the first stage
 * is given the recorder, so the corpus stage prints figures but records no check. OPTIONS supplies
 * the banner and the closing lines for both outcomes.
 */
import { HEDGE_MARKERS, NULL_PROSE_MARKERS, STOPWORDS } from '../../../../../shared/identity/fieldContest';
import { CONTEST_CLASSES } from '../../../../../shared/types/identity/identity';
import { readSeriesFile } from '../../../../db/database';
import { stackOf } from '../../../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { parseGroups, parsePaths } from '../censusKit';
import { ATEMPORAL_BY_NATURE, censusTime, TEMPORAL_BY_NATURE } from './census';
import { checkAnchors, checkCitations, checkGroups } from './checks';
import { FIXTURE_GROUPS, seed } from './fixture';
import { report } from './report';
import { reportVocabulary } from './vocabulary';

const OPTIONS: SelfCheckOptions = {
  name: 'IDENTITY_TIME',
  banner: [
    'IDENTITY_TIME — what "when" means, and whether a span is warranted (35-01)',
    `  temporal-by-nature (a PRIOR, not a ruling): ${TEMPORAL_BY_NATURE.join(' ')}`,
    `  atemporal-by-nature (a PRIOR, not a ruling): ${ATEMPORAL_BY_NATURE.join(' ')}`,
    `  hedge markers (word-bounded both ends): ${HEDGE_MARKERS.join(' ')}`,
    '  a field in NEITHER list is counted "unclassified" and is never folded into a neighbour',
    `  null-in-prose markers (START-anchored, so "unknown to the Downs" survives): ${NULL_PROSE_MARKERS.join(' ')}`,
    `  stopwords folded before token sets are compared: ${[...STOPWORDS].join(' ')}`,
    `  contest classes, in precedence order: ${CONTEST_CLASSES.join(' > ')}`,
    '  ("" and "[]" are EMPTY; zeroIsEmpty columns also treat 0 as unset)',
  ].join('\n'),
  closing: {
    // The number of the last check, which scripts look for; 17b makes them one more.
    passed: () => '\nIDENTITY_TIME_OK 26',
    failed: ({ failed }) => `\nIDENTITY_TIME_FAILED ${failed}`,
    escaped: { line: (failure) => `IDENTITY_TIME_FAILED ${stackOf(failure)}`, onStderr: true },
  },
};

/**
 * The seed has to come before censusTime, which reads what the seed put there. The three checks
 * share one census object and run after the report, so the printed figures are the very ones that
 * are judged.
 */
function checkFixture(recorder: Recorder): void {
  seed();
  const census = censusTime('fixture (:memory:)', parseGroups(FIXTURE_GROUPS));
  report(census);
  reportVocabulary();
  console.log('\n  — assertions against HAND-COMPUTED ground truth —');
  for (const check of [checkAnchors, checkGroups, checkCitations]) check(recorder, census);
}

/**
 * With no path parsed this returns before its heading is printed. The groups are parsed once and
 * used for each path.
 */
function reportCorpora(): void {
  const paths = parsePaths(process.env.KELMO_IDENTITY_TIME_CENSUS_CORPUS);
  if (paths.length === 0) return;
  const groups = parseGroups(process.env.KELMO_IDENTITY_TIME_CENSUS_GROUPS);
  console.log(`\n  — READ-ONLY corpus report (${paths.length} corpus/corpora, ${groups.size} groups supplied) —`);
  // The census is finished inside the callback, and report then works on the resulting object
  // alone, after the read is over.
  for (const path of paths) report(readSeriesFile(path, () => censusTime(path, groups)));
}

/** Proves the time census on a small story, then prints it for the series files that are named to it. */
export const runIdentityTimeCensus = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, async (recorder) => {
    await withEmptySeries(() => checkFixture(recorder));
    reportCorpora();
  });
