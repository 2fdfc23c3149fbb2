import { MARINE_BASEMAP_SOURCE } from '../../../../../shared/map/frames/basemapSources';
import type { MarineBasemapEntry, MarineBasemapSummary } from '../../../../../shared/types/map/frames';
import { createBasemapFrame } from './basemapFrame';
import { insideTestOf, makeCatalogue, measure, type Outline } from './catalogue';
import areasText from './marineAreas.jsonl?raw';

/** One outline a line. The file is empty until scripts/convertNaturalEarth.mjs has been given the published one. */
const waters = makeCatalogue(() =>
  areasText
    .split('\n')
    .filter(Boolean)
    .map((line): Outline => JSON.parse(line)),
);

const waterKindOf = ({ properties }: Outline): string => properties.featurecla ?? 'other';

export const marineFrameId = (id: string): string => `marine:${id}`;
export const findMarine = waters.find;

export const listMarineBasemaps = (): MarineBasemapEntry[] =>
  waters
    .list()
    .map((water) => ({ id: water.id, name: water.properties.name, waterKind: waterKindOf(water), ...measure(water) }));

export async function createMarineBasemap(id: string): Promise<MarineBasemapSummary> {
  const feature = findMarine(id);
  if (!feature) throw new Error(`createMarineBasemap: no marine feature with id "${id}" in the 50m catalogue`);
  const waterKind = waterKindOf(feature);
  const summary = await createBasemapFrame({
    feature,
    frameId: marineFrameId(id),
    source: MARINE_BASEMAP_SOURCE,
    featureKind: 'zone',
    properties: { marineId: id, waterKind },
    holds: insideTestOf(feature),
  });
  return { ...summary, id, waterKind };
}
