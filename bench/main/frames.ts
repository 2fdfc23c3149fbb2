import { inTransaction } from '../../src/main/db/database';
import { lookupGazetteerName } from '../../src/main/db/queries/map/gazetteer';
import { assignPlaceToFrame, upsertFrame } from '../../src/main/db/queries/map/mapFrames';
import { clearedPosition, listPlaces, setPlacePosition, touchPlace } from '../../src/main/db/queries/map/mapPlaces';
import { withTemporaryRegistry } from '../../src/main/runs/kit/series';
import { createCountryBasemap, listCountryBasemaps } from '../../src/main/services/map/frames/basemaps/countryBasemap';
import { applyFrameGlobeRegistration } from '../../src/main/services/map/frames/frameGlobeRegistration';
import { assembleFrame } from '../../src/main/services/map/frames/frameGraph';
import { listBibleOnlyLocations } from '../../src/main/services/map/frames/placeOnFrame';
import { seedBasemapCredits, seedBundledGazetteer } from '../../src/main/services/map/gazetteer/gazetteerSeed';
import { show } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { medianMs, showLongWork } from '../kit/timing';

const CANADA = '124';

async function measureGazetteer(): Promise<void> {
  const seed = () => {
    seedBasemapCredits();
    return seedBundledGazetteer();
  };
  // Here the list has to be compiled, which the built application is spared.
  await import('../../src/main/services/map/gazetteer/populatedPlaces.tsv?raw');
  await showLongWork('map data at the first start', seed);
  show('… at every later one', await medianMs(9, seed));
  show('looking a name up', await medianMs(9, () => lookupGazetteerName('London')));
}

async function measureFrames(): Promise<void> {
  const ids = listPlaces().map(({ id }) => id);
  inTransaction(() => {
    upsertFrame({ id: 'realm', name: 'Realm', frameKind: 'region' });
    for (const [at, id] of ids.entries()) {
      touchPlace(id, clearedPosition());
      assignPlaceToFrame(id, 'realm', (at % 100) / 5, at / 500);
    }
  });
  // With it they all land in Canada, whose coast is the longest to walk.
  setPlacePosition(ids[0] ?? '', 52, -118);
  await showLongWork(`registering ${ids.length} places`, () => applyFrameGlobeRegistration('realm'));
  await showLongWork('the list of countries', listCountryBasemaps);
  await showLongWork('a basemap that adopts them all', () => createCountryBasemap(CANADA));
  show('assembling it', await medianMs(5, () => assembleFrame(`country:${CANADA}`)));
  show('locations on no map', await medianMs(5, listBibleOnlyLocations));
}

/** The shipped map data, and local maps that hold every place of a long series. */
export async function measure(): Promise<void> {
  await withTemporaryRegistry(measureGazetteer);
  await withLongWorld(measureFrames);
}
