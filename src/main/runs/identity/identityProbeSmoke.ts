/*
 * Checks the grouping of names, the sorting of place names by shape, and the identity probe on a
 * file without tables. The steps run in that order inside one try, and the first mismatch throws
 * and ends the run with 1. Inputs and expected results are built from the same constants, so a
 * changed name changes both.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/common/unknownValues';
import { censusShape, groupNames } from '../../../shared/identity/nameGroups';
import { readSeriesFile } from '../../db/database';
import { createLogger } from '../../services/app/logger';
import { probeIdentity } from '../../services/identity/identityProbe';
import { must } from '../kit/selfCheck';
import { withTemporaryFolder } from '../kit/series';

const CASE_PAIR = [
  'The Stranger Calls At The Lodging House At Night',
  'The stranger calls at the lodging house at night',
];
const GLOSSED_PAIR = ['14 Tallow Row', '14 Tallow Row (the rooms above the chandler)'];
const NEAR_PAIR = ['Dr. John H. Ruddle', 'Dr. Ruddle'];
/**
 * These two share only their last word and must end up in no group.
 */
const TWO_STREETS = ['Lomax Street', 'Oxford Street'];
/**
 * "Mary" fits both longer names, though these have different surnames. The three are expected as
 * one group, marked as bridged.
 */
const BRIDGED_TRIO = ['Mary', 'Mary Blackwater', 'Mary Ingles'];

const PLACES = [
  'Wexby Gorst',
  'the sitting room, early on a foggy morning',
  'a cab, at night',
  'the long lane that runs behind the stables',
];

/**
 * Comparing JSON text makes order count, both of array items and of object keys. An expected
 * object has to list its keys in the order in which the code under test creates them.
 */
function mustBe(what: string, found: unknown, expected: unknown): void {
  const [foundText, expectedText] = [found, expected].map((value) => JSON.stringify(value));
  must(foundText === expectedText, `IDENTITY_SMOKE assertion failed: ${what} ${expectedText}, found ${foundText}`);
}

/** The grouping of names, on a list with one group of each kind and two names that only look like one. */
export async function runIdentitySmoke(): Promise<0 | 1> {
  const log = createLogger('IdentityProbe');
  try {
    const groups = groupNames([
      ...CASE_PAIR,
      ...GLOSSED_PAIR,
      ...NEAR_PAIR.toReversed(),
      ...TWO_STREETS,
      ...BRIDGED_TRIO,
    ]);
    // NEAR_PAIR went in reversed but is expected in its written order, and the trio stands before
    // it although it was passed later. The order of groups and members is thus part of what is
    // checked.
    mustBe('the groups', groups, [
      { identityClass: 'case-variant', members: CASE_PAIR, bridged: false },
      { identityClass: 'parenthetical-suffix', members: GLOSSED_PAIR, bridged: false },
      { identityClass: 'near-name', members: BRIDGED_TRIO, bridged: true },
      { identityClass: 'near-name', members: NEAR_PAIR, bridged: false },
    ]);
    const shape = censusShape(PLACES);
    mustBe('the shapes', shape, { clauseShaped: 3, nameLike: 1, total: 4 });
    const { domains } = await withTemporaryFolder((folder) => {
      const withoutTables = join(folder, 'empty.db');
      // A file of zero bytes has no tables, and the probe has to answer with a zero for each of
      // its five domains instead of throwing.
      writeFileSync(withoutTables, '');
      return readSeriesFile(withoutTables, () => probeIdentity());
    });
    const counts = domains.map(({ distinctNames }) => distinctNames);
    mustBe('the names of a file without tables', counts, [0, 0, 0, 0, 0]);
    log.info(`IDENTITY_SMOKE_OK ${groups.length} ${shape.clauseShaped}`);
    return 0;
  } catch (failure) {
    log.error(`IDENTITY_SMOKE_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
