/*
 * Runs the terrain import checks one after another under a single recorder.
 */
import { selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { sameOf } from './fixtures';
import { checkAlignments, checkAuthorsPlaces, checkIds, checkSeeding } from './places';
import { checkCommit, checkPreview, checkRefusals } from './shapes';

const CHECKS = [checkPreview, checkRefusals, checkCommit, checkAuthorsPlaces, checkIds, checkAlignments, checkSeeding];

export const runTerrainImportSmoke = (): Promise<number> =>
  selfCheck({ name: 'TERRAIN_IMPORT_SMOKE' }, async (recorder) => {
    // Awaited in turn, and each in an empty series, so no check sees places left by another.
    for (const check of CHECKS) await withEmptySeries(() => check(sameOf(recorder)));
  });
