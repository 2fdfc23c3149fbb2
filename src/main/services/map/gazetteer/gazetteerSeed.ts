import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { COUNTRY_BASEMAP_SOURCE, MARINE_BASEMAP_SOURCE } from '../../../../shared/map/frames/basemapSources';
import type {
  AttributedSourceInput,
  GazetteerEntryInput,
  GazetteerSeedOutcome,
} from '../../../../shared/types/map/gazetteer';
import { upsertAttributedSource } from '../../../db/queries/map/attributedSources';
import { addGazetteerEntries, countGazetteerEntries, replaceGazetteerEntries } from '../../../db/queries/map/gazetteer';
import { inRegistryTransaction } from '../../../db/registry';
import { forEachInSlices } from '../../tasks/inSlices';

/** Puts the map data that ships with the application into the registry, with its credit. */

export const CITIES_SOURCE_ID = 'naturalearth-cities-10m';

/** The lines of populatedPlaces.tsv. A registry that holds another number gets the list anew. */
export const CITIES_EXPECTED_ENTRIES = 7322;

const LINES_IN_ONE_COMMIT = 750;

const SITE = 'https://www.naturalearthdata.com';

const NATURAL_EARTH = {
  credit: 'Made with Natural Earth.',
  licence: 'Public domain',
  licenceSpdx: 'CC0-1.0',
  licenceUrl: `${SITE}/about/terms-of-use/`,
};

const BASEMAP_SOURCES = [
  {
    id: COUNTRY_BASEMAP_SOURCE,
    title: 'Natural Earth — country outlines (1:50m)',
    url: `${SITE}/downloads/50m-cultural-vectors/`,
  },
  {
    id: MARINE_BASEMAP_SOURCE,
    title: 'Natural Earth — bodies of water (1:50m)',
    url: `${SITE}/downloads/50m-physical-vectors/`,
  },
];

const CITIES_SOURCE: AttributedSourceInput = {
  ...NATURAL_EARTH,
  id: CITIES_SOURCE_ID,
  title: 'Natural Earth — populated places (1:10m)',
  url: `${SITE}/downloads/10m-cultural-vectors/10m-populated-places/`,
};

export function seedBasemapCredits(): void {
  inRegistryTransaction(() => {
    for (const source of BASEMAP_SOURCES) upsertAttributedSource({ ...NATURAL_EARTH, ...source, role: 'basemap' });
  });
}

/** A line as scripts/convertNaturalEarth.mjs writes it. */
function toEntry(line: string): GazetteerEntryInput {
  const [extId = '', name = '', classRaw, country, region, lon, lat, population] = line.split('\t');
  const popMax = population ? Number(population) : null;
  return { extId, name, classRaw, country, region, lat: Number(lat), lon: Number(lon), popMax };
}

/** The list is loaded only when it has to be written: nearly every start reads one count and is done. */
export async function seedBundledGazetteer(): Promise<GazetteerSeedOutcome> {
  const sourceId = CITIES_SOURCE_ID;
  if (countGazetteerEntries(sourceId) === CITIES_EXPECTED_ENTRIES) {
    return { sourceId, outcome: 'already-current', entries: CITIES_EXPECTED_ENTRIES };
  }
  const { default: list } = await import('./populatedPlaces.tsv?raw');
  const lines = list.split('\n').filter(Boolean);
  inRegistryTransaction(() => {
    upsertAttributedSource(CITIES_SOURCE);
    replaceGazetteerEntries(sourceId, []);
  });
  // In parts, while the window opens. A list that was cut off has the wrong count, so the next start writes it anew.
  await forEachInSlices(inGroupsOf(lines, LINES_IN_ONE_COMMIT), (part) =>
    addGazetteerEntries(sourceId, part.map(toEntry)),
  );
  return { sourceId, outcome: 'seeded', entries: lines.length };
}
