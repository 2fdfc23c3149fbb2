import type { FeatureCollection } from 'geojson';
import { feature as decodeTopology } from 'topojson-client';
import atlasText from 'world-atlas/countries-50m.json?raw';
import { slugify } from '../../../../../shared/common/safeName';
import { COUNTRY_BASEMAP_SOURCE } from '../../../../../shared/map/frames/basemapSources';
import type { CountryBasemapEntry, CountryBasemapSummary } from '../../../../../shared/types/map/frames';
import type { Point } from '../../../../../shared/types/map/map';
import { forEachInSlices } from '../../../tasks/inSlices';
import { createBasemapFrame } from './basemapFrame';
import { insideTestOf, mainlandCentroid, makeCatalogue, measure, nearTestOf, type Outline } from './catalogue';

type Countries = FeatureCollection<Outline['geometry'], { name: string }>;

/** Kosovo and a few more have no numeric code, and one group of islands has Australia's: those go by their names. */
function decodeCountries(): Outline[] {
  const atlas = JSON.parse(atlasText);
  const { features } = decodeTopology(atlas, atlas.objects.countries) as unknown as Countries;
  return features.map(({ id, properties, geometry }, index) => {
    const ownsCode = id !== undefined && features.findIndex((other) => other.id === id) === index;
    return { id: ownsCode ? String(id) : slugify(properties.name), properties, geometry };
  });
}

const countries = makeCatalogue(decodeCountries);

export const countryFrameId = (code: string): string => `country:${code}`;
export const findCountry = countries.find;

export async function listCountryBasemaps(): Promise<CountryBasemapEntry[]> {
  const entries: CountryBasemapEntry[] = [];
  await forEachInSlices(countries.list(), (country) => {
    const { id: code, properties } = country;
    entries.push({ code, name: properties.name, ...measure(country), centroid: mainlandCentroid(country) });
  });
  return entries;
}

/** The outlines are coarse: half of the seaports lie up to 6 km outside. Ships at anchor begin not much further out. */
const SHORE_KM = 8;

async function groundTestOf(country: Outline): Promise<(point: Point) => boolean> {
  const [isInside, isNear] = [insideTestOf(country), nearTestOf(country, SHORE_KM)];
  const abroad: (typeof isInside)[] = [];
  await forEachInSlices(countries.list(), (otherCountry) => {
    if (otherCountry !== country) abroad.push(insideTestOf(otherCountry));
  });
  return (point) => isInside(point) || (isNear(point) && !abroad.some((holds) => holds(point)));
}

export async function createCountryBasemap(code: string): Promise<CountryBasemapSummary> {
  const feature = findCountry(code);
  if (!feature) throw new Error(`createCountryBasemap: no country with code "${code}" in the 50m catalogue`);
  const summary = await createBasemapFrame({
    feature,
    frameId: countryFrameId(code),
    source: COUNTRY_BASEMAP_SOURCE,
    featureKind: 'landmass',
    properties: { countryCode: code },
    holds: await groundTestOf(feature),
  });
  return { ...summary, code };
}
