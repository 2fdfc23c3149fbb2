import { untilFirstFailure } from '../../kit/firstFailure';
import { selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { checkGlobe, checkGlobeSentences } from './globe';
import { checkPassages, checkWithoutPassages } from './passages';

const runGlobeSection = () =>
  selfCheck(untilFirstFailure('SPATIAL_AUDIT').options, async () => {
    await withEmptySeries(checkGlobeSentences);
    return withEmptySeries(checkGlobe);
  });

const runTraversalAuditSection = () =>
  selfCheck(untilFirstFailure('TRAVERSAL_AUDIT').options, async () => {
    await withEmptySeries(checkWithoutPassages);
    return withEmptySeries(checkPassages);
  });

export const runSpatialAuditSmoke = async (): Promise<number> =>
  (await runGlobeSection()) || runTraversalAuditSection();
