/*
 * Runs the alias census twice over: first on a seeded, empty series where each number is known,
 * then on the series files named in the environment. Both go through `reportSeries`, which counts
 * and prints whichever series is in force, so it has to be called inside `withEmptySeries` or
 * `readSeriesFile`. The fixture's result is compared with expected values, while a real file is
 * only printed and checked for having stayed the same.
 */
import { readFileSync } from 'node:fs';
import { readSeriesFile } from '../../../../db/database';
import { sha256 } from '../../../../files/sha256';
import { censusBodyCandidates, censusCorpus, type NameGroups } from '../../../../services/identity/aliasCensus';
import { countTriage, listTriage } from '../../../../services/identity/nameTriage';
import { type Recorder, sameIn, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { classTally, parseGroups, parsePaths } from '../censusKit';
import { reportBodyCandidates } from './bodyReport';
import { gradePair, reportGradedPairs } from './contestReport';
import { HEDGE, seed } from './fixture';
import { report } from './report';

const FIXTURE_GROUPS = 'Alpha=Alpha|Alpha Beta;Gamma=Gamma|Gamma Delta;Ghost=Kappa Five|Ghost';
/**
 * The fixture's two Alpha rows share six scalar fields. Motivation and fear agree, which leaves
 * these four.
 */
const CONTESTED = ['age', 'role', 'occupation', 'build'];

function reportSeries(label: string, groups: NameGroups) {
  const census = censusCorpus(label, groups);
  report(census, { withNameLists: true });
  reportBodyCandidates(censusBodyCandidates(), label);
  reportGradedPairs(label, groups);
  return census;
}

function checkFixture(recorder: Recorder): void {
  const same = sameIn(recorder);
  // Seeding has to come before the report, since the census reads the rows as they stand.
  seed();
  const census = reportSeries('fixture (:memory:)', parseGroups(FIXTURE_GROUPS));
  const { profiles, stampedRefs, refsWithNoProfile, suspectRows, body, bodyKind, unlinkedBodies, contested } = census;
  console.log('');
  // Alpha, Gamma and Ghost are stamped, and of these Ghost has no row. The four suspect names are
  // the two parentheticals, the comma list and the narrator.
  same(
    'rows, stamped names, unrowed and suspect',
    [profiles, stampedRefs, refsWithNoProfile, suspectRows],
    [9, 3, 1, 4],
  );
  same(
    'one link, no ruling, every table',
    [census.variantsByKind, census.mergesByVerdict, census.missingTables],
    [{ location: 1 }, {}, []],
  );
  same(
    'the worklist of characters, hardest first',
    listTriage('character').map(({ population, ref, shape, innerIsKnown }) => [population, ref, shape, innerIsKnown]),
    [
      ['unrowed', 'Ghost', null, false],
      ['row', 'Delta Row (Epsilon)', 'parenthetical', false],
      ['row', 'Lambda Six (Alpha)', 'parenthetical', true],
      ['row', 'Zeta One, Eta Two, Theta Three', 'comma-list', false],
      ['row', 'Iota Four (as narrator)', 'qualified', false],
    ],
  );
  // The inn is stamped too, but it has a row, so the hedge is alone on the list.
  same(
    'one comma makes no list of a place',
    listTriage('location').map(({ ref, shape }) => [ref, shape]),
    [[HEDGE, null]],
  );
  same('the counts are the lengths of the lists', countTriage(), { character: 5, location: 1 });
  same(
    'three rows have a build and no other body',
    [body.columns.map(({ filled }) => filled), body.rowsWithAny, body.rowsWithNone],
    [[3, 0, 0, 0], 3, 6],
  );
  same(
    'each of them asserts something',
    bodyKind.values.filter(({ proseNull }) => !proseNull).map(({ value }) => value),
    ['slender', 'stocky', 'wiry'],
  );
  // 'Lambda Six (Alpha)' has just a role, so Alpha's build stands on one side. 'Delta Row
  // (Epsilon)' makes no pair, because no row is called Epsilon.
  same('one parenthesis names a live row, and one side has a body', unlinkedBodies, {
    pairs: [{ outer: 'Lambda Six (Alpha)', inner: 'Alpha', differ: [], agree: [], oneSided: ['build'] }],
    withDiffering: 0,
    withAgreeing: 0,
    withOneSided: 1,
    withNoBodyEitherSide: 0,
  });
  same(
    'nothing is banked, disowned or orphaned',
    [contested.merges, census.disownedRefs, census.orphanFacts],
    [0, 0, 0],
  );
  same('no CHECK stands in the way of a new verdict or field', census.storage, {
    supersededRecords: 0,
    verdictHasCheck: false,
    fieldHasCheck: false,
  });

  // Groups come in the order of `FIXTURE_GROUPS`. The `alpha &&` guards below let a missing group
  // fail its comparison instead of throwing.
  const [alpha, gamma, ghost] = census.groups;
  // Each row fills six scalars and `speech_patterns`, which makes seven. Both fill the same seven,
  // so joining them gains nothing.
  same(
    'two full rows gain nothing and contest four fields',
    alpha && [alpha.deepest, alpha.gain, alpha.conflictFields],
    [7, 0, CONTESTED],
  );
  same('their lists are counted apart', alpha && [alpha.arrayFields, classTally(alpha.classCounts)], [
    ['speech_patterns'],
    'array=1 genuine=4',
  ]);
  // Gamma has just a role and Gamma Delta the five other fields, its own role being empty.
  // Together they fill 6, one more than the deeper row's 5, and no field is filled in both.
  same(
    'two rows that complete each other gain a field',
    gamma && [gamma.deepest, gamma.combined, gamma.gain, gamma.conflicts],
    [5, 6, 1, 0],
  );
  same('a member without a row is named', ghost?.absent, ['Ghost']);
  const { visible, genuine, inBody } = gradePair('Alpha', 'Alpha Beta');
  same(
    'the planner sees the same four, one of them in the body',
    [visible, genuine, inBody],
    [4, CONTESTED, ['build']],
  );
  // 'b' and 'c=|' have no names and '=y' has no label, so all three are dropped. The second 'a'
  // replaces 'x' but stays ahead of 'd', and its text is cut at the first '=' alone, which keeps
  // 'p=q' whole.
  same(
    'group text drops what is no group, and a later label wins',
    [...parseGroups(' a = x ;b;=y;c=| ;d=z; a=p=q| r ')],
    [
      ['a', ['p=q', 'r']],
      ['d', ['z']],
    ],
  );
}

const fingerprintOf = (path: string): string => sha256(readFileSync(path));

/**
 * Proves the census on a fixture, then prints it for the series files in `KELMO_ALIAS_CENSUS_CORPUS` (paths between
 * semicolons), with the groups in `KELMO_ALIAS_CENSUS_GROUPS`.
 */
export const runAliasCensus = (): Promise<0 | 1> =>
  selfCheck(
    { name: 'ALIAS_CENSUS', banner: 'ALIAS_CENSUS — how names, aliases and identity decisions stand in a series' },
    async (recorder) => {
      await withEmptySeries(() => checkFixture(recorder));
      // One set of groups serves all the files. With neither variable set, the groups and paths
      // are empty and the run ends after the fixture.
      const groups = parseGroups(process.env.KELMO_ALIAS_CENSUS_GROUPS);
      for (const path of parsePaths(process.env.KELMO_ALIAS_CENSUS_CORPUS)) {
        // Taken before the series is opened, so that a change of even one byte during the read
        // fails the check for that path.
        const before = fingerprintOf(path);
        readSeriesFile(path, () => reportSeries(path, groups));
        recorder.ok(`${path} is unchanged`, fingerprintOf(path) === before);
      }
    },
  );
