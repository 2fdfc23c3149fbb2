import { selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { COUNTED_ASSERTIONS } from '../fixtures';
import { checkFetching, checkLicenses } from './fetching';
import { checkForeignCode, checkHeldTexts } from './installing';
import { checkAddresses, checkFollowing, checkReading } from './reading';
import { plantShelf } from './shelfFixture';

/** Shelves from a typed address to an installed series. No request leaves the machine. */
export const runShelvesSmoke = (): Promise<number> =>
  selfCheck(
    {
      name: 'SHELVES_SMOKE',
      banner: '═══ KELMO_SHELVES_SMOKE (85-01) ═══',
      closing: COUNTED_ASSERTIONS,
      numbered: true,
    },
    (recorder) =>
      withTemporaryRegistry(async (root) => {
        const shelf = await plantShelf(root);
        checkAddresses(recorder);
        checkFollowing(recorder, shelf);
        await checkReading(recorder, shelf);
        await checkFetching(recorder, shelf);
        checkHeldTexts(recorder, shelf);
        await checkForeignCode(recorder, root);
        await checkLicenses(recorder, shelf);
      }),
  );
