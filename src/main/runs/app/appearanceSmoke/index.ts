/*
 * Runs the checks of the window one after the other, with one recorder and inside one temporary
 * registry. They share whatever settings they store, so their order counts: the panel widths and
 * the playback axis are both read first as a fresh installation would have them.
 */
import { selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { checkDocuments } from './documents';
import { checkGlobePage } from './globe';
import { checkListSearches } from './listSearches';
import { checkLocationBody, checkLocationIndex } from './locationSearch';
import { checkRail } from './navigationRail';
import { checkCappedValues, checkPanelWidths } from './panels';
import { checkOpenTargets, checkSearchCoverage } from './search';
import { checkSweepAxis } from './sweepAxis';
import { checkThemes } from './themes';
import { checkGraphToolbar } from './toolbar';

/** The look of the window and the rules of its pages. It reads the sources, so it is started in a checkout. */
export const runAppearanceSmoke = (): Promise<number> =>
  selfCheck({ name: 'APPEARANCE', numbered: true }, (recorder) =>
    withTemporaryRegistry(() => {
      checkThemes(recorder);
      checkGraphToolbar(recorder);
      checkCappedValues(recorder);
      checkRail(recorder);
      checkPanelWidths(recorder);
      checkDocuments(recorder);
      checkSearchCoverage(recorder);
      checkOpenTargets(recorder);
      checkLocationIndex(recorder);
      checkLocationBody(recorder);
      checkListSearches(recorder);
      checkGlobePage(recorder);
      // A check that stores an axis would have to come after this one. It leaves the theme dark
      // and the axis on story time.
      checkSweepAxis(recorder);
    }),
  );
