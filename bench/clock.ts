/*
 * Times the work on the timeline in a copy of the long world, which has no events at first. The
 * steps build on each other: the first derivation writes the events, the later ones run over them,
 * and the planted voyages take their stops from them. All but the story clock are shown with their
 * longest hold of the main loop.
 */
import { getRawDatabase, inTransaction, runInSeriesContext } from '../src/main/db/database';
import { readSceneSpans } from '../src/main/db/queries/identity/citedRanges';
import { upsertFrame, upsertVesselWaypoint } from '../src/main/db/queries/map/mapFrames';
import { listPlaces } from '../src/main/db/queries/map/mapPlaces';
import { listEvents } from '../src/main/db/queries/timeline/storyEvents';
import { assembleVoyageLegs } from '../src/main/services/map/movement/voyageLegs';
import { deriveTimelineInSlices } from '../src/main/services/timeline/deriveTimeline';
import { applyStoryClock } from '../src/main/services/timeline/storyClock';
import { longestHoldMs, medianMs, show } from './timing';
import { withLongWorld } from './world';

const VESSELS = 20;
const STOPS = 25;

async function showWithHold(what: string, job: () => Promise<unknown>): Promise<void> {
  // The hold is what `longestHoldMs` answers, so the time of the job comes out through this
  // variable.
  let ms = 0;
  const hold = await longestHoldMs(async () => {
    ms = await medianMs(1, job);
  });
  show(what, ms, hold, 'longest hold');
}

function plantVoyages(): void {
  const [events, places] = [listEvents(), listPlaces()];
  for (let vessel = 0; vessel < VESSELS; vessel += 1) {
    const frameId = `Petrel ${vessel}`;
    upsertFrame({ id: frameId, name: frameId, frameKind: 'vessel', parentFrameId: null });
    // Each vessel has its own run of 25 places: vessel 0 takes 0 to 24, vessel 19 takes 475 to
    // 499. Its events are nine apart, so the last stop of all is at event 4,491, still within the
    // 5,000 scenes.
    for (let at = vessel * STOPS; at < (vessel + 1) * STOPS; at += 1) {
      upsertVesselWaypoint({ frameId, eventId: events[at * 9]?.id ?? '', placeId: places[at]?.id ?? '' });
    }
  }
}

/** Deriving the timeline of 5,000 scenes, dating it and reading its voyages. */
export const measure = (): Promise<void> =>
  withLongWorld(async (dbPath) => {
    const derive = () => runInSeriesContext(dbPath, deriveTimelineInSlices);
    await showWithHold('deriving the timeline', derive);
    await showWithHold('again, with nothing changed', derive);
    // Without the first scene all later ones move up, which leaves the next derivation no event in
    // its old position.
    getRawDatabase().exec("DELETE FROM scene_profiles WHERE name = 'Scene 1'");
    await showWithHold('again, with every event moved', derive);
    show('the story clock', await medianMs(1, () => applyStoryClock(readSceneSpans())));
    inTransaction(plantVoyages);
    await showWithHold('the legs of 20 voyages', assembleVoyageLegs);
    await showWithHold('the same again', assembleVoyageLegs);
  });
