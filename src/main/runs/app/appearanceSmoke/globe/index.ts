/*
 * Runs the checks of the globe page one after another, handing the same recorder to each. No
 * result is passed from one to the next, and a check that throws keeps the later ones from
 * running.
 */
import type { Recorder } from '../../../kit/selfCheck';
import { checkPlaceArrival, checkSharedMarker } from './arrivals';
import { checkAuditColumn, checkPlaceSources, checkRightTabs } from './column';
import { checkSceneLinks, checkShownSelection } from './sceneLinks';
import { checkNameDrop, checkTray } from './tray';
import { checkBoxSearch, checkPinnedPlace, checkPlacingSeveral, checkUnplacedBox } from './unpositioned';

export function checkGlobePage(recorder: Recorder): void {
  checkTray(recorder);
  checkNameDrop(recorder);
  checkUnplacedBox(recorder);
  checkPlacingSeveral(recorder);
  checkSceneLinks(recorder);
  checkPlaceSources(recorder);
  checkRightTabs(recorder);
  checkPlaceArrival(recorder);
  checkPinnedPlace(recorder);
  checkSharedMarker(recorder);
  checkBoxSearch(recorder);
  checkShownSelection(recorder);
  checkAuditColumn(recorder);
}
