/*
 * Runs the checks on the generation door under one recorder and closes with a count of the red
 * ones. Checks that need no disk space of their own come first, and the ones that write runs then
 * get a temporary folder.
 */
import { selfCheck } from '../../kit/selfCheck';
import { withTemporaryFolder } from '../../kit/series';
import { redCountClosing } from '../redCountClosing';
import { checkFit, checkRetries, checkStructuredBodies } from './rules';
import { checkRunFiles } from './runFiles';
import { checkDoor, checkFactory } from './sourceChecks';

const RULE = '═'.repeat(78);

export const runProseSeamSmoke = () =>
  selfCheck(
    {
      name: 'PROSE_SEAM',
      banner: `\n${RULE}\n  57-04 — THE GENERATION DOOR. $0: no daemon, no key, no network, no GPU.\n${RULE}\n`,
      closing: redCountClosing(
        '  the brief has a model to go to, on whichever provider she chose — and the run it\n  leaves behind is the one the re-ingest leg already knew how to read.',
      ),
    },
    async (recorder) => {
      for (const check of [checkFactory, checkFit, checkDoor, checkStructuredBodies, checkRetries]) check(recorder);
      // Awaited so that the results from the folder are recorded before the self-check closes its
      // count.
      await withTemporaryFolder((root) => checkRunFiles(recorder, root));
    },
  );
