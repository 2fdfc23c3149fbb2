import { resolveFromGlobe } from '../../../../shared/map/frames/frameAnchors';
import { blankLocation } from '../../../../shared/records/blankRecords';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type { DemoSeedSummary } from '../../../../shared/types/audits/audit';
import type { Point } from '../../../../shared/types/map/map';
import { inTransaction } from '../../../db/database';
import { assignPlaceToFrame, parentChainOf, setTerrainFeatures, upsertFrame } from '../../../db/queries/map/mapFrames';
import { getPlace, setRelations, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { getSeriesBySlug } from '../../../db/queries/series/series';
import { withEventActor, writeWholeEvent } from '../../../db/queries/timeline/storyEvents';
import { createLogger } from '../../app/logger';
import type { GraphClient } from '../../graph/GraphClient';
import { createAndOpenSeries, switchSeries } from '../../series/seriesSwitch';
import * as world from './world';

/** A series of its own on which movement and its audits can be tried. Seeding it again leaves the same world. */

const log = createLogger('SeedChoreographyDemo');

const SLUG = 'choreography-demo';
const DEMO_SERIES = {
  name: 'Choreography Demo',
  description: 'Demo data for verifying the v0.3 Choreography coupling + spatial continuity audit.',
};

const pointOn = (frameId: string, { lat, lon }: world.DemoPlace): Point =>
  resolveFromGlobe(parentChainOf(frameId), [lon, lat]);

/** Answers the number of maps. */
function seedFrameSpine(): number {
  const { REGION_ID, REGION_ANCHOR, TOWN_ID, TOWN_ANCHOR } = world;
  const onGlobe = { ...REGION_ANCHOR, rootLat: REGION_ANCHOR.anchorTy, rootLon: REGION_ANCHOR.anchorTx };
  upsertFrame({ id: REGION_ID, name: 'Alderland', frameKind: 'region', ...onGlobe });
  const [anchorTx, anchorTy] = pointOn(REGION_ID, world.PLACES.aldertown);
  const inRegion = { ...TOWN_ANCHOR, anchorTx, anchorTy, parentFrameId: REGION_ID };
  upsertFrame({ id: TOWN_ID, name: 'Aldertown', frameKind: 'town', ...inRegion });

  const stops = world.ROAD_STOPS.map((place) => pointOn(REGION_ID, place));
  const road = world.line('alder-road', 'route', 'The North Road', stops);
  const maps = [
    { id: REGION_ID, members: world.REGION_MEMBERS, terrain: [...world.REGION_TERRAIN, road] },
    { id: TOWN_ID, members: world.TOWN_MEMBERS, terrain: world.TOWN_TERRAIN },
  ];
  for (const { id, members, terrain } of maps) {
    for (const place of members) assignPlaceToFrame(place.id, id, ...pointOn(id, place));
    setTerrainFeatures(id, terrain);
  }
  return maps.length;
}

function seedChoreographyDemoRows(): DemoSeedSummary {
  const places = Object.values(world.PLACES);
  for (const place of places) upsertPlace({ ...place, positionSource: 'anchored' });
  for (const [from, relation] of world.RELATIONS) setRelations(from.name, [relation]);
  const frames = seedFrameSpine();
  const movers = new Set<string>();
  for (const [id, seqIndex, title, mover, place, description] of world.SCENES) {
    const participants = [
      { entityKind: 'character', entityRef: mover, role: 'present' },
      { entityKind: 'location', entityRef: place.name, role: 'setting' },
    ] as const;
    writeWholeEvent({ id, seqIndex, title, description, participants });
    movers.add(mover);
  }
  // Without records, the audit of the graph would report each of them as missing from the bible.
  for (const name of movers) upsertCharacterProfile({ name });
  for (const { name, description = '' } of places) upsertLocationProfile({ ...blankLocation(name), description });
  return { places: places.length, events: world.SCENES.length, movers: [...movers].sort(), frames };
}

/** Writes into the series in force. */
export function seedChoreographyDemoSpine(): DemoSeedSummary {
  const summary = withEventActor({ who: 'tool', method: 'derived', act: 'seed' }, () =>
    inTransaction(seedChoreographyDemoRows),
  );
  const { places, events, frames, movers } = summary;
  log.info(
    `Seeded Choreography demo spine: ${places} places, ${events} events, ${frames} frames, movers ${movers.join('/')}`,
  );
  return summary;
}

export async function openChoreographyDemo(
  userDataFolder: string,
  graphClient: GraphClient,
): Promise<DemoSeedSummary & { series: SeriesRecord }> {
  const { id, name, description } =
    getSeriesBySlug(SLUG) ?? (await createAndOpenSeries(DEMO_SERIES, userDataFolder, undefined, { withBook: false }));
  let summary!: DemoSeedSummary;
  const { series } = await switchSeries(id, graphClient, () => {
    // An author may have given a story of their own that name.
    if (description !== DEMO_SERIES.description && !getPlace(world.PLACES.aldertown.id)) {
      throw new Error(`“${name}” is a story of your own, so the demo was not written into it.`);
    }
    summary = seedChoreographyDemoSpine();
  });
  return { series, ...summary };
}
