import { getRawDatabase, inTransaction, runInSeriesContext } from '../../src/main/db/database';
import { readSceneSpans } from '../../src/main/db/queries/identity/citedRanges';
import { upsertFrame, upsertVesselWaypoint } from '../../src/main/db/queries/map/mapFrames';
import { listPlaces } from '../../src/main/db/queries/map/mapPlaces';
import { listEvents } from '../../src/main/db/queries/timeline/storyEvents';
import { assembleVoyageLegs } from '../../src/main/services/map/movement/voyageLegs';
import { deriveTimelineInSlices } from '../../src/main/services/timeline/deriveTimeline';
import { applyStoryClock } from '../../src/main/services/timeline/storyClock';
import { show, within } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { medianMs, showLongWork } from '../kit/timing';

const VESSELS = 20;
const STOPS = 25;

function plantVoyages(): void {
  const [events, places] = [listEvents(), listPlaces()];
  for (let vessel = 0; vessel < VESSELS; vessel += 1) {
    const frameId = `Petrel ${vessel}`;
    upsertFrame({ id: frameId, name: frameId, frameKind: 'vessel', parentFrameId: null });
    for (let at = vessel * STOPS; at < (vessel + 1) * STOPS; at += 1) {
      upsertVesselWaypoint({ frameId, eventId: events[at * 9]?.id ?? '', placeId: places[at]?.id ?? '' });
    }
  }
}

/** Deriving the timeline of 5,000 scenes, dating it and reading its voyages. */
export const measure = (): Promise<void> =>
  withLongWorld(async (dbPath) => {
    const derive = () => runInSeriesContext(dbPath, deriveTimelineInSlices);
    await showLongWork(within(2000, 'deriving the timeline'), derive);
    await showLongWork('… again, with nothing changed', derive);
    getRawDatabase().exec("DELETE FROM scene_profiles WHERE name = 'Scene 1'");
    await showLongWork('… again, with every event moved', derive);
    show('the story clock', await medianMs(1, () => applyStoryClock(readSceneSpans())));
    inTransaction(plantVoyages);
    await showLongWork('the legs of 20 voyages', assembleVoyageLegs);
    await showLongWork('… again', assembleVoyageLegs);
  });
