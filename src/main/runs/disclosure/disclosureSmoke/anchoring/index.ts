/*
 * Plants one book with its secrets and facts, then runs the groups of anchoring checks over that
 * shared database one after another. The awaits matter, because passes empty and refill the same
 * disclosure table and would disturb one another if they overlapped.
 */
import { expectationsOf } from '../../../kit/expectations';
import type { Recorder } from '../../../kit/selfCheck';
import { checkAnswers } from './answers';
import { emptyDisclosures, plantProse } from './fixture';
import { checkArms, checkStamp, checkTemperature, checkVerdicts } from './settings';
import { checkCounterfactual, checkSinks } from './sinks';
import { checkMembership, checkQuotedRuns } from './withoutModel';

/** How the record of a secret becomes disclosures. */
export async function checkAnchoring(recorder: Recorder): Promise<void> {
  const expect = expectationsOf(recorder);
  plantProse();
  checkMembership(expect);
  await checkQuotedRuns(expect);
  await checkAnswers(expect);
  checkArms(expect);
  await checkStamp(expect);
  await checkSinks(expect);
  await checkCounterfactual(expect);
  await checkTemperature(expect);
  checkVerdicts(expect);
  // Removes the rows that the last pass left behind.
  emptyDisclosures();
}
