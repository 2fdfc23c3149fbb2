import { expectationsOf } from '../../kit/expectations';
import { failureCountCheck } from '../../kit/failureCountCheck';
import { withEmptySeries } from '../../kit/series';
import { checkAuthoring } from './authoring';
import { plantBook } from './fixture';
import { checkPlacement } from './placement';

const banner = '\nEVENT_AUTHORING — the door for a hand-authored scene (23-02)\n';

/** Proves that an event of the author's is a record of its own. Each step builds on what those before it wrote. */
export const runEventAuthoringSmoke = (): Promise<number> =>
  failureCountCheck({ name: 'EVENT_AUTHORING', banner, failedAs: '_FAIL' }, (recorder) =>
    withEmptySeries(() => {
      const { chapterId, verdictId } = plantBook();
      checkAuthoring(expectationsOf(recorder), verdictId);
      checkPlacement(expectationsOf(recorder), chapterId);
    }),
  );
